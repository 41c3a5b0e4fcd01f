// Finds sets places at which exactly those overlap that the text joins.
import type { Circle, VennCircle } from './circles.ts'
import { knownPlaces } from './knownPlaces.ts'
import { distanceTo } from './spots.ts'

/** How far the centres of two circles may be from each other. */
export interface Pair {
  a: VennCircle
  b: VennCircle
  least: number
  most: number
  /** As the sizes have it. */
  wanted: number
  /** Where nothing else helps, they may be so much nearer to each other, or further apart. */
  slack: number
}

/** Circles that have a place in common, or that surround one that is in none of them. */
export interface Meeting {
  circles: VennCircle[]
  isShared: boolean
}

const MOST_TRIES = 12
/** After these, what is hard to see is better than what is wrong. */
const CLEAR_TRIES = 6
const MOST_ROUNDS = 150
/** In these, circles only heed the sizes of their common parts. */
const SIZED_ROUNDS = 30
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
/** Of the largest radius: how deep a common place is, at least so that it is seen, and how wide one that is in no circle. */
const DEPTH = 0.12
const LEAST_DEPTH = 0.08
const HOLE = 0.03
const TOLERANCE = 0.03
/** What lies inside another circle may not stand out of it, nor may circles be joined that aren't in the text. */
const PAIR_COSTS = 10

/** Leaves circles alone that stand right already. */
export function arrange(
  circles: VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
  radius: number,
): void {
  let least = faultsOf(pairs, meetings, radius)
  const shared = meetings.filter(({ isShared }) => isShared)
  let best = circles.map(circle => ({ ...circle }))
  let turn = 1
  for (; least > 0 && turn <= MOST_TRIES; turn++) {
    for (const [k, circle] of circles.entries()) {
      const angle = GOLDEN_ANGLE * turn * (k + 1) ** 2
      circle.x = radius * Math.cos(angle) * (1 + k / 4)
      circle.y = radius * Math.sin(angle) * (1 + k / 4)
    }
    if (turn === CLEAR_TRIES + 1) pairs = pairs.map(loosened)
    // What keeps three apart may keep two of them from others.
    settle(circles, pairs, turn % 3 === 0 ? shared : meetings, radius)
    const faults = faultsOf(pairs, meetings, radius)
    if (faults >= least) continue
    least = faults
    best = circles.map(circle => ({ ...circle }))
  }
  place(circles, best)
  if (turn <= CLEAR_TRIES + 1) return
  const known = knownPlaces(circles, pairs, meetings)
  if (!known) return
  // Only what can be seen stays as it was found.
  const seen = pairs.map(pair => ({ ...pair, most: pair.most - TOLERANCE * radius }))
  const unseen = () => faultsOf(seen, meetings, radius, LEAST_DEPTH)
  const before = unseen()
  place(
    circles,
    known.map(({ x, y }) => ({ x: x * radius, y: y * radius })),
  )
  if (unseen() >= before) place(circles, best)
}

function place(circles: readonly Circle[], centres: readonly Pick<Circle, 'x' | 'y'>[]): void {
  for (const [k, { x, y }] of centres.entries()) Object.assign(circles[k]!, { x, y })
}

const loosened = (pair: Pair): Pair => ({
  ...pair,
  least: pair.least - pair.slack,
  most: pair.most + pair.slack,
})

function faultsOf(
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
  radius: number,
  deepest = DEPTH,
): number {
  const tolerance = TOLERANCE * radius
  let faults = 0
  for (const { a, b, least, most } of pairs) {
    const d = distanceTo(a, b.x, b.y)
    if (d < least - tolerance || d > most + tolerance) faults += PAIR_COSTS
  }
  for (const { circles, isShared } of meetings) {
    const depth = isShared ? depthOf(circles, deepest * radius) - tolerance : radius / 1000
    if (isShared !== hasPlaceAt(depth, circles)) faults++
  }
  return faults
}

/** Whether there is a place so deep in all circles: where two smaller ones cross, or the middle of one that others hold. */
function hasPlaceAt(depth: number, circles: readonly Circle[]): boolean {
  const isIn = (x: number, y: number) =>
    circles.every(circle => distanceTo(circle, x, y) <= (circle.r - depth) * (1 + 1e-9))
  return circles.some(
    (a, at) =>
      isIn(a.x, a.y) ||
      circles.slice(at + 1).some(b => {
        const [d, ra, rb] = [distanceTo(a, b.x, b.y), a.r - depth, b.r - depth]
        if (d === 0 || d > ra + rb || d < Math.abs(ra - rb)) return false
        const along = (d ** 2 + ra ** 2 - rb ** 2) / (2 * d)
        const aside = Math.sqrt(Math.max(0, ra ** 2 - along ** 2))
        const [ux, uy] = [(b.x - a.x) / d, (b.y - a.y) / d]
        const [x, y] = [a.x + along * ux, a.y + along * uy]
        return isIn(x - aside * uy, y + aside * ux) || isIn(x + aside * uy, y - aside * ux)
      }),
  )
}

function depthOf(circles: readonly Circle[], deepest: number): number {
  let depth = deepest
  for (const { r } of circles) if (r / 2 < depth) depth = r / 2
  return depth
}

/** In each round every circle moves by the mean of what its pairs and meetings want. */
function settle(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
  radius: number,
): void {
  const indexes = new Map(circles.map((circle, at) => [circle, at]))
  const ends = pairs.flatMap(({ a, b }) => [indexes.get(a)!, indexes.get(b)!])
  const moveX = new Float64Array(circles.length)
  const moveY = new Float64Array(circles.length)
  const counts = new Int32Array(circles.length)
  /** Away from a place, or towards it where `by` is negative. */
  const push = (at: number, x: number, y: number, by: number) => {
    const circle = circles[at]!
    const d = distanceTo(circle, x, y) || 1e-9
    moveX[at]! += ((circle.x - x) / d) * by
    moveY[at]! += ((circle.y - y) / d) * by
    counts[at]!++
  }
  const spots = meetings.map(({ circles: all }) => ({ x: all[0]!.x, y: all[0]!.y }))
  const depths = meetings.map(({ circles: all, isShared }) =>
    isShared ? depthOf(all, DEPTH * radius) : -HOLE * radius,
  )
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const isSized = round < SIZED_ROUNDS
    for (let at = 0; at < pairs.length; at++) {
      const { a, b, least, most, wanted } = pairs[at]!
      const d = distanceTo(a, b.x, b.y)
      const target = isSized && most < Infinity ? wanted : Math.max(least, Math.min(d, most))
      if (target === d) continue
      push(ends[2 * at]!, b.x, b.y, (target - d) / 2)
      push(ends[2 * at + 1]!, a.x, a.y, (target - d) / 2)
    }
    for (let at = isSized ? meetings.length : 0; at < meetings.length; at++) {
      const { circles: all, isShared } = meetings[at]!
      const spot = spots[at]!
      const margin = deepen(spot, all)
      const depth = depths[at]!
      if (isShared ? margin >= depth : margin <= depth) continue
      for (const circle of all)
        if (!isShared || circle.r - distanceTo(circle, spot.x, spot.y) < depth)
          push(indexes.get(circle)!, spot.x, spot.y, margin - depth)
    }
    let farthest = 0
    for (let at = 0; at < circles.length; at++) {
      if (counts[at] === 0) continue
      const circle = circles[at]!
      circle.x += moveX[at]! / counts[at]!
      circle.y += moveY[at]! / counts[at]!
      farthest = Math.max(farthest, Math.abs(moveX[at]!) + Math.abs(moveY[at]!))
    }
    moveX.fill(0)
    moveY.fill(0)
    counts.fill(0)
    if (farthest >= radius / 1000) continue
    if (!isSized) return
    // Sizes have their way already.
    round = SIZED_ROUNDS - 1
  }
}

/** Moves a place to where it is as deep in all circles as it can be, and says how deep. */
function deepen(spot: { x: number; y: number }, circles: readonly Circle[]): number {
  let margin = 0
  for (let step = 1; step <= 4; step++) {
    let worst = circles[0]!
    let depth = Infinity
    let next = Infinity
    for (const circle of circles) {
      const own = circle.r - distanceTo(circle, spot.x, spot.y)
      if (own < depth) {
        next = depth
        depth = own
        worst = circle
      } else if (own < next) next = own
    }
    margin = depth
    const d = distanceTo(worst, spot.x, spot.y) || 1e-9
    const by = Math.min((next - depth) / 2 + (worst.r * 0.02) / step, d)
    spot.x += ((worst.x - spot.x) / d) * by
    spot.y += ((worst.y - spot.y) / d) * by
  }
  return margin
}
