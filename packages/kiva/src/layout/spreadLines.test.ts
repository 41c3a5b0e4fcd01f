/*
 * Puts lines into the gap between two boxes and checks where `spreadLines` moves their vertical
 * stretches. `spread` gives each line two end boxes of its own and ranges without limits. One test
 * calls `spreadLines` directly, because it needs a narrow range.
 */
import { expect, it } from 'vitest'
import type { PlacedBox } from './routes.ts'
import { createSpatialBoxIndex } from './spatialBoxIndex.ts'
import { spreadLines } from './spreadLines.ts'

/** Two boxes that are 40 pixels apart. */
const walls: readonly PlacedBox[] = [{ area: [0, 0, 80, 400] }, { area: [120, 0, 200, 400] }]
const anywhere = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY] as const

function spread(routes: readonly (readonly number[])[], fixed: readonly (readonly number[])[] = []) {
  const lines = routes.map((route, index) => {
    return { route, from: 2 * index, to: 2 * index + 1, endRanges: [anywhere, anywhere] as const }
  })
  const fixedLines = fixed.map(points => ({ points, ends: { from: -1, to: -1 } }))
  return spreadLines(lines, fixedLines, createSpatialBoxIndex(walls), createSpatialBoxIndex([]))
}

it.each([
  // Both lines come from above. Below the boxes, one turns left and the other turns right.
  [[100, -40, 100, 440, 60, 440], [100, -40, 100, 440, 140, 440], -1],
  [[100, -40, 100, 440, 140, 440], [100, -40, 100, 440, 60, 440], 1],
  // Both lines turn to the same side, one of them further down.
  [[100, -40, 100, 440, 60, 440], [100, -40, 100, 480, 60, 480], -1],
  // The lines run in opposite directions.
  [[60, 440, 100, 440, 100, -40], [100, -40, 100, 440, 140, 440], -1],
])('%j and %j run side by side without crossing', (first, second, order) => {
  // The x of the vertical stretch in the gap: even indexes hold x, and the next point has the same
  // x.
  const [a, b] = spread([first, second]).map(({ points }) =>
    points.find((x, at) => at % 2 === 0 && x > 80 && x < 120 && points[at + 2] === x),
  )
  expect(Math.sign(a! - b!)).toBe(order)
  expect(Math.abs(a! - b!)).toBe(8)
})

it('lines keep their distance from fixed lines, and from the boxes on both sides', () => {
  const routes = [1, 2, 3].map(at => [100, -40 * at, 100, 440])
  const xs = spread(routes, [[100, -40, 100, 440]]).map(({ points }) => points[0]!)
  const all = [...xs, 100].sort((a, b) => a - b)
  expect(Math.min(...all.slice(1).map((at, index) => at - all[index]!))).toBeGreaterThanOrEqual(5)
  // With 5 pixels kept from each box, the gap from 80 to 120 leaves 85 to 115.
  expect(all[0]).toBeGreaterThan(84)
  expect(all.at(-1)).toBeLessThan(116)
})

it('a line crosses another one if the best order leaves no room for it', () => {
  // The start range pins the second line to x 112. The first line turns right before the second
  // one ends, so it belongs on the right, but the box at 120 leaves too little room there.
  const [line] = spreadLines(
    [
      { route: [100, -40, 100, 440, 140, 440], from: 0, to: 1, endRanges: [anywhere, anywhere] },
      { route: [100, -80, 100, 480], from: 2, to: 3, endRanges: [[112, 112], anywhere] },
    ],
    [],
    createSpatialBoxIndex(walls),
    createSpatialBoxIndex([]),
  )
  expect(line!.isShared).toBe(false)
  expect(line!.points[0]).toBeLessThan(104)
  expect(line!.points[0]).toBeGreaterThan(84)
})

it('a line that touches a box moves away from it, not behind it', () => {
  // Both lines are half a pixel inside a box, which still counts as running past it. 20.5 from the
  // middle is where they start, so they can't go deeper.
  for (const x of [79.5, 120.5]) {
    const [line] = spread([[x, -40, x, 440]])
    expect(Math.abs(line!.points[0]! - 100)).toBeLessThanOrEqual(20.5)
  }
})
