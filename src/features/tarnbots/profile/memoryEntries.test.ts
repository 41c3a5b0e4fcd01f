import { expect, test } from 'vitest'
import { parseMemoryRecallEntries } from './memoryEntries'

test('lines lose the marks that they begin with, and keep everything else', () => {
  const notes = '## Coffee\r\n\r\n- [ ] oat milk\n> * at eight\n   at eight\n--\n5 - 3'
  expect(parseMemoryRecallEntries(notes)).toEqual(['Coffee', '[ ] oat milk', 'at eight', 'at eight', '5 - 3'])
})
