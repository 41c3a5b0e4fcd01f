/*
 * Checks how notes are split into entries and how entries become plain text, with mixed marks and
 * line endings.
 */
import { expect, test } from 'vitest'
import { memoryEntryToPlainText, parseMemoryRecallEntries } from './memoryEntries'

test('removes list, quote and heading marks from the start of each line', () => {
  const notes = '## Coffee\r\n\r\n- [ ] oat milk\n> * at eight\n   at eight\n--\n5 - 3'
  expect(parseMemoryRecallEntries(notes)).toEqual(['Coffee', '[ ] oat milk', 'at eight', 'at eight', '5 - 3'])
})

test('shows entries without Markdown formatting, but with their numbers', () => {
  // In `* **bold** text` the two stars are closed later and stay for plainText. In `* * 3 * 4` the
  // marks end in a space, so both leading stars go.
  const notes = '* **bold** text\n- *tea*, not coffee\n1. one\n* * 3 * 4'
  expect(parseMemoryRecallEntries(notes).map(memoryEntryToPlainText)).toEqual([
    'bold text',
    'tea, not coffee',
    '1. one',
    '3 * 4',
  ])
})
