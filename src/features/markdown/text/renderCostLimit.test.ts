/*
 * Checks that a cost budget limits a parsed text to its beginning, and that a text within the
 * budget is returned as it is. Most checks parse a text into chunks, truncate them and look at the
 * size or identity of the result. The last test keeps one truncator while its text grows, since
 * that class remembers how long the text may get before it must be measured again.
 */
import { expect, test } from 'vitest'
import { StreamedMarkdownTruncator, truncateToCost } from './renderCostLimit'
import { parseMarkdownInChunks } from './streamedMarkdownParser'

const ROOM = 400
const limitedChunks = (text: string, room = ROOM) => truncateToCost(parseMarkdownInChunks(text).chunks, room)
/** Counts all objects within a value. */
const countObjects = (value: unknown): number =>
  typeof value !== 'object' || value === null
    ? 0
    : Object.values(value).reduce(
        (sum: number, part) => sum + countObjects(part),
        Array.isArray(value) ? 0 : 1,
      )

test.each([
  '- a\n',
  'a\n\n',
  '> - a\n\n',
  '> '.repeat(12).concat('a\n\n'),
  '`a` ',
  '**a** ',
  '***a** b* ',
  '$x$ ',
  '![](a) ',
  '[a](b) ',
  '```\na\n```\n',
  '# a\n',
  '---\n',
  '|a|b|\n|-|-|\n',
  `|a|b|\n|-|-|\n${'|c|d|\n'.repeat(2000)}`,
  `${'|a'.repeat(3000)}\n${'|-'.repeat(3000)}\n`,
])('only the beginning of a text that repeats %j many times is rendered', text => {
  // Rounding up gives at least 20,000 characters: 5000 repeats of a four-character piece, but only
  // two of the table with 2000 rows.
  const longText = text.repeat(Math.ceil(20_000 / text.length))
  const { chunks } = parseMarkdownInChunks(longText)
  const part = truncateToCost(chunks, ROOM)
  expect(countObjects(part)).toBeLessThan(ROOM * 1.5)
  // Rules out a result that meets the upper limit by being almost empty.
  expect(countObjects(part)).toBeGreaterThan(10)
  expect(countObjects(limitedChunks(longText, 2 * ROOM))).toBeGreaterThan(countObjects(part))
  expect(truncateToCost(chunks, 1e9)).toBe(chunks)
})

test('a portion is the beginning of the text, with the matching word ranges and checkboxes', () => {
  const [page] = limitedChunks(`one\n\n${'- [x] two **three**\n'.repeat(300)}`)
  expect(page?.ranges).toHaveLength(2)
  const [, list] = page?.blocks ?? []
  expect(list).toMatchObject({ type: 'list', checked: { length: 300 } })
  // An item costs 10: 4 as a container, 3 for its paragraph and 3 for its words. After 4 for the
  // first paragraph, 396 is left, enough for about 40 items.
  expect(list?.type === 'list' && list.items.length).toBeLessThan(100)
})

test('a long text with ordinary content is rendered completely', () => {
  // Each repeat costs 15, 7 for the paragraph and 8 for the list, so the total is 300 of 8000.
  const text = 'The lamp was lit at dusk and the **water** stood still.\n\n- It rained.\n\n'.repeat(20)
  const { chunks } = parseMarkdownInChunks(text)
  expect(truncateToCost(chunks, 8000)).toBe(chunks)
})

test('a growing text is cut at the same position as a complete one', () => {
  // The empty drawing comes closest to the assumed maximum cost per character: 150 for 14
  // characters, or about 10.7 against 11.
  for (const piece of ['- a\n', '```openui\n```\n', '$$\n\n$$\n', '![](a) ', '$x$ ', '**a** b\n\n']) {
    const truncator = new StreamedMarkdownTruncator()
    for (let text = piece; text.length < 1000; text += piece.repeat(3)) {
      const { chunks } = parseMarkdownInChunks(text)
      // If the truncator skipped a measurement too long, it would return all chunks where the
      // fresh call returns a cut.
      expect(truncator.truncate(chunks, text, ROOM)).toEqual(truncateToCost(chunks, ROOM))
    }
  }
})
