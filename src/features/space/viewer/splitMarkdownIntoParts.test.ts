/*
 * Checks that joining the parts restores the text exactly and that a short text stays whole.
 */
import { expect, test } from 'vitest'
import { splitMarkdownIntoParts } from './splitMarkdownIntoParts'

test('splits a long text between paragraphs, but never within a list or a code block', () => {
  const words = 'The lamp is lit. '.repeat(400)
  const text = [
    words,
    '1. ```',
    '   npm test',
    '   ```',
    '```',
    'a',
    '',
    'b',
    '```',
    words,
    '',
    '- one',
    '',
    '- two',
    '',
    words,
    '',
    'End',
  ].join('\n')
  const parts = splitMarkdownIntoParts(text)
  expect(parts.join('')).toBe(text)
  expect(parts.map(part => part.slice(0, 5))).toEqual(['The l', 'The l', 'End'])
  // Both list items are in the first part, so the blank lines before them caused no cut.
  expect(parts[0]).toContain('- two')
  expect(splitMarkdownIntoParts('short')).toEqual(['short'])
})
