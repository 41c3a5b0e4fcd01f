/*
 * Feeds source texts to `parseVisualTreeSource` and compares the trees that come back, so the call
 * parser, the JSON blocks and the sanitizer are tested together. The small builders at the top
 * create expected nodes with the defaults that the parsers fill in. The first table covers exact
 * results, and the tests after it cover damaged JSON trees, extreme numbers and visuals that are
 * far too large. For the large ones only the ellipsis and an estimated height are checked, as
 * their exact trees would be unwieldy.
 */
import { expect, test } from 'vitest'
import type { VisualNode } from './inlineVisualNode'
import { parseVisualTreeSource } from './parseVisualTree'

/**
 * The color 'ink' is what `createVisualTextNode` sets. A text from a JSON tree without a valid
 * color has none, so such a node has to be written out by hand.
 */
const text = (value: string, size = 'body') => ({ kind: 'text', text: value, size, color: 'ink' })
/**
 * Cards are built by spreading this and setting `kind` afterwards. The order matters, since the
 * later key wins.
 */
const column = (gap: number, ...children: unknown[]) => ({ kind: 'column', gap, children })
const stat = (label: string, value: string, detail: string | null = null, color = 'accent') => ({
  kind: 'stat',
  label,
  value,
  detail,
  color,
})
const grid = (columns: number, ...children: unknown[]) => ({ kind: 'grid', columns, gap: 10, children })

// Without a line named root, every line is shown. In the row with "a = Text('T')" the text T
// therefore appears twice: once for its own line and once inside the column that uses a, while the
// undefined b turns into text.
test.each<[source: string, tree: unknown]>([
  [' \n', null],
  [
    "a = Text('Title')\nb = Stat('Users', '12')\nroot = Column([a, b])",
    column(10, text('Title'), stat('Users', '12')),
  ],
  ["a = Text('T')\nColumn([a, b])", column(10, text('T'), column(10, text('T'), text('b')))],
  ['Column(a, b)', column(10, text('a'))],
  ['Card(a, b)', { ...column(10, text('a'), text('b')), kind: 'card' }],
  ['Card([a, b]);', { ...column(10, text('a'), text('b')), kind: 'card' }],
  ['Grid([a, b], 3)', grid(3, text('a'), text('b'))],
  ["Grid([a], '3')", grid(2, text('a'))],
  ['Grid([a], 0)', grid(2, text('a'))],
  ['Grid([a], -4)', grid(1, text('a'))],
  ["Text('Hi', hero)", text('Hi', 'hero')],
  ["Text('Hi', 'huge')", text('Hi')],
  ["Heading('Hi', 'small')", text('Hi', 'title')],
  ['Text()', null],
  ["Stat('Revenue', '$12k', '+4%')", stat('Revenue', '$12k', '+4%')],
  ["Progress('Build', 40, 0)", { kind: 'progress', label: 'Build', value: 40, max: 100, color: 'accent' }],
  ["Progress('Build', '40')", null],
  ["Gauge('CPU', 4e1, 80)", { kind: 'gauge', label: 'CPU', value: 40, min: 0, max: 80, color: 'accent' }],
  ["Button('Save')", text('Save')],
  ['Chart(1, [2, 3])', column(8, text('1'), text('2'), text('3'))],
  ["Text('a, \\'b\\'')", text("a, 'b'")],
  ["Column([\nText('a')\n])", column(10, text('Column(['), text('a'), text('])'))],
  ["a = Text('x') // note", text("a = Text('x') // note")],
  ["a = Text('')\nColumn([a])", column(10, text('a'))],
  ['// x\n# y', null],
  ['[not json', text('[not json')],
  ['{"a": 1}', text('{"a": 1}')],
  ['{"blocks": []}', null],
  ['[{"kind": "text", "text": "a"}]', null],
  [
    '[{"type": "stats", "items": [{"label": "Users", "value": 1200, "tone": "success"}, {"label": " "}]}]',
    grid(1, stat('Users', '1200', null, 'positive')),
  ],
  [
    '{"title": "T", "blocks": [{"type": "markdown", "content": " **a** "}]}',
    { ...column(10, text('T', 'subtitle'), text('**a**')), kind: 'card' },
  ],
  [
    JSON.stringify([
      {
        type: 'bar-chart',
        title: 'B',
        items: [
          { label: 'a', value: 1, baseline: 2 },
          { label: 'b', value: 'x' },
        ],
      },
      { type: 'table', columns: ['', 'n', { key: 'k' }, 3], rows: [['a', 1, null], 'x'] },
    ]),
    column(
      12,
      column(8, text('B', 'subtitle'), {
        kind: 'chart',
        chart_type: 'bar',
        labels: ['a'],
        series: [
          { label: 'Value', values: [1], color: 'series1' },
          { label: 'Baseline', values: [2], color: 'series2' },
        ],
        height: 180,
      }),
      { kind: 'table', columns: ['', 'n', 'k'], rows: [['a', '1', ''], []] },
    ),
  ],
  [
    '[{"type": "line-chart", "labels": ["a", 2], "series": [{"values": []}, {"values": [1, null]}]}]',
    {
      kind: 'chart',
      chart_type: 'line',
      labels: ['a', '2'],
      series: [{ label: 'Series 2', values: [1, Number.NaN], color: 'series2' }],
      height: 180,
    },
  ],
])('%s', (source, tree) => {
  // `toEqual` treats NaN as equal to NaN, which the line chart with a null value relies on.
  expect(parseVisualTreeSource(source, 'openui')).toEqual(tree)
  // The format 'html' wins over the source, so even sources that parse well give null.
  expect(parseVisualTreeSource(source, 'html')).toBeNull()
})

test('a JSON tree keeps its valid parts and loses the invalid ones', () => {
  // A valid tree must come through unchanged. No format is passed, so the source alone decides how
  // it is read.
  const sound = { ...column(4, text('a'), stat('l', 'v')), kind: 'card' }
  expect(parseVisualTreeSource(JSON.stringify(sound))).toEqual(sound)
  // The gap is raised to 0, the 7 is dropped, and labels that are no list become an empty one. The
  // number 5 turns into text, while the record given as a color is left out. The kind
  // 'constructor' checks that the name of a built-in property is treated like any unknown kind.
  const broken = {
    kind: 'column',
    gap: -1e9,
    children: [
      7,
      { kind: 'tabs', labels: 'x' },
      { kind: 'constructor' },
      { kind: 'text', text: 5, color: {} },
    ],
  }
  expect(parseVisualTreeSource(JSON.stringify(broken))).toEqual(
    column(
      0,
      { kind: 'tabs', labels: [], selected: -1 },
      { kind: 'unknown' },
      { kind: 'text', text: '5', size: 'body' },
    ),
  )
})

test('numbers are limited to values that a scale can show', () => {
  const chart = { kind: 'chart', chart_type: 'area', series: [{ values: [1.7e308, -1.7e308, 1e-310, null] }] }
  // Compares only the values, because the sanitized chart also has labels and a height.
  expect(parseVisualTreeSource(JSON.stringify(chart))).toMatchObject({
    series: [{ values: [1e100, -1e100, 0, Number.NaN] }],
  })
})

// Each source goes over the limit in another way: by repeated use, by depth, by rows or by height.
// Written out in full, the last of the thirty doubling lines alone would have 2^31 - 1 nodes.
test.each([
  ['lines that each use the previous one twice', ['a0 = Text(x)', ...doubling(30)].join('\n')],
  ['deeply nested calls', `${'Column('.repeat(5000)}x${')'.repeat(5000)}`],
  ['a deeply nested JSON tree', `${'{"kind":"card","children":['.repeat(3000)}${']}'.repeat(3000)}`],
  ['a very long table', JSON.stringify({ kind: 'table', columns: ['a'], rows: Array(50_000).fill(['x']) })],
  [
    'many very high charts',
    JSON.stringify({ kind: 'column', children: Array(500).fill({ kind: 'chart', height: 1e9 }) }),
  ],
])('a visual with %s ends in an ellipsis', (_name, source) => {
  const tree = parseVisualTreeSource(source)
  // This also fails for a null tree, so the assertion on the next line can rely on a node.
  expect(JSON.stringify(tree)).toContain('…')
  // The limit leaves a wide margin: the 500 charts are cut to 17 of height 1000, about 17,000 in
  // total.
  expect(heightOf(tree!)).toBeLessThan(60_000)
})

function doubling(lines: number): string[] {
  // The first line made here is "a1 = Column([a0, a0])", so a line named a0 has to come before
  // them.
  return Array.from({ length: lines }, (_, i) => `a${i + 1} = Column([a${i}, a${i}])`)
}

/**
 * A rough estimate that adds up children as if they were stacked, even in rows and grids.
 */
function heightOf(node: VisualNode): number {
  if (node.kind === 'table') return node.rows.length * 20
  if (node.kind === 'chart') return node.height
  return 20 + ('children' in node ? node.children.reduce((sum, child) => sum + heightOf(child), 0) : 0)
}
