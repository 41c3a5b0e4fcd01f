// Finds sets places at which exactly those overlap that the text joins.
import type { Circle, VennCircle } from './circles.ts'
import { type Centre, knownPlaces } from './knownPlaces.ts'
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

const TRIES = 7
const MOST_ROUNDS = 150
/** Circles that don't come to rest within so many rounds, but go on as before, never do. */
const STALLED_ROUNDS = 30
/** In these, circles only heed the sizes of their common parts. */
const SIZED_ROUNDS = 30
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
/** Of the largest radius: how deep a common place is, at least so that it is seen, and how wide one that is in no circle. */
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
  if (least === 0) return
  const known = knownPlaces(circles, pairs, meetings)
  const places = known?.centres.map(({ x, y }) => ({ x: x * radius, y: y * radius }))
  const areEqual = circles.every(({ r }) => r === circles[0]!.r)
  if (places && areEqual && (!known!.isClear || areJoinedAlike(pairs))) {
    place(circles, places)
    return
  }
  const scattered = Array.from({ length: TRIES }, (_, turn) => scatter(circles.length, turn + 1, radius))
  // Where circles of one size don't help, others seldom do: one try is enough.
  const starts = !places ? scattered : known!.isClear ? [places, ...scattered, places] : [places]
  let best = circles.map(circle => ({ ...circle }))
  for (const [turn, start] of starts.entries()) {
    place(circles, start)
    if (turn > 0 && turn === starts.length - 1) {
      if (places && areEqual) return
      // At last, what is hard to see is better than what is wrong.
      pairs = pairs.map(loosened)
    }
    settle(circles, pairs, meetings, radius, start === places ? 0 : SIZED_ROUNDS)
    const faults = faultsOf(pairs, meetings, radius)
    if (faults >= least) continue
    least = faults
    best = circles.map(circle => ({ ...circle }))
    if (least === 0) break
  }
  place(circles, best)
}

/** Whether the sizes of common parts have no say in how far circles of one size are apart. */
function areJoinedAlike(pairs: readonly Pair[]): boolean {
  const joined = pairs.filter(({ most }) => most < Infinity)
  return joined.every(({ wanted }) => wanted === joined[0]!.wanted)
}

const scatter = (count: number, turn: number, radius: number): Centre[] =>
  Array.from({ length: count }, (_, k) => {
    const angle = GOLDEN_ANGLE * turn * (k + 1) ** 2
    const far = radius * (1 + k / 4)
    return { x: far * Math.cos(angle), y: far * Math.sin(angle) }
  })

function place(circles: readonly Circle[], centres: readonly Centre[]): void {
  for (const [k, { x, y }] of centres.entries()) Object.assign(circles[k]!, { x, y })
}

const loosened = (pair: Pair): Pair => ({
  ...pair,
  least: pair.least - pair.slack,
  most: pair.most + pair.slack,
})

function faultsOf(pairs: readonly Pair[], meetings: readonly Meeting[], radius: number): number {
  const tolerance = TOLERANCE * radius
  let faults = 0
  for (const { a, b, least, most } of pairs) {
    const d = distanceTo(a, b.x, b.y)
    if (d < least - tolerance || d > most + tolerance) faults += PAIR_COSTS
  }
  for (const { circles, isShared } of meetings) {
    const depth = isShared ? depthOf(circles, DEPTH * radius) - tolerance : radius / 1000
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

/** A circle on its way, and what was asked of it in this round. */
interface Moving {
  x: number
  y: number
  r: number
  byX: number
  byY: number
  count: number
}

/**
 * In each round every circle moves by the mean of what its pairs and meetings want. Nothing else takes as long, so
 * distances are worked out in place, and loops count.
 */
function settle(
  circles: readonly VennCircle[],
  pairs: readonly Pair[],
  meetings: readonly Meeting[],
  radius: number,
  sizedRounds: number,
): void {
  const moving = circles.map(({ x, y, r }): Moving => ({ x, y, r, byX: 0, byY: 0, count: 0 }))
  const movingOf = (circle: VennCircle) => moving[circles.indexOf(circle)]!
  const links = pairs.map(({ a, b, least, most, wanted }) => ({
    a: movingOf(a),
    b: movingOf(b),
    least,
    most,
    wanted: most < Infinity ? wanted : undefined,
  }))
  const places = meetings.map(({ circles: all, isShared }) => ({
    x: all[0]!.x,
    y: all[0]!.y,
    own: all.map(movingOf),
    isShared,
    depth: isShared ? depthOf(all, DEPTH * radius) : -HOLE * radius,
  }))
  let farthestBefore = Infinity
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const isSized = round < sizedRounds
    for (let at = 0; at < links.length; at++) {
      const { a, b, least, most, wanted } = links[at]!
      const dx = a.x - b.x
      const dy = a.y - b.y
      const d = Math.sqrt(dx * dx + dy * dy)
      const target = isSized && wanted !== undefined ? wanted : Math.max(least, Math.min(d, most))
      if (target === d) continue
      const part = (target - d) / 2 / (d || 1e-9)
      a.byX += dx * part
      a.byY += dy * part
      a.count++
      b.byX -= dx * part
      b.byY -= dy * part
      b.count++
    }
    if (!isSized)
      for (let at = 0; at < places.length; at++) {
        const place = places[at]!
        const { own, isShared, depth } = place
        const margin = deepen(place)
        if (isShared ? margin >= depth : margin <= depth) continue
        for (let k = 0; k < own.length; k++) {
          const circle = own[k]!
          const dx = circle.x - place.x
          const dy = circle.y - place.y
          const d = Math.sqrt(dx * dx + dy * dy)
          if (isShared && circle.r - d >= depth) continue
          const part = (margin - depth) / (d || 1e-9)
          circle.byX += dx * part
          circle.byY += dy * part
          circle.count++
        }
      }
    let farthest = 0
    for (let k = 0; k < moving.length; k++) {
      const circle = moving[k]!
      const { byX, byY, count } = circle
      if (count === 0) continue
      circle.x += byX / count
      circle.y += byY / count
      farthest = Math.max(farthest, Math.abs(byX) + Math.abs(byY))
      circle.byX = 0
      circle.byY = 0
      circle.count = 0
    }
    if (!isSized && (round - sizedRounds + 1) % STALLED_ROUNDS === 0) {
      if (farthest > farthestBefore * 0.9) break
      farthestBefore = farthest
    }
    if (farthest >= radius / 300) continue
    if (!isSized) break
    // Sizes have their way already.
    round = sizedRounds - 1
  }
  place(circles, moving)
}

/** Moves a place to where it is as deep in all its circles as it can be, and says how deep. */
function deepen(place: { x: number; y: number; own: readonly Moving[] }): number {
  let { x, y } = place
  const { own } = place
  let margin = 0
  for (let step = 1; step <= 3; step++) {
    let worst = own[0]!
    let far = 0
    let next = Infinity
    margin = Infinity
    for (let k = 0; k < own.length; k++) {
      const circle = own[k]!
      const dx = x - circle.x
      const dy = y - circle.y
      const d = Math.sqrt(dx * dx + dy * dy)
      const depth = circle.r - d
      if (depth < margin) {
        next = margin
        margin = depth
        worst = circle
        far = d
      } else if (depth < next) next = depth
    }
    const by = Math.min(((next - margin) / 2 + (worst.r * 0.02) / step) / (far || 1e-9), 1)
    x += (worst.x - x) * by
    y += (worst.y - y) * by
  }
  place.x = x
  place.y = y
  return margin
}
