/*
 * Checks that a budget for drawing cuts a parsed text to its beginning, and that a text within the
 * budget comes back untouched. The helpers parse and cut a text in one go, and count the objects
 * in the result as a measure of the work of drawing it. The last test feeds longer and longer
 * texts to one GrowingPortion and compares each answer with a fresh count.
 */
import { expect, test } from 'vitest'
import { GrowingPortion, portionOf } from './portion'
import { readMarkdown } from './streamed'

const ROOM = 400
const drawn = (text: string, room = ROOM) => portionOf(readMarkdown(text).pages, room)
/** How many pieces there are, whatever they are. */
const pieces = (value: unknown): number =>
  typeof value !== 'object' || value === null
    ? 0
    : Object.values(value).reduce((sum: number, part) => sum + pieces(part), Array.isArray(value) ? 0 : 1)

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
])('of %j over and over, only a beginning is drawn', text => {
  const whole = text.repeat(Math.ceil(20_000 / text.length))
  const { pages } = readMarkdown(whole)
  const part = portionOf(pages, ROOM)
  // The margin is needed because some objects, such as pages, lists and tables, are counted here
  // but cost nothing themselves.
  expect(pieces(part)).toBeLessThan(ROOM * 1.5)
  expect(pieces(part)).toBeGreaterThan(10)
  expect(pieces(drawn(whole, 2 * ROOM))).toBeGreaterThan(pieces(part))
  // With room for all, the very same array must come back, not an equal copy: GrowingPortion tells
  // by identity whether anything was cut.
  expect(portionOf(pages, 1e9)).toBe(pages)
})

test('a part is the beginning of the text, with its own words and ticks', () => {
  const [page] = drawn(`one\n\n${'- [x] two **three**\n'.repeat(300)}`)
  expect(page?.ranges).toHaveLength(2)
  const [, list] = page?.blocks ?? []
  // Cutting a list replaces only its items, so the ticks keep their full length and still match by
  // index.
  expect(list).toMatchObject({ type: 'list', checked: { length: 300 } })
  expect(list?.type === 'list' && list.items.length).toBeLessThan(100)
})

test('a long text of ordinary length is drawn whole', () => {
  const text = 'The lamp was lit at dusk and the **water** stood still.\n\n- It rained.\n\n'.repeat(20)
  const { pages } = readMarkdown(text)
  expect(portionOf(pages, 8000)).toBe(pages)
})

test('a text that grows is cut at the same place as one that is complete', () => {
  for (const piece of ['- a\n', '```openui\n```\n', '$$\n\n$$\n', '![](a) ', '$x$ ', '**a** b\n\n']) {
    const portion = new GrowingPortion()
    for (let text = piece; text.length < 1000; text += piece.repeat(3)) {
      const { pages } = readMarkdown(text)
      expect(portion.of(pages, text, ROOM)).toEqual(portionOf(pages, ROOM))
    }
  }
})
