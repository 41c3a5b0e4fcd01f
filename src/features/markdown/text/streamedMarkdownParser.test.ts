/*
 * Checks that parsing a growing text step by step gives the same result as parsing the complete
 * text at once. The tests feed prefixes of a text to one parser, which keeps its settled state
 * between calls, and compare with `parseMarkdownInChunks`, which keeps none. Equality alone would
 * also hold if everything were parsed again, so some tests compare object identity with `toBe` or
 * `===` as well.
 */
import { expect, test } from 'vitest'
import { splitLines } from './parseMarkdown'
import { parseMarkdownInChunks, StreamedMarkdownParser, splitSettledMarkdown } from './streamedMarkdownParser'

test.each([
  ['a\n\nb', 'a\n\n', 'b'],
  ['a\nb', '', 'a\nb'],
  ['a\n\n\nb', 'a\n\n\n', 'b'],
  ['# a\nb', '# a\n', 'b'],
  ['```\na\n\nb', '', '```\na\n\nb'],
  ['```\na\n\nb\n```\n\nc', '```\na\n\nb\n```\n\n', 'c'],
  ['````\n```\n\nb', '', '````\n```\n\nb'],
  ['$$\na\n\nb', '', '$$\na\n\nb'],
  // The next line may still become another item of the list, or indented text of the last item.
  ['1. a\n\n2', '', '1. a\n\n2'],
  ['- a\n\n', '', '- a\n\n'],
  ['- a\n\nb', '- a\n\n', 'b'],
  ['x\n\na|b\n-|-\nc|d\n', 'x\n\n', 'a|b\n-|-\nc|d\n'],
])('the settled part of %j is %j', (text, settled, tail) => {
  // Compares only these two fields, so the parsed blocks and any settled rows or items are not
  // checked here.
  expect(splitSettledMarkdown(text)).toMatchObject({ settled, tail })
})

test('settled blocks and full pages remain the same objects', () => {
  const reply = new StreamedMarkdownParser()
  const text = 'a **b**\n\n'.repeat(20)
  const before = reply.parse(`${text}c`)
  const after = reply.parse(`${text}c d\n\ne`)
  expect(after.chunks[0]).toBe(before.chunks[0])
  // With 16 blocks per chunk, the 20 settled paragraphs fill chunk 0 and the first four places of
  // chunk 1. Index 3 is thus the last settled block, in a chunk that is not full yet.
  expect(after.chunks[1]?.blocks[3]).toBe(before.chunks[1]?.blocks[3])
  expect(after).toEqual(parseMarkdownInChunks(`${text}c d\n\ne`))
})

test.each([
  ['a table', '| a | b |\n|-|-|\n', '| c **d** | `e` |\n'],
  ['a list', '', '- [x] a **b**\n  - c\n- d\n'],
  ['an ordered list', 'a\n\n', '7. a\n\n   b\n\n'],
])(
  '%s that grows keeps its settled parts, and the result is the same as for the complete text',
  (_name, head, line) => {
    const text = head + line.repeat(30)
    const reply = new StreamedMarkdownParser()
    let before: ReturnType<typeof partsOf> = []
    for (let end = 1; end < text.length; end++) {
      const parsed = reply.parse(text.slice(0, end))
      // Within a line, the streamed parser closes open markers such as `**`, but the complete
      // parse doesn't, so results are compared only at line ends.
      if (end <= head.length || text[end - 1] !== '\n') continue
      expect(parsed).toEqual(parseMarkdownInChunks(text.slice(0, end)))
      const parts = partsOf(parsed)
      // The last three rows or items may still have been open in the previous parse, so they may
      // be replaced by new objects.
      const settledParts = before.slice(0, -3)
      expect(parts.slice(0, settledParts.length).every((part, i) => part === settledParts[i])).toBe(true)
      before = parts
    }
    // Without this, the identity check could pass on empty arrays.
    expect(before.length).toBeGreaterThan(20)
  },
)

function partsOf({ chunks }: ReturnType<typeof parseMarkdownInChunks>): readonly object[] {
  const block = chunks.at(-1)?.blocks.at(-1)
  return block?.type === 'table' ? block.rows : block?.type === 'list' ? block.items : []
}

test('a text that was replaced is parsed from the start', () => {
  const reply = new StreamedMarkdownParser()
  reply.parse('a\n\nb\n\nc')
  expect(reply.parse('a\n\nx')).toEqual(parseMarkdownInChunks('a\n\nx'))
})

const PIECES = [
  ...[
    '\n',
    '\n\n',
    '\n\n\n',
    ' ',
    '  ',
    '    ',
    '\t',
    '\r\n',
    'word',
    'two words',
    '你好。',
    'a|b',
    '|',
    '\n-|-\n',
  ],
  ...['*', '**', '_', '__', '~~', '`', '```', '````', '~~~', '$', '$$', '\\', '<br>', '<', '>', '"', ' "t"'],
  ...['- ', '* ', '1. ', '2) ', '- [x] ', '# ', '### ', '> ', '> [!TIP]\n', '---', '[', ']', '](', ')', '!['],
  ...[
    'https://a.io/x',
    'http://[::1]',
    '\n```js\n',
    '\n$$\n',
    '\n> ',
    '\n- ',
    '\n  - ',
    '\n\n  ',
    '\n  ```\n',
    '\n  x\n\n\n  y',
    '\n1. ',
    '\n# ',
  ],
]

test('a reply that arrives in pieces is parsed like the complete text', () => {
  // A missing or zero `SEED` falls back to the clock, which gives 1 to 1000000.
  const seed = Number(process.env.SEED) || (Date.now() % 1_000_000) + 1
  const random = randomFrom(seed)
  for (let round = 0; round < 1500; round++) {
    let text = ''
    for (let left = random(90); left >= 0; left--) text += PIECES[random(PIECES.length)]
    // A carriage return would keep everything from settling, so the lines are joined with plain
    // newlines.
    text = splitLines(`${text}\n\nthe end`).join('\n')
    const reply = new StreamedMarkdownParser()
    // Steps of 1 to 12 characters can end in the middle of a marker.
    for (let cut = random(8); cut < text.length; cut += 1 + random(12)) reply.parse(text.slice(0, cut))
    expect(reply.parse(text), `SEED=${seed} ${JSON.stringify(text)}`).toEqual(parseMarkdownInChunks(text))
  }
})

function randomFrom(seed: number): (below: number) => number {
  let state = seed
  return below => {
    // `Math.imul` keeps the low 32 bits exact, where a plain product could lose them. The mask
    // leaves 31 bits, so the quotient below stays under 1 and the result under `below`.
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * below)
  }
}
