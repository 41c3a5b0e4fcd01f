/*
 * Checks that cuts fall only before a paragraph outside lists and code, and that the joined parts
 * restore the text.
 */
import { expect, test } from 'vitest'
import { splitMarkdownBetweenParagraphs } from './splitMarkdownBetweenParagraphs'

test('splits a long text between paragraphs, but never within a list or a code block', () => {
  // 17 characters times 400 makes 6800, just over the 6000 that must pass before a break counts.
  const paragraph = 'The lamp is lit. '.repeat(400)
  const text = [
    paragraph,
    '1. ```',
    '   npm test',
    '   ```',
    '```',
    'a',
    '',
    'b',
    '```',
    paragraph,
    '',
    '- one',
    '',
    '- two',
    '',
    paragraph,
    '',
    'End',
  ].join('\n')
  const parts = splitMarkdownBetweenParagraphs(text)
  expect(parts.join('')).toBe(text)
  expect(parts.map(part => part.slice(0, 5))).toEqual(['The l', 'The l', 'End'])
  expect(parts[0]).toContain('- two')
  expect(splitMarkdownBetweenParagraphs('short')).toEqual(['short'])
})
