/*
 * Checks that a renamed file keeps its extension, ignoring case, and that a name without one gains
 * none.
 */
import { expect, test } from 'vitest'
import { renamedFile } from './fileNames'

test.each([
  ['Report.PDF', 'Summary', 'Summary.pdf'],
  ['Report.PDF', 'Summary.PDF', 'Summary.PDF'],
  ['Report.PDF', 'Summary.txt', 'Summary.txt.pdf'],
  ['notes', 'plan', 'plan'],
])('%s, renamed to %s, is called %s', (name, typed, renamed) => {
  expect(renamedFile(name, typed)).toBe(renamed)
})
