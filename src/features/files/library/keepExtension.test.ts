/*
 * Checks that a new name keeps the old extension, ignoring case, and that the year ending a date
 * isn't taken for one.
 */
import { expect, test } from 'vitest'
import { keepExtension } from './keepExtension'

test.each([
  ['Report.PDF', 'Summary', 'Summary.pdf'],
  ['Report.PDF', 'Summary.PDF', 'Summary.PDF'],
  ['Report.PDF', 'Summary.txt', 'Summary.txt.pdf'],
  ['notes', 'plan', 'plan'],
  ['Minutes 28.12.2026', 'Minutes', 'Minutes'],
])('renaming %s to %s results in %s', (name, typed, renamed) => {
  expect(keepExtension(name, typed)).toBe(renamed)
})
