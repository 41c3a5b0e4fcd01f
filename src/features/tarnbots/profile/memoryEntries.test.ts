import { expect, test } from 'vitest'
import { memoryEntryToPlainText, parseMemoryRecallEntries } from './memoryEntries'

test('lines lose the marks that they begin with, and keep everything else', () => {
  const notes = '## Coffee\r\n\r\n- [ ] oat milk\n> * at eight\n   at eight\n--\n5 - 3'
  expect(parseMemoryRecallEntries(notes)).toEqual(['Coffee', '[ ] oat milk', 'at eight', 'at eight', '5 - 3'])
})

test('what is marked in a line and what numbers it can be read', () => {
  const notes = '* **bold** text\n- *tea*, not coffee\n1. one\n* * 3 * 4'
  expect(parseMemoryRecallEntries(notes).map(memoryEntryToPlainText)).toEqual([
    'bold text',
    'tea, not coffee',
    '1. one',
    '3 * 4',
  ])
})
