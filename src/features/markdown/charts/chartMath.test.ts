/*
 * Checks the arithmetic under the charts without drawing anything: axis limits and number texts,
 * the curve through data points, and the pattern of filled cells. Results are mostly compared as
 * exact numbers and strings, so a change in rounding, decimals or path format fails here even
 * where a chart would look almost the same. No test shares state with another.
 */
import { expect, test } from 'vitest'
import { Curve } from './chartCurve'
import { compact, Scale } from './chartScale'
import { CELL, cells, center, inked, step } from './ditherCells'

// A flat series has no span, so its own size stands in: 5 / 4 = 1.25 becomes a step of 2. With
// only zeros, the top is raised by one step to keep the range above zero.
test.each([
  [[3, 7, 12], true, 0, 15, 5],
  [[101, 103, 102], false, 101, 103, 0.5],
  [[5, 5, Number.NaN, Number.POSITIVE_INFINITY], false, 4, 6, 2],
  [[0, 0], false, 0, 0.25, 0.25],
  [[-3, 5], true, -4, 6, 2],
  [[], false, 0, 1, 0.25],
])('the scale for %j (with zero: %s) goes from %d to %d in steps of %d', (values, zero, min, max, size) => {
  expect(Scale.nice(values, zero)).toEqual(new Scale(min, max, size))
})

test('a scale has at most thirteen ticks', () => {
  expect(Scale.nice([], false).ticks()).toEqual([0, 0.25, 0.5, 0.75, 1])
  expect(new Scale(0, 100, 1).ticks().at(-1)).toBe(12)
})

// From 12,310 to 12,390 the step is 20, or 0.02 in thousands, so labels need two decimals. With
// one, several ticks would read 12.3K.
test.each([
  [
    [12_310, 12_390],
    ['12.3K', '12.32K', '12.34K', '12.36K', '12.38K', '12.4K'],
  ],
  [
    [1_210_000, 1_262_000],
    ['1.2M', '1.22M', '1.24M', '1.26M', '1.28M'],
  ],
  [
    [0.00012, 0.0002],
    ['0.00012', '0.00014', '0.00016', '0.00018', '0.0002'],
  ],
  [
    [0, 3e-12],
    ['0', '1e-12', '2e-12', '3e-12'],
  ],
  [
    [4000, 12_000],
    ['4000', '6000', '8000', '10K', '12K'],
  ],
])('the ticks for %j all have different labels', (values, labels) => {
  const scale = Scale.nice(values, false)
  expect(scale.ticks().map(tick => scale.label(tick))).toEqual(labels)
})

// 999,999 is below the limit for M, so it is divided by 1000 and rounds to 1000K. -0.04 rounds to
// "-0.0", which must lose its sign.
test.each([
  [12_345, 1, '12.3K'],
  [10_000, 1, '10K'],
  [9_999, 1, '9999'],
  [-1_500_000, 1, '-1.5M'],
  [999_999, 1, '1000K'],
  [2_000_000_000, 1, '2B'],
  [5, 2.5, '5'],
  [0.125, 0.025, '0.125'],
  [4.14159, 0.001, '4.142'],
  [1.5, 0.00001, '1.5'],
  [0, 0.25, '0'],
  [-0.04, 0.1, '0'],
])('%d with steps of %d is shown as %s', (value, size, label) => {
  expect(compact(value, size)).toBe(label)
})

test('a curve is straight between two points and never goes beyond its points', () => {
  expect(
    new Curve([
      [0, 40],
      [2, 38],
    ]).path(),
  ).toBe('M0.00 40.00L2.00 38.00')
  const hill = new Curve([
    [0, 0],
    [1, 5],
    [2, 5],
    [3, 0],
  ])
  expect([-1, 1, 1.5, 2, 9].map(x => hill.at(x))).toEqual([0, 5, 5, 5, 0])
  const heights = Array.from({ length: 301 }, (_, i) => hill.at(i / 100))
  expect(Math.max(...heights)).toBeCloseTo(5, 9)
  expect(heights.slice(0, 100)).toEqual(heights.slice(0, 100).sort((a, b) => a - b))
})

test('a curve can have one point or none', () => {
  expect([new Curve([]).at(3), new Curve([]).path()]).toEqual([0, ''])
  expect([new Curve([[1.5, 2]]).at(9), new Curve([[1.5, 2]]).path()]).toEqual([2, 'M1.5 2'])
})

test('each sixteenth of density fills one more cell of a tile', () => {
  for (let sixteenths = 0; sixteenths <= 16; sixteenths++) {
    let filledCount = 0
    // Rows 4 to 7 wrap around to the tile's rows 0 to 3.
    for (let i = 0; i < 16; i++) if (inked(i % 4, 4 + (i >> 2), sixteenths / 16)) filledCount++
    expect(filledCount).toBe(sixteenths)
  }
  expect(step(0.40625)).toBe(0.4375)
  expect(center(1, 0)).toEqual([4.5, 1.5])
})

test('neighboring cells of the same color are merged into one rectangle', () => {
  const row = ['a', 'a', null, 'b', 'a']
  expect([...cells(5, 2, (col, y) => (y === 0 ? row[col]! : null))]).toEqual([
    ['a', 'M0 0h6v3h-6zM12 0h3v3h-3z'],
    ['b', 'M9 0h3v3h-3z'],
  ])
  expect(cells(3, 3, () => null, CELL).size).toBe(0)
})
