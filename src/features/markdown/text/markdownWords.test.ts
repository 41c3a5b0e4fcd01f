/*
 * Checks word numbering over parsed Markdown and the flattening of Markdown into one line. The
 * numbering test parses once, lets `numberWords` write indices into the blocks and then reads them
 * back from the same objects; the other tests compare inputs with fixed results.
 */
import { expect, test } from 'vitest'
import { numberWords, splitWords, wordIndexAfterBlock } from './markdownWords'
import { parseMarkdown } from './parseMarkdown'
import { markdownExcerptToPlainText, plainText } from './plainText'

test('words are numbered across the complete text, except in links, code and formulas', () => {
  const blocks = parseMarkdown('a b\n\n```\nx y\n```\n\n**c** [no](x) d\n\n- e\n- f\n\ng|h\n-|-\ni|j')
  expect(numberWords(blocks, 10)).toEqual({
    count: 20,
    ranges: [
      [10, 12],
      [12, 12],
      [12, 14],
      [14, 16],
      [16, 20],
    ],
  })
  // Reads the indices that `numberWords` has just stored in the blocks, so it must come after that
  // call. The code block gives 0 although its range is [12, 12], because it holds no numbered
  // words.
  expect(blocks.map(wordIndexAfterBlock)).toEqual([12, 0, 14, 16, 20])
  expect(blocks[2]).toMatchObject({
    inline: [{ children: [{ word: 12 }] }, {}, {}, { text: ' d', word: 13 }],
  })
})

test('a text is split into words and the white space between them', () => {
  expect(splitWords(' a\u3000b,  c\n')).toEqual([' ', 'a', '\u3000', 'b,', '  ', 'c', '\n'])
  expect(splitWords('')).toEqual([])
})

test.each([
  [undefined, ''],
  ['# Title\n- one\n- two', 'Title one two'],
  ['> [!NOTE]\n> a **b**\n> `c`\n\n---\n![d](e) $f$', 'a b c d f'],
  ['a|b\n-|-\nc|[d](e)\n\n```js\nx\n  y\n```', 'a b c d x y'],
])('%j becomes a single line of plain text', (markdown, plain) => {
  expect(plainText(markdown)).toBe(plain)
  // Repeated so that a result that changes on a second call with the same text fails.
  expect(plainText(markdown)).toBe(plain)
})

test.each([
  ['…ng**, **run the tests**, or *ligh…', '…ng, run the tests, or ligh…'],
  ['…open src/*.ts and 2 * 3…', '…open src/*.ts and 2 * 3…'],
  ['| Month | Wind | | --- | --- | | May | NW |', 'Month Wind May NW'],
  ['…thing | holds all | | long story | a reply of…', '…thing holds all long story a reply of…'],
  ['a || b', 'a || b'],
  ['cat log | grep lamp', 'cat log | grep lamp'],
])('the excerpt %j is shown as %j', (piece, text) => expect(markdownExcerptToPlainText(piece)).toBe(text))
