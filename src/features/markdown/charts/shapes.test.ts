// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { readChange, valueSize } from '../visuals/Stat'
import { heatmapCells, progressCells, skippedColumns } from './blockShapes'
import { type CartesianInput, drawCartesian } from './cartesianShape'
import { CELL } from './cells'
import { totalText } from './Donut'
import { gaugeText } from './Gauge'
import { spacedLabels } from './Heatmap'
import { cutLabel, labelLines, labelWidth } from './labels'
import { DONUT_CENTER, DONUT_INNER, donutCells, gaugeCells, gaugeRing } from './ringShapes'
import { percent } from './scale'
import { drawTrend } from './trendShape'

/** The cells of a colour as "column,row". */
function lit(paths: ReadonlyMap<string, string>, color: string): Set<string> {
  const found = new Set<string>()
  // Reads only the start and width of each rectangle, converting pixels back to cells. Its height
  // is ignored, so this relies on rectangles that are one cell high and have whole, non-negative
  // coordinates.
  for (const [, x, y, width] of (paths.get(color) ?? '').matchAll(/M(\d+) (\d+)h(\d+)/g)) {
    for (let at = 0; at < Number(width); at += CELL) {
      found.add(`${(Number(x) + at) / CELL},${Number(y) / CELL}`)
    }
  }
  return found
}

function chart(kind: string, values: number[][], labels: string[] = [], width = 340): CartesianInput {
  const series = values.map((one, i) => ({ label: `${i}`, values: one }))
  return { kind, series, labels, width, height: 180, colors: values.map((_, i) => `c${i}`) }
}

test('bars stand on zero, side by side with a gap, and one series names its last value', () => {
  const one = drawCartesian(chart('bar', [[2, 4.25]], ['a', 'a long label here']))!
  expect(one.value?.text).toBe('4.3')
  expect(one.texts.at(-1)?.text).toBe('a long labe…')

  const two = drawCartesian(
    chart(
      'bar',
      [
        [4, 4],
        [4, -4],
      ],
      ['a', 'b'],
    ),
  )!
  expect(two.value).toBeUndefined()
  const columns = (color: string) => [...lit(two.cells, color)].map(cell => Number(cell.split(',')[0]))
  // Column 50 separates the two positions, so this compares the right edge of the first bar with
  // the left edge of its neighbor. A difference of 2 leaves exactly one empty column between them.
  const firstPair = [Math.max(...columns('c0').filter(col => col < 50)), Math.min(...columns('c1'))]
  expect(firstPair[1]! - firstPair[0]!).toBe(2)
  const rows = [...lit(two.cells, 'c1')].map(cell => Number(cell.split(',')[1]))
  // With values from -4 to 4, zero lies halfway down the plot. The bar for -4 must reach well
  // below that line.
  const base = two.plot.height / CELL / 2
  expect(Math.max(...rows)).toBeGreaterThan(base + 10)
})

test('many positions thin out the labels but never the bars', () => {
  const values = Array.from({ length: 60 }, (_, i) => i + 1)
  const drawing = drawCartesian(chart('bar', [values], values.map(String)))!
  const labels = drawing.texts.filter(text => text.anchor === 'middle')
  expect(labels.length).toBeLessThanOrEqual(5)
  const columns = new Set([...lit(drawing.cells, 'c0')].map(cell => cell.split(',')[0]))
  expect(columns.size).toBe(60)
})

test.each(['bar', 'line'])('the dates under a %s chart keep apart and within it', kind => {
  for (let days = 1; days <= 40; days++) {
    const values = Array.from({ length: days }, (_, i) => i + 0.5)
    // Padding gives each date ten signs and thus the same width, 61 pixels at the default size.
    // Days after 31 are no real dates, but only the text matters here.
    const dates = values.map((_, i) => `2026-12-${String(i + 1).padStart(2, '0')}`)
    const { texts } = drawCartesian(chart(kind, [values], dates))!
    const shown = texts.filter(({ text }) => text.startsWith('2026-12-'))
    expect(shown.length).toBeGreaterThan(0)
    // Right edge of the previous date. Starting at 0 also keeps the first date from sticking out
    // on the left.
    let end = 0
    for (const { x, text, anchor } of shown) {
      // `x` is the point that the text is anchored to, so the left edge lies none, half or all of
      // the width before it.
      const start = x - labelWidth(text) * { start: 0, middle: 0.5, end: 1 }[anchor]
      expect(start, `${days} days`).toBeGreaterThanOrEqual(end)
      end = start + labelWidth(text)
    }
    expect(end).toBeLessThanOrEqual(340)
  }
})

test('only lines may leave zero out', () => {
  // The first text with the anchor "end" is taken as the lowest label of the value axis, so this
  // depends on the order of `texts`.
  const lowest = (kind: string) =>
    drawCartesian(chart(kind, [[101, 103]]))!.texts.filter(text => text.anchor === 'end')[0]?.text
  expect(['line', 'area', 'other'].map(lowest)).toEqual(['101', '0', '0'])
})

test('areas are dense under their curve, and the last series decides a cell', () => {
  const { cells, curves, plot } = drawCartesian(
    chart('area', [
      [8, 8],
      [4, 4],
    ]),
  )!
  expect(curves.every(curve => curve.wash?.endsWith('z'))).toBe(true)
  // The value 4 is half of the maximum 8, so its curve runs through the middle. Both areas would
  // cover the lower half, but `c1` comes last and takes those cells, leaving `c0` only the rows
  // above.
  const middle = plot.height / CELL / 2
  const rowsOf = (color: string) => [...lit(cells, color)].map(cell => Number(cell.split(',')[1]))
  expect(Math.max(...rowsOf('c0'))).toBeLessThan(middle)
  expect(Math.min(...rowsOf('c1'))).toBeGreaterThanOrEqual(Math.floor(middle))
})

test('a series of one value is a marker in the middle; none is nothing', () => {
  const { markers, plot } = drawCartesian(chart('line', [[3]]))!
  expect(markers).toMatchObject([{ x: plot.width / 2 }])
  expect(drawCartesian(chart('line', []))).toBeNull()
})

test('a line goes on over what is not known, and there is no bar', () => {
  const line = drawCartesian(chart('line', [[40, Number.NaN, 50, Number.NaN]]))!
  expect(line.texts[0]?.text).toBe('40')
  // The last known value is the third of four, two of three intervals along the width. It is also
  // the maximum, 50, hence the height 0.
  expect(line.markers).toEqual([{ x: expect.closeTo((line.plot.width * 2) / 3), y: 0, color: 'c0' }])
  expect(line.curves[0]?.path).not.toContain('NaN')
  const bars = drawCartesian(chart('bar', [[Number.NaN, 3, Number.NaN]]))!
  const columns = [...lit(bars.cells, 'c0')].map(cell => Number(cell.split(',')[0]))
  // The only known value has the middle third of the plot. The last value is unknown, so there is
  // none to name.
  expect(Math.min(...columns) * CELL).toBeGreaterThan(bars.plot.width / 3)
  expect(bars.value).toBeUndefined()
})

test('a flat trend runs along its lowest level', () => {
  expect(drawTrend([5, 5, 5], 90, 't')?.end).toEqual({ x: 87, y: expect.closeTo(37.8) })
  expect(drawTrend([5], 90, 't')).toBeNull()
})

test('a gauge is lit up to its value, by at least a sliver, with the tip standing proud', () => {
  const ring = gaugeRing(340)
  // The outer radius is 110 - 1 - 3 = 106. A thickness of 0.12 * 220 = 26.4 pixels rounds to 9
  // cells, or 27 pixels, and the center line lies half of that further in: 92.5.
  expect(ring).toEqual({ size: 220, radius: 92.5, thickness: 27 })
  const tint = (share: number) => lit(gaugeCells(ring, 205, share, 't', 'track'), 't')
  const proud = (cell: string) => {
    const [col, row] = cell.split(',').map(Number)
    return Math.hypot((col! + 0.5) * CELL - 110, (row! + 0.5) * CELL - 110) > 106
  }
  expect(tint(0).size).toBe(0)
  expect(tint(0.001).size).toBeGreaterThan(0)
  // A share of 0.001 lights 0.036 of a segment, which is raised to the minimum of 0.15. A share of
  // 0.01 lights 0.36 and stays above it.
  expect(tint(0.001).size).toBeLessThan(tint(0.01).size)
  expect([...tint(1)].some(proud)).toBe(true)
  // Only roughly half, because the segments behind the tip are dithered more thinly, down to a
  // density of 0.5625.
  expect(tint(0.5).size / tint(1).size).toBeCloseTo(0.5, 1)
})

test('a donut has gaps only between slices', () => {
  const at = (paths: ReadonlyMap<string, string>, color: string, col: number, row: number) =>
    lit(paths, color).has(`${col},${row}`)
  // Row 10 in column 30 is a cell inside the ring, straight above the center, where the first
  // slice starts. With two visible slices that is an edge and stays empty; with one there is no
  // edge.
  const top = Math.round((DONUT_CENTER - DONUT_INNER) / CELL) - 2
  expect(at(donutCells([1, 0, -2], ['a', 'b', 'c']), 'a', 30, top)).toBe(true)
  expect(at(donutCells([1, 1], ['a', 'b']), 'a', 30, top)).toBe(false)
  // Without any positive value both slices start at angle 0, and the search from the end finds the
  // second one for each cell.
  expect([...donutCells([0, 0], ['a', 'b']).keys()]).toEqual(['b'])
  expect(donutCells([], []).size).toBe(0)
})

test('a heatmap keeps the latest columns and shows each value in dots', () => {
  const days = Array.from({ length: 60 }, (_, i) => i)
  // 300 pixels hold 100 cells. A block takes 5 with its gap, but the last needs no gap, so (100 +
  // 1) / 5 gives 20 blocks and 40 of the 60 columns are left out.
  expect(skippedColumns([days], 300)).toBe(40)
  expect(skippedColumns([days], 266)).toBe(43)
  const dots = lit(heatmapCells([[0, 0.001, 6, 12]], 300, 't', 'empty'), 't')
  const perBlock = [0, 0, 0, 0]
  for (const cell of dots) perBlock[Math.floor(Number(cell.split(',')[0]) / 5)]!++
  // Density starts at a quarter for anything above zero, so 0.001 still gets 4 of 16 dots. Half
  // the maximum gives 0.25 + 0.375 = 0.625, or 10 dots.
  expect(perBlock).toEqual([0, 4, 10, 16])
  // Columns are 15 pixels apart and a date is 61 wide. After the one at 0, the column at 60 is
  // still too close, so the next date stands at 75.
  expect(spacedLabels(['2026-12-01', '', '', '2026-12-04', '2026-12-05', '2026-12-06']).at(-1)?.x).toBe(75)
  expect(spacedLabels(['Jan', 'Jan', 'Feb', 'Mar', 'Mar']).map(({ label }) => label)).toEqual(['Jan', 'Mar'])
})

test('a full progress bar is lit to its end', () => {
  expect(lit(progressCells(1, 90, 't', 'track'), 't').has('29,0')).toBe(true)
  expect(lit(progressCells(0, 90, 't', 'track'), 't').size).toBe(0)
})

test('texts keep to their room, and Chinese ones need more of it', () => {
  // Narrow signs count as 6.1 pixels: 12 of them take 73.2 and just fit. The longer text must
  // leave room for the dots, so 11 signs remain.
  expect([cutLabel('a long label', 74), cutLabel('a long label here', 74)]).toEqual([
    'a long label',
    'a long labe…',
  ])
  expect(cutLabel('北京市朝阳区用户数量', 74)).toBe('北京市朝阳区…')
  expect(labelLines('Requests per second', 80, 12, 2)).toEqual(['Requests', 'per second'])
  expect(labelLines('平均响应时间（毫秒）', 74, 12, 2)).toEqual(['平均响应时间', '（毫秒）'])
  // Only the last line is cut. Once the first is full, all remaining words go into the second,
  // which is then shortened to its room.
  expect(labelLines('one two three four five', 60, 12, 2)).toEqual(['one two', 'three f…'])
})

// An arrow in the input is replaced by a triangle, while a plus or minus sign stays behind the
// added one.
test.each([
  ['-5%', '▼ -5%', 'negative'],
  ['+5%', '▲ +5%', 'positive'],
  ['↓ 5%', '▼ 5%', 'negative'],
  ['▲ 5%', '▲ 5%', 'positive'],
  ['–5%', '▼ –5%', 'negative'],
  ['0%', '0%', 'muted'],
])('the change "%s" reads "%s", which is %s', (change, text, color) => {
  expect(readChange(change, false)).toEqual({ text, color })
})

test('a sum is never broken in two', () => {
  expect([valueSize('1,284 ms', 174), valueSize('a', 0)]).toEqual([30, 30])
  // At 0.61 of the size for each of its 11 signs, size 25 takes about 168 pixels, while 26 would
  // slightly exceed 174.
  expect(valueSize('¥12,345,678', 174)).toBe(25)
  expect(valueSize('feature/checkout-discounts', 174)).toBe(17)
})

test('figures are written short', () => {
  expect([gaugeText(42.5, '%'), gaugeText(1234.56, 'ms'), gaugeText(7)]).toEqual(['43%', '1234.6 ms', '7'])
  expect([gaugeText(0.04), gaugeText(0.00123, 's'), gaugeText(-0.5)]).toEqual(['0.04', '0.0012 s', '-0.5'])
  // `map` also passes the index and the array, so `percent` must not take an optional second
  // parameter without a change here.
  expect([99.95, 99.6, 0.3, 0, 100, -0.2, 1e-9].map(percent)).toEqual([
    '99.95%',
    '99.6%',
    '0.3%',
    '0%',
    '100%',
    '-0.2%',
    '0%',
  ])
  expect([totalText(9999.5), totalText(12_345)]).toEqual(['9999.5', '12,345'])
})
