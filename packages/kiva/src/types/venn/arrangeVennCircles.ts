// Arranges the circles of a venn diagram: two circles overlap if the text contains a union of their sets, and stay
// apart otherwise.

import { type CircleCenter, findKnownArrangement } from './findKnownArrangement.ts'
import { distanceToCenter } from './labelSpots.ts'
import type { Circle, VennCircle } from './layoutVennCircles.ts'

/** Limits for the distance between the centers of two circles. */
export interface CircleDistanceLimits {
  a: VennCircle
  b: VennCircle
  minDistance: number
  maxDistance: number
  /** The distance that results from the sizes in the text. */
  preferred: number
  /** If no arrangement satisfies all limits, they are extended by this distance on both sides. */
  slack: number
}

/**
 * Requires an area that all of these circles cover or, if `isShared` is false, a gap between them that none of them
 * covers.
 */
export interface OverlapConstraint {
  circles: VennCircle[]
  isShared: boolean
}

const SCATTERED_STARTS = 7
const MAX_ROUNDS = 150
/** If the movement hardly decreases within this many rounds, stop, because the circles would never come to rest. */
const STALLED_ROUNDS = 30
/**
 * Number of rounds at the start in which circles only move towards their preferred distances. Overlaps of three or more
 * circles are ignored.
 */
const PREFERRED_DISTANCE_ROUNDS = 30
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))
/**
 * Minimum depth of a common area, and minimum radius of a gap between circles. Both are shares of the largest radius.
 */
const MIN_OVERLAP_DEPTH = 0.12
const MIN_GAP_RADIUS = 0.03
const TOLERANCE = 0.03
/**
 * A wrong distance between two circles is as bad as this many wrong overlaps of several circles. For example, two
 * circles could overlap although the text contains no union.
 */
const PAIR_FAULT_COST = 10

/**
 * Moves the circles until they satisfy all constraints, or violate as few as possible. Doesn't move them if they
 * already satisfy all.
 */
export function arrangeVennCircles(
  circles: VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  overlaps: readonly OverlapConstraint[],
  radius: number,
): void {
  let fewestFaults = countFaults(pairs, overlaps, radius)
  if (fewestFaults === 0) return
  const knownArrangement = findKnownArrangement(circles, pairs, overlaps)
  const knownCenters = knownArrangement?.centers.map(({ x, y }) => ({ x: x * radius, y: y * radius }))
  const areEqual = circles.every(({ r }) => r === circles[0]!.r)
  if (knownCenters && areEqual && (!knownArrangement!.isClear || haveEqualDistances(pairs))) {
    moveCirclesTo(circles, knownCenters)
    return
  }
  const scattered = Array.from({ length: SCATTERED_STARTS }, (_, attempt) =>
    scatterCenters(circles.length, attempt + 1, radius),
  )
  // If circles of equal size can only approximate the unions, other sizes rarely do better, so one attempt is enough.
  const starts = !knownCenters
    ? scattered
    : knownArrangement!.isClear
      ? [knownCenters, ...scattered, knownCenters]
      : [knownCenters]
  let best = circles.map(circle => ({ ...circle }))
  for (const [attempt, start] of starts.entries()) {
    moveCirclesTo(circles, start)
    if (attempt > 0 && attempt === starts.length - 1) {
      if (knownCenters && areEqual) return
      // In the last attempt, allow common areas that are hard to see. They are better than wrong ones.
      pairs = pairs.map(relaxConstraint)
    }
    moveUntilSatisfied(
      circles,
      pairs,
      overlaps,
      radius,
      start === knownCenters ? 0 : PREFERRED_DISTANCE_ROUNDS,
    )
    const faults = countFaults(pairs, overlaps, radius)
    if (faults >= fewestFaults) continue
    fewestFaults = faults
    best = circles.map(circle => ({ ...circle }))
    if (fewestFaults === 0) break
  }
  moveCirclesTo(circles, best)
}

/**
 * Whether all overlapping pairs have the same preferred distance. In this case, the sizes in the text don't affect the
 * arrangement of equal circles.
 */
function haveEqualDistances(pairs: readonly CircleDistanceLimits[]): boolean {
  const overlapping = pairs.filter(({ maxDistance }) => maxDistance < Infinity)
  return overlapping.every(({ preferred }) => preferred === overlapping[0]!.preferred)
}

const scatterCenters = (count: number, attempt: number, radius: number): CircleCenter[] =>
  Array.from({ length: count }, (_, k) => {
    const angle = GOLDEN_ANGLE * attempt * (k + 1) ** 2
    const distance = radius * (1 + k / 4)
    return { x: distance * Math.cos(angle), y: distance * Math.sin(angle) }
  })

function moveCirclesTo(circles: readonly Circle[], centers: readonly CircleCenter[]): void {
  for (const [k, { x, y }] of centers.entries()) Object.assign(circles[k]!, { x, y })
}

const relaxConstraint = (pair: CircleDistanceLimits): CircleDistanceLimits => ({
  ...pair,
  minDistance: pair.minDistance - pair.slack,
  maxDistance: pair.maxDistance + pair.slack,
})

function countFaults(
  pairs: readonly CircleDistanceLimits[],
  overlaps: readonly OverlapConstraint[],
  radius: number,
): number {
  const tolerance = TOLERANCE * radius
  let faults = 0
  for (const { a, b, minDistance, maxDistance } of pairs) {
    const d = distanceToCenter(a, b.x, b.y)
    if (d < minDistance - tolerance || d > maxDistance + tolerance) faults += PAIR_FAULT_COST
  }
  for (const { circles, isShared } of overlaps) {
    const depth = isShared ? requiredDepth(circles, MIN_OVERLAP_DEPTH * radius) - tolerance : radius / 1000
    if (isShared !== haveCommonPoint(depth, circles)) faults++
  }
  return faults
}

/**
 * Whether any point is at least `depth` inside all circles. It's enough to check the centers, and the intersections of
 * the circles after reducing their radii by `depth`.
 */
function haveCommonPoint(depth: number, circles: readonly Circle[]): boolean {
  const isInsideAll = (x: number, y: number) =>
    circles.every(circle => distanceToCenter(circle, x, y) <= (circle.r - depth) * (1 + 1e-9))
  return circles.some(
    (a, at) =>
      isInsideAll(a.x, a.y) ||
      circles.slice(at + 1).some(b => {
        const [d, ra, rb] = [distanceToCenter(a, b.x, b.y), a.r - depth, b.r - depth]
        if (d === 0 || d > ra + rb || d < Math.abs(ra - rb)) return false
        const along = (d ** 2 + ra ** 2 - rb ** 2) / (2 * d)
        const aside = Math.sqrt(Math.max(0, ra ** 2 - along ** 2))
        const [ux, uy] = [(b.x - a.x) / d, (b.y - a.y) / d]
        const [x, y] = [a.x + along * ux, a.y + along * uy]
        return isInsideAll(x - aside * uy, y + aside * ux) || isInsideAll(x + aside * uy, y - aside * ux)
      }),
  )
}

function requiredDepth(circles: readonly Circle[], maxDepth: number): number {
  let depth = maxDepth
  for (const { r } of circles) if (r / 2 < depth) depth = r / 2
  return depth
}

/**
 * A circle while it is moved. `moveX` and `moveY` add up the moves that constraints have requested in this round, and
 * `moveCount` counts them.
 */
interface MovingCircle {
  x: number
  y: number
  r: number
  moveX: number
  moveY: number
  moveCount: number
}

/**
 * In each round, moves every circle by the average of the moves that its constraints request. Uses plain loops, because
 * this is the slowest part of the layout.
 */
function moveUntilSatisfied(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  overlaps: readonly OverlapConstraint[],
  radius: number,
  preferredDistanceRounds: number,
): void {
  const moving = circles.map(({ x, y, r }): MovingCircle => ({ x, y, r, moveX: 0, moveY: 0, moveCount: 0 }))
  const movingOf = (circle: VennCircle) => moving[circles.indexOf(circle)]!
  const links = pairs.map(({ a, b, minDistance, maxDistance, preferred }) => ({
    a: movingOf(a),
    b: movingOf(b),
    minDistance,
    maxDistance,
    preferredDistance: maxDistance < Infinity ? preferred : undefined,
  }))
  const points = overlaps.map(({ circles: all, isShared }) => ({
    x: all[0]!.x,
    y: all[0]!.y,
    movingCircles: all.map(movingOf),
    isShared,
    depth: isShared ? requiredDepth(all, MIN_OVERLAP_DEPTH * radius) : -MIN_GAP_RADIUS * radius,
  }))
  let previousLargestMove = Infinity
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const usesPreferredDistances = round < preferredDistanceRounds
    for (let at = 0; at < links.length; at++) {
      const { a, b, minDistance, maxDistance, preferredDistance } = links[at]!
      const dx = a.x - b.x
      const dy = a.y - b.y
      const d = Math.sqrt(dx * dx + dy * dy)
      const target =
        usesPreferredDistances && preferredDistance !== undefined
          ? preferredDistance
          : Math.max(minDistance, Math.min(d, maxDistance))
      if (target === d) continue
      const part = (target - d) / 2 / (d || 1e-9)
      a.moveX += dx * part
      a.moveY += dy * part
      a.moveCount++
      b.moveX -= dx * part
      b.moveY -= dy * part
      b.moveCount++
    }
    if (!usesPreferredDistances)
      for (let at = 0; at < points.length; at++) {
        const point = points[at]!
        const { movingCircles, isShared, depth } = point
        const margin = moveToDeepestPoint(point)
        if (isShared ? margin >= depth : margin <= depth) continue
        for (let k = 0; k < movingCircles.length; k++) {
          const circle = movingCircles[k]!
          const dx = circle.x - point.x
          const dy = circle.y - point.y
          const d = Math.sqrt(dx * dx + dy * dy)
          if (isShared && circle.r - d >= depth) continue
          const part = (margin - depth) / (d || 1e-9)
          circle.moveX += dx * part
          circle.moveY += dy * part
          circle.moveCount++
        }
      }
    let largestMove = 0
    for (let k = 0; k < moving.length; k++) {
      const circle = moving[k]!
      const { moveX, moveY, moveCount } = circle
      if (moveCount === 0) continue
      circle.x += moveX / moveCount
      circle.y += moveY / moveCount
      largestMove = Math.max(largestMove, Math.abs(moveX) + Math.abs(moveY))
      circle.moveX = 0
      circle.moveY = 0
      circle.moveCount = 0
    }
    if (!usesPreferredDistances && (round - preferredDistanceRounds + 1) % STALLED_ROUNDS === 0) {
      if (largestMove > previousLargestMove * 0.9) break
      previousLargestMove = largestMove
    }
    if (largestMove >= radius / 300) continue
    if (!usesPreferredDistances) break
    // The circles have come to rest. Skip the remaining rounds that only consider sizes.
    round = preferredDistanceRounds - 1
  }
  moveCirclesTo(circles, moving)
}

/**
 * Moves a point towards the position that is deepest inside all its circles, and returns its approximate depth. Three
 * steps are enough, because the next round continues at the same point.
 */
function moveToDeepestPoint(point: { x: number; y: number; movingCircles: readonly MovingCircle[] }): number {
  let { x, y } = point
  const { movingCircles } = point
  let margin = 0
  for (let step = 1; step <= 3; step++) {
    let limitingCircle = movingCircles[0]!
    let limitingDistance = 0
    let secondDepth = Infinity
    margin = Infinity
    for (let k = 0; k < movingCircles.length; k++) {
      const circle = movingCircles[k]!
      const dx = x - circle.x
      const dy = y - circle.y
      const d = Math.sqrt(dx * dx + dy * dy)
      const depth = circle.r - d
      if (depth < margin) {
        secondDepth = margin
        margin = depth
        limitingCircle = circle
        limitingDistance = d
      } else if (depth < secondDepth) secondDepth = depth
    }
    const share = Math.min(
      ((secondDepth - margin) / 2 + (limitingCircle.r * 0.02) / step) / (limitingDistance || 1e-9),
      1,
    )
    x += (limitingCircle.x - x) * share
    y += (limitingCircle.y - y) * share
  }
  point.x = x
  point.y = y
  return margin
}
