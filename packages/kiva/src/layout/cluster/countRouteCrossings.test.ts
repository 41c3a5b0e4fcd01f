/*
 * Checks the number that `countRouteCrossings` returns, for routes made by hand and for random
 * ones. The fixed cases go through `crossings`, where the box numbers alone decide whether two
 * links share a box. They cover lines that touch or overlap, crossings near a shared box, and the
 * three styles of drawing. The seeded test calls the function directly and compares the result
 * with a plain check of every pair.
 */
import { expect, it } from 'vitest'
import { randomFrom, seeds } from '../../testing/random.ts'
import type { EdgeRouteStyle } from '../layered/layeredLayoutTypes.ts'
import { newLayoutLink, newLayoutNode } from './clusterLayoutTypes.ts'
import { countRouteCrossings } from './countRouteCrossings.ts'

type Route = number[]

/**
 * Counts the crossings of links between five boxes. Boxes 0 to 3 are far away. Box 4 is 20 wide and high, and centered
 * on the origin.
 */
function crossings(
  routes: readonly (readonly [src: number, dst: number, route: Route])[],
  style: EdgeRouteStyle = 2,
) {
  const nodes = [1, 2, 3, 4].map(at => ({ ...newLayoutNode(10, 10), x: at * 1e6 }))
  return countRouteCrossings(
    [...nodes, newLayoutNode(20, 20)],
    routes.map(([src, dst, route]) => ({ ...newLayoutLink(src, dst), route })),
    style,
  )
}

const down: Route = [0, 0, 0, 100, 100, 0]

// Touching is no crossing. A line that goes on beyond the touched point counts once, although two
// of its pieces meet there.
it.each<[name: string, count: number, a: Route, b: Route]>([
  ['two lines that form an X', 1, down, [0, 100, 0, 100, 0, 0]],
  ['two lines whose ends touch', 0, down, [100, 100, 0, 200, 300, 0]],
  ['a line that ends in the middle of another', 0, down, [0, 100, 0, 50, 50, 0]],
  ['a bent line that passes through another', 1, down, [0, 100, 0, 50, 50, 0, 100, 20, 0]],
  ['two vertical lines on top of each other', 0, [0, 0, 0, 0, 100, 0], [0, 50, 0, 0, 150, 0]],
  ['a line and a single point', 0, down, [50, 50, 0]],
  ['a line and an empty route', 0, down, []],
])('counts the crossings of %s', (_name, count, a, b) => {
  expect(
    crossings([
      [0, 1, a],
      [2, 3, b],
    ]),
  ).toBe(count)
  // The result must not depend on the order of the links.
  expect(
    crossings([
      [2, 3, b],
      [0, 1, a],
    ]),
  ).toBe(count)
})

// The box ends at y = 10. The first two pairs cross about 15 and 25 pixels below that, and only
// the farther crossing counts. The last two cross even farther down, at y ≈ 46 and y = 80, but
// don't count because of how the lines leave the box.
it.each<[name: string, count: number, a: Route, b: Route]>([
  [
    'next to the box',
    0,
    [0, 10, 0, 0, 20, 0, 30, 30, 0, 30, 90, 0],
    [0, 10, 0, 20, 20, 0, 5, 40, 0, 5, 90, 0],
  ],
  [
    '30 pixels away from the box',
    1,
    [0, 10, 0, 0, 20, 0, 30, 50, 0, 30, 90, 0],
    [0, 10, 0, 20, 20, 0, 5, 60, 0, 5, 90, 0],
  ],
  ['where both leave the box', 0, [0, 10, 0, 50, 90, 0], [40, 10, 0, 0, 90, 0]],
  [
    'on the straight line on which both leave the box',
    0,
    [0, 10, 0, 0, 50, 0, 0, 90, 0, 50, 95, 0],
    [0.3, 10, 0, 0.3, 50, 0, -0.1, 90, 0, -50, 95, 0],
  ],
])('decides whether a crossing of links at the same box counts: they cross %s', (_name, count, a, b) => {
  expect(
    crossings([
      [4, 1, a],
      [4, 2, b],
    ]),
  ).toBe(count)
  // Now the first link ends at box 4 instead of starting there, which must make no difference.
  expect(
    crossings([
      [1, 4, reversed(a)],
      [4, 2, b],
    ]),
  ).toBe(count)
  // Without a common box, the same crossing counts wherever it is.
  expect(
    crossings([
      [0, 1, a],
      [3, 2, b],
    ]),
  ).toBe(1)
})

it('judges lines as they will be drawn: curved, in steps or straight', () => {
  const slanted: Route = [0, 0, 0, 100, 100, 0]
  const crossed = (x: number) =>
    ([0, 1, 2] as const).filter(style =>
      crossings(
        [
          [0, 1, slanted],
          [2, 3, [x - 4, 30, 0, x + 4, 30, 0]],
        ],
        style,
      ),
    )
  // At y = 30, the line in steps is still at x = 0, the curve is near 21, and the straight line is
  // at 30. Each short line reaches only 4 pixels to both sides, so it meets just one of them.
  expect([0, 21, 30].map(crossed)).toEqual([[1], [0], [2]])
  const bent: Route = [0, 0, 0, 0, 100, 0, 100, 100, 1]
  // Crosses the bent line only at its corner, which a curve cuts off.
  const intoCorner: Route = [-50, 130, 0, 12, 88, 0]
  expect(
    [0, 1, 2].map(style =>
      crossings(
        [
          [0, 1, bent],
          [2, 3, intoCorner],
        ],
        style as EdgeRouteStyle,
      ),
    ),
  ).toEqual([0, 1, 1])
})

it.each(seeds(20))('finds the same crossings as comparing every pair, seed %i', seed => {
  const random = randomFrom(seed)
  // The added fraction makes it practically impossible that an end lies exactly on another line,
  // where the two methods could disagree.
  const randomCoordinate = () => Math.floor(random() * 400) + random()
  const routes = Array.from(
    { length: 60 },
    (): Route => [randomCoordinate(), randomCoordinate(), 0, randomCoordinate(), randomCoordinate(), 0],
  )
  const side = (a: Route, x: number, y: number) =>
    (a[3]! - a[0]!) * (y - a[1]!) - (a[4]! - a[1]!) * (x - a[0]!) > 0
  // Two straight lines cross if each has its ends on different sides of the other.
  const cross = (a: Route, b: Route) =>
    side(a, b[0]!, b[1]!) !== side(a, b[3]!, b[4]!) && side(b, a[0]!, a[1]!) !== side(b, a[3]!, a[4]!)
  const pairs = routes.flatMap((a, at) => routes.slice(at + 1).filter(b => cross(a, b)))
  // Each link has its own boxes, because links with a common box may cross near it.
  const nodes = routes.flatMap(() => [newLayoutNode(0, 0), newLayoutNode(0, 0)])
  const links = routes.map((route, at) => ({ ...newLayoutLink(2 * at, 2 * at + 1), route }))
  expect(countRouteCrossings(nodes, links, 2)).toBe(pairs.length)
})

function reversed(route: Route): Route {
  // Reverses whole points, not single numbers: `[0, 10, 0, 50, 90, 0]` becomes `[50, 90, 0, 0, 10,
  // 0]`.
  return Array.from({ length: route.length / 3 }, (_, at) => route.slice(3 * at, 3 * at + 3))
    .toReversed()
    .flat()
}
