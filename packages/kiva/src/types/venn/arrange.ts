// Finds sets places at which exactly those overlap that the text joins.
import type { Circle, VennCircle } from './circles.ts'
import { distanceTo, vennLabelSpot } from './spots.ts'

/** How far the centres of two circles may be from each other. */
export interface Pair {
  a: VennCircle
  b: VennCircle
  least: number
  most: number
  /** As the sizes have it. */
  wanted: number
}

/** Circles that have a place in common, or that surround one that is in none of them. */
export interface Meeting {
  circles: VennCircle[]
  isShared: boolean
}

const MOST_TRIES = 12
const MOST_ROUNDS = 200
/** In these, circles only heed the sizes of their common parts. */
const SIZED_ROUNDS = 60
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
/** Of the largest radius: how deep a common place is, and how wide one that is in no circle. */
const DEPTH = 0.12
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
  for (let turn = 1; least > 0 && turn <= MOST_TRIES; turn++) {
    for (const [k, circle] of circles.entries()) {
      const angle = GOLDEN_ANGLE * turn * (k + 1) ** 2
      circle.x = radius * Math.cos(angle) * (1 + k / 4)
      circle.y = radius * Math.sin(angle) * (1 + k / 4)
    }
    // What keeps three apart may keep two of them from others.
    settle(circles, pairs, turn % 3 === 0 ? shared : meetings, radius)
    const faults = faultsOf(pairs, meetings, radius)
    if (faults >= least) continue
    least = faults
    best = circles.map(circle => ({ ...circle }))
  }
  for (const [k, { x, y }] of best.entries()) Object.assign(circles[k]!, { x, y })
}

function faultsOf(pairs: readonly Pair[], meetings: readonly Meeting[], radius: number): number {
  const tolerance = TOLERANCE * radius
  let faults = 0
  for (const { a, b, least, most } of pairs) {
    const d = distanceTo(a, b.x, b.y)
    if (d < least - tolerance || d > most + tolerance) faults += PAIR_COSTS
  }
  for (const { circles, isShared } of meetings) {
    const { margin } = vennLabelSpot(circles, [])
    if (isShared ? margin < depthOf(circles, radius) - tolerance : margin > 0) faults++
  }
  return faults
}

const depthOf = (circles: readonly Circle[], radius: number) =>
  Math.min(DEPTH * radius, ...circles.map(({ r }) => r / 2))

/** In each round every circle moves by the mean of what its pairs and meetings want. */
function settle(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
  radius: number,
): void {
  const moves = new Map(circles.map(circle => [circle, { x: 0, y: 0, count: 0 }]))
  /** Away from a place, or towards it where `by` is negative. */
  const push = (circle: VennCircle, x: number, y: number, by: number) => {
    const d = distanceTo(circle, x, y) || 1e-9
    const move = moves.get(circle)!
    move.x += ((circle.x - x) / d) * by
    move.y += ((circle.y - y) / d) * by
    move.count++
  }
  const spots = meetings.map(({ circles: all }) => ({ x: all[0]!.x, y: all[0]!.y }))
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const isSized = round < SIZED_ROUNDS
    for (const { a, b, least, most, wanted } of pairs) {
      const d = distanceTo(a, b.x, b.y)
      const target = isSized && most < Infinity ? wanted : Math.max(least, Math.min(d, most))
      if (target === d) continue
      push(a, b.x, b.y, (target - d) / 2)
      push(b, a.x, a.y, (target - d) / 2)
    }
    for (const [at, { circles: all, isShared }] of meetings.entries()) {
      const spot = spots[at]!
      const margin = deepen(spot, all)
      const missing = isShared ? margin - depthOf(all, radius) : margin + HOLE * radius
      if (isSized || (isShared ? missing >= 0 : missing <= 0)) continue
      for (const circle of all)
        if (!isShared || circle.r - distanceTo(circle, spot.x, spot.y) < depthOf(all, radius))
          push(circle, spot.x, spot.y, missing)
    }
    let farthest = 0
    for (const [circle, move] of moves) {
      if (move.count === 0) continue
      circle.x += move.x / move.count
      circle.y += move.y / move.count
      farthest = Math.max(farthest, Math.abs(move.x) + Math.abs(move.y))
      Object.assign(move, { x: 0, y: 0, count: 0 })
    }
    if (!isSized && farthest < radius / 1000) return
  }
}

/** Moves a place to where it is as deep in all circles as it can be, and says how deep. */
function deepen(spot: { x: number; y: number }, circles: readonly Circle[]): number {
  let margin = 0
  for (let step = 1; step <= 4; step++) {
    let [worst, depth] = [circles[0]!, Infinity]
    let next = Infinity
    for (const circle of circles) {
      const own = circle.r - distanceTo(circle, spot.x, spot.y)
      if (own < depth) [worst, depth, next] = [circle, own, depth]
      else next = Math.min(next, own)
    }
    margin = depth
    const d = distanceTo(worst, spot.x, spot.y) || 1e-9
    const by = Math.min((next - depth) / 2 + (worst.r * 0.02) / step, d)
    spot.x += ((worst.x - spot.x) / d) * by
    spot.y += ((worst.y - spot.y) / d) * by
  }
  return margin
}
