// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { formatStatChange, statFontSize } from '../visuals/StatisticView'
import { type CartesianChartInput, layoutCartesianChart } from './cartesianChartLayout'
import { estimateLabelWidth, truncateLabel, wrapLabel } from './chartLabels'
import { formatPercent } from './chartScale'
import { formatDonutTotal } from './Donut'
import { CELL } from './ditherCells'
import { formatGaugeValue } from './Gauge'
import {
  computeGaugeRing,
  DONUT_CENTER,
  DONUT_INNER_RADIUS,
  donutPathsByColor,
  gaugePathsByColor,
} from './gaugeAndDonutPaths'
import { positionColumnLabels } from './Heatmap'
import {
  heatmapPathsByColor,
  hiddenHeatmapColumnCount,
  progressBarPathsByColor,
} from './heatmapAndProgressPaths'
import { layoutSparkline } from './sparklineLayout'

/** Returns the filled cells of a color as "column,row". */
function filledCells(paths: ReadonlyMap<string, string>, color: string): Set<string> {
  // Each match is a horizontal run, which is split into its single cells. A color without a path
  // gives an empty set, so tests can also check that nothing was drawn.
  const positions = new Set<string>()
  for (const [, x, y, width] of (paths.get(color) ?? '').matchAll(/M(\d+) (\d+)h(\d+)/g)) {
    for (let at = 0; at < Number(width); at += CELL) {
      positions.add(`${(Number(x) + at) / CELL},${Number(y) / CELL}`)
    }
  }
  return positions
}

function chartInput(
  kind: string,
  values: number[][],
  labels: string[] = [],
  width = 340,
): CartesianChartInput {
  // Series are named by index and colored "c0", "c1" and so on, which is how the tests find the
  // cells of one series.
  const series = values.map((seriesValues, i) => ({ label: `${i}`, values: seriesValues }))
  return { kind, series, labels, width, height: 180, colors: values.map((_, i) => `c${i}`) }
}

test('bars start at zero with a gap between series, and a single series shows its last value', () => {
  const one = layoutCartesianChart(chartInput('bar', [[2, 4.25]], ['a', 'a long label here']))!
  expect(one.valueLabel?.text).toBe('4.3')
  // Twelve characters of 6.1 pixels fit into 74, so eleven letters and the ellipsis remain.
  expect(one.texts.at(-1)?.text).toBe('a long labe…')

  const two = layoutCartesianChart(
    chartInput(
      'bar',
      [
        [4, 4],
        [4, -4],
      ],
      ['a', 'b'],
    ),
  )!
  expect(two.valueLabel).toBeUndefined()
  // Only the columns matter here, so a bar's many cells repeat the same numbers.
  const columns = (color: string) =>
    [...filledCells(two.cells, color)].map(cell => Number(cell.split(',')[0]))
  // The limit of 50 keeps the first group of "c0" and drops its second. The smallest column of
  // "c1" is in the first group anyway.
  const firstPair = [Math.max(...columns('c0').filter(col => col < 50)), Math.min(...columns('c1'))]
  // A difference of 2 between the neighboring columns means exactly one empty cell between the
  // bars.
  expect(firstPair[1]! - firstPair[0]!).toBe(2)
  const rows = [...filledCells(two.cells, 'c1')].map(cell => Number(cell.split(',')[1]))
  // With values of 4 and -4, zero is expected halfway down the plot. The negative bar has to reach
  // well below that row.
  const base = two.plot.height / CELL / 2
  expect(Math.max(...rows)).toBeGreaterThan(base + 10)
})

test('if there are many values, labels are left out, but never bars', () => {
  const values = Array.from({ length: 60 }, (_, i) => i + 1)
  const drawing = layoutCartesianChart(chartInput('bar', [values], values.map(String)))!
  // In a bar chart the labels of positions are centred and those of ticks end at their anchor, so
  // this leaves out the ticks.
  const labels = drawing.texts.filter(text => text.anchor === 'middle')
  expect(labels.length).toBeLessThanOrEqual(5)
  const columns = new Set([...filledCells(drawing.cells, 'c0')].map(cell => cell.split(',')[0]))
  // Exactly one column for each value: a bar that is missing or shares a column would lower the
  // count, and a wider one would raise it.
  expect(columns.size).toBe(60)
})

test('bars of many series are all visible on a phone', () => {
  const values = Array.from({ length: 6 }, () => Array(10).fill(5))
  const { cells } = layoutCartesianChart(chartInput('bar', values, [], 330))!
  for (let i = 0; i < 6; i++) {
    const columns = new Set([...filledCells(cells, `c${i}`)].map(cell => cell.split(',')[0]))
    // One column at each of the 10 positions. If the next group covered a bar, its series would
    // have fewer.
    expect(columns.size, `series ${i}`).toBe(10)
  }
})

// Both kinds are tested because they place and anchor labels differently: lines align the first
// label, and sometimes the last, with the plot's edges.
test.each(['bar', 'line'])('the dates below a %s chart neither overlap nor extend beyond the chart', kind => {
  for (let days = 1; days <= 40; days++) {
    const values = Array.from({ length: days }, (_, i) => i + 0.5)
    const dates = values.map((_, i) => `2026-12-${String(i + 1).padStart(2, '0')}`)
    const { texts } = layoutCartesianChart(chartInput(kind, [values], dates))!
    const dateLabels = texts.filter(({ text }) => text.startsWith('2026-12-'))
    // Without this check, a chart that lost all its dates would pass the loop below.
    expect(dateLabels.length).toBeGreaterThan(0)
    let end = 0
    for (const { x, text, anchor } of dateLabels) {
      // The left edge of the text. These shares are the part before the anchor, the reverse of the
      // layout's own table.
      const start = x - estimateLabelWidth(text) * { start: 0, middle: 0.5, end: 1 }[anchor]
      // `end` starts at 0, so the first date is checked against the left edge of the chart and
      // each later one against the date before it.
      expect(start, `${days} days`).toBeGreaterThanOrEqual(end)
      end = start + estimateLabelWidth(text)
    }
    expect(end).toBeLessThanOrEqual(340)
  }
})

test('only line charts may have a scale without zero', () => {
  // Ticks come first in `texts`, starting with the lowest, and there are no position labels here.
  const lowest = (kind: string) =>
    layoutCartesianChart(chartInput(kind, [[101, 103]]))!.texts.filter(text => text.anchor === 'end')[0]?.text
  expect(['line', 'area', 'other'].map(lowest)).toEqual(['101', '0', '0'])
})

test('areas are filled below their curve, and where they overlap, the last series is visible', () => {
  const { cells, curves, plot } = layoutCartesianChart(
    chartInput('area', [
      [8, 8],
      [4, 4],
    ]),
  )!
  expect(curves.every(curve => curve.areaPath?.endsWith('z'))).toBe(true)
  const middle = plot.height / CELL / 2
  const rowsOf = (color: string) => [...filledCells(cells, color)].map(cell => Number(cell.split(',')[1]))
  // The curve of 4 runs at half the height of a scale from 0 to 8. Everything below it belongs to
  // the second series, so the first keeps only the upper half.
  expect(Math.max(...rowsOf('c0'))).toBeLessThan(middle)
  // Rounded down for an odd number of rows: with 51, the middle is 25.5, and the centre of row 25
  // lies exactly on the curve, which counts as filled.
  expect(Math.min(...rowsOf('c1'))).toBeGreaterThanOrEqual(Math.floor(middle))
})

test('a single value is a marker in the middle, and a chart without values is empty', () => {
  const { markers, plot } = layoutCartesianChart(chartInput('line', [[3]]))!
  expect(markers).toMatchObject([{ x: plot.width / 2 }])
  expect(layoutCartesianChart(chartInput('line', []))).toBeNull()
})

test('lines continue across missing values, and missing bars are left out', () => {
  const line = layoutCartesianChart(chartInput('line', [[40, Number.NaN, 50, Number.NaN]]))!
  expect(line.texts[0]?.text).toBe('40')
  // The last known value has index 2 of 0 to 3, so the marker is at two thirds of the width. 50 is
  // the top of the scale, which is `y` 0.
  expect(line.markers).toEqual([{ x: expect.closeTo((line.plot.width * 2) / 3), y: 0, color: 'c0' }])
  expect(line.curves[0]?.path).not.toContain('NaN')
  const bars = layoutCartesianChart(chartInput('bar', [[Number.NaN, 3, Number.NaN]]))!
  const columns = [...filledCells(bars.cells, 'c0')].map(cell => Number(cell.split(',')[0]))
  // The only bar belongs to the second of three slots, so it has to start after the first third.
  expect(Math.min(...columns) * CELL).toBeGreaterThan(bars.plot.width / 3)
  // The last value is missing, and the label must not fall back to the earlier 3.
  expect(bars.valueLabel).toBeUndefined()
})

test('a trend of equal values is drawn at its lowest level', () => {
  // Equal values have a range of zero. A `y` of NaN from dividing by it would fail here.
  expect(layoutSparkline([5, 5, 5], 90, 't')?.end).toEqual({ x: 87, y: expect.closeTo(37.8) })
  expect(layoutSparkline([5], 90, 't')).toBeNull()
})

test('a gauge is filled up to its value, shows even tiny values, and its last segment extends beyond the ring', () => {
  const ring = computeGaugeRing(340)
  expect(ring).toEqual({ size: 220, radius: 92.5, thickness: 27 })
  const tint = (share: number) => filledCells(gaugePathsByColor(ring, 205, share, 't', 'track'), 't')
  const proud = (cell: string) => {
    const [col, row] = cell.split(',').map(Number)
    // The ring's outer edge is at 92.5 + 27 / 2 = 106 pixels from its centre at 110, so these are
    // cells whose centre lies beyond it.
    return Math.hypot((col! + 0.5) * CELL - 110, (row! + 0.5) * CELL - 110) > 106
  }
  expect(tint(0).size).toBe(0)
  expect(tint(0.001).size).toBeGreaterThan(0)
  expect(tint(0.001).size).toBeLessThan(tint(0.01).size)
  expect([...tint(1)].some(proud)).toBe(true)
  // One digit of precision accepts a difference below 0.05, since whole cells rarely split exactly
  // in half.
  expect(tint(0.5).size / tint(1).size).toBeCloseTo(0.5, 1)
})

test('a donut has gaps only between slices', () => {
  const at = (paths: ReadonlyMap<string, string>, color: string, col: number, row: number) =>
    filledCells(paths, color).has(`${col},${row}`)
  // A row just outside the hole's upper edge, and so within the ring. The same cell is filled for
  // a single slice and empty where two slices meet.
  const top = Math.round((DONUT_CENTER - DONUT_INNER_RADIUS) / CELL) - 2
  // Zero and negative values give no slice, so the first one closes the ring without a gap.
  expect(at(donutPathsByColor([1, 0, -2], ['a', 'b', 'c']), 'a', 30, top)).toBe(true)
  expect(at(donutPathsByColor([1, 1], ['a', 'b']), 'a', 30, top)).toBe(false)
  expect(donutPathsByColor([0, 0], ['a', 'b']).size).toBe(0)
  expect(donutPathsByColor([], []).size).toBe(0)
})

test('a heatmap shows the latest columns, and more dots for higher values', () => {
  const days = Array.from({ length: 60 }, (_, i) => i)
  // 20 columns remain at 300 pixels and 17 at 266, which fits 15 pixels for each: 17 take 255, and
  // 18 would need 270.
  expect(hiddenHeatmapColumnCount([days], 300)).toBe(40)
  expect(hiddenHeatmapColumnCount([days], 266)).toBe(43)
  const dots = filledCells(heatmapPathsByColor([[0, 0.001, 6, 12]], 300, 't', 'empty'), 't')
  const perBlock = [0, 0, 0, 0]
  // A block is five cells apart from the next. A dot beyond the fourth block would add a NaN entry
  // and fail the comparison.
  for (const cell of dots) perBlock[Math.floor(Number(cell.split(',')[0]) / 5)]!++
  // Zero has no dots, but even 0.001 has 4. Half of the maximum gets 10, midway between 4 and the
  // full 16.
  expect(perBlock).toEqual([0, 4, 10, 16])
  expect(
    positionColumnLabels(['2026-12-01', '', '', '2026-12-04', '2026-12-05', '2026-12-06']).at(-1)?.x,
  ).toBe(75)
  expect(positionColumnLabels(['Jan', 'Jan', 'Feb', 'Mar', 'Mar']).map(({ label }) => label)).toEqual([
    'Jan',
    'Mar',
  ])
})

test('a full progress bar is filled to its end', () => {
  // 90 pixels hold 30 cells, so column 29 is the last one.
  expect(filledCells(progressBarPathsByColor(1, 90, 't', 'track'), 't').has('29,0')).toBe(true)
  expect(filledCells(progressBarPathsByColor(0, 90, 't', 'track'), 't').size).toBe(0)
})

test('labels are shortened to the available width, and Chinese characters need more of it', () => {
  expect([truncateLabel('a long label', 74), truncateLabel('a long label here', 74)]).toEqual([
    'a long label',
    'a long labe…',
  ])
  // Six characters of 10 pixels and the ellipsis take 66.1 pixels. A seventh would make it 76.1,
  // more than 74.
  expect(truncateLabel('北京市朝阳区用户数量', 74)).toBe('北京市朝阳区…')
  expect(wrapLabel('Requests per second', 80, 12, 2)).toEqual(['Requests', 'per second'])
  expect(wrapLabel('平均响应时间（毫秒）', 74, 12, 2)).toEqual(['平均响应时间', '（毫秒）'])
  // Only the last line is shortened. At font size 12 a character takes 7.32 pixels, so "three f…"
  // needs 58.56 of the 60.
  expect(wrapLabel('one two three four five', 60, 12, 2)).toEqual(['one two', 'three f…'])
})

test.each([
  ['-5%', '▼ -5%', 'negative'],
  ['+5%', '▲ +5%', 'positive'],
  ['↓ 5%', '▼ 5%', 'negative'],
  ['▲ 5%', '▲ 5%', 'positive'],
  ['–5%', '▼ –5%', 'negative'],
  ['0%', '0%', 'muted'],
  ['$5', '▲ $5', 'positive'],
  ['₹5', '▲ ₹5', 'positive'],
  ['up 12%', '▲ up 12%', 'positive'],
  ['Down 3%', '▼ Down 3%', 'negative'],
  ['($5)', '($5)', 'muted'],
])('the change "%s" is shown as "%s" in the color "%s"', (change, text, color) => {
  // An arrow, a sign or a word sets the direction, and an existing arrow is replaced instead of
  // doubled. An en dash counts as a minus. Zero and amounts in parentheses stay neutral.
  expect(formatStatChange(change, false)).toEqual({ text, color })
})

test('a long number gets a smaller font instead of a line break', () => {
  // A width of 0 must not shrink the font to nothing.
  expect([statFontSize('1,284 ms', 174), statFontSize('a', 0)]).toEqual([30, 30])
  expect(statFontSize('¥12,345,678', 174)).toBe(25)
  // These 26 characters would need a font size below 11 to fit on one line by the estimate of 0.61
  // per character, yet the size stays at 17.
  expect(statFontSize('feature/checkout-discounts', 174)).toBe(17)
})

test('numbers and percentages are rounded for display', () => {
  expect([formatGaugeValue(42.5, '%'), formatGaugeValue(1234.56, 'ms'), formatGaugeValue(7)]).toEqual([
    '43%',
    '1234.6 ms',
    '7',
  ])
  // Small numbers keep their significant digits, because a fixed single decimal would show 0.04 as
  // zero.
  expect([formatGaugeValue(0.04), formatGaugeValue(0.00123, 's'), formatGaugeValue(-0.5)]).toEqual([
    '0.04',
    '0.0012 s',
    '-0.5',
  ])
  // A share just below 100 must not be shown as 100%. `map` also passes the index, so a second
  // parameter of `formatPercent` would receive it here.
  expect([99.95, 99.6, 0.3, 0, 100, -0.2, 1e-9].map(formatPercent)).toEqual([
    '99.95%',
    '99.6%',
    '0.3%',
    '0%',
    '100%',
    '-0.2%',
    '0%',
  ])
  expect([formatDonutTotal(9999.5), formatDonutTotal(12_345)]).toEqual(['9999.5', '12,345'])
})
