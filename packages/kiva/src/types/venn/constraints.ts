// Derives constraints from the text of a venn diagram: which sets overlap, and which are inside others.
import type { CircleDistanceLimits, OverlapConstraint } from './arrangeVennCircles.ts'
import type { VennCircle } from './layoutVennCircles.ts'
import { setKey, type VennSubset } from './vennModel.ts'

/**
 * If two circles overlap, at least this share of the smaller radius is inside the other circle, and as much is outside.
 * Sizes in the text can require less.
 */
const MIN_VISIBLE_PART = 0.2

/**
 * `preferredDistanceOf` returns the distance that matches the sizes in the text, or undefined if no union contains both
 * sets.
 */
export function createDistanceConstraints(
  circles: readonly VennCircle[],
  preferredDistanceOf: (i: number, j: number) => number | undefined,
  gap: number,
): CircleDistanceLimits[] {
  const pairs = allPairs(circles.map((circle, at) => ({ circle, at }))).map(
    ([first, second]): CircleDistanceLimits => {
      const [a, b] = [first.circle, second.circle]
      const [inner, outer] = [Math.abs(a.r - b.r), a.r + b.r]
      const preferred = preferredDistanceOf(first.at, second.at)
      const minVisible = MIN_VISIBLE_PART * Math.min(a.r, b.r)
      if (preferred === undefined)
        return {
          a,
          b,
          minDistance: outer + gap,
          maxDistance: Infinity,
          preferred: outer + gap,
          slack: gap / 2,
        }
      if (preferred <= inner) return { a, b, minDistance: 0, maxDistance: inner, preferred, slack: 0 }
      return {
        a,
        b,
        minDistance: Math.min(preferred, inner + minVisible),
        maxDistance: Math.max(preferred, outer - minVisible),
        preferred,
        slack: minVisible / 2,
      }
    },
  )
  overlapEnclosingCircles(circles, pairs)
  return pairs
}

export const isOneCircleInsideOther = ({ a, b, maxDistance }: CircleDistanceLimits) =>
  maxDistance <= Math.abs(a.r - b.r)

/**
 * If circle A is inside circle B, every circle that overlaps A also has to overlap B. The text doesn't have to contain
 * a union for that.
 */
function overlapEnclosingCircles(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
): void {
  const pairOf = (a: VennCircle, b: VennCircle) =>
    pairs.find(pair => (pair.a === a && pair.b === b) || (pair.a === b && pair.b === a))!
  const fromSmallest = pairs
    .filter(isOneCircleInsideOther)
    .sort((one, other) => one.a.r + one.b.r - other.a.r - other.b.r)
  for (const { a, b } of fromSmallest) {
    const [small, large] = a.r < b.r ? [a, b] : [b, a]
    for (const other of circles) {
      if (other === small || other === large) continue
      const [pairWithSmall, pairWithLarge] = [pairOf(small, other), pairOf(large, other)]
      if (pairWithSmall.maxDistance === Infinity || pairWithLarge.maxDistance < Infinity) continue
      const isInsideSmall = isOneCircleInsideOther(pairWithSmall) && other.r < small.r
      const maxDistance = isInsideSmall ? large.r - other.r : large.r - small.r + pairWithSmall.maxDistance
      Object.assign(pairWithLarge, { minDistance: 0, maxDistance, preferred: maxDistance, slack: 0 })
    }
  }
}

/**
 * Three sets only have a common area if the text contains their union. There is no constraint if the text specifies the
 * sizes of all their pairs, because these determine the common area.
 */
export function createOverlapConstraints(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  subsets: readonly VennSubset[],
  unsized: ReadonlySet<VennSubset>,
): OverlapConstraint[] {
  const byId = new Map(circles.map(circle => [circle.id, circle]))
  const overlaps: OverlapConstraint[] = []
  const sizedUnions = new Set<string>()
  for (const subset of subsets) {
    const subsetCircles = Array.from(new Set(subset.sets), id => byId.get(id)!)
    if (subsetCircles.length > 2) overlaps.push({ circles: subsetCircles, isShared: true })
    else if (!unsized.has(subset)) sizedUnions.add(setKey(subset.sets))
  }
  const shared = overlaps.map(overlap => new Set(overlap.circles))
  const crossingCircles = new Map(circles.map(circle => [circle, new Set<VennCircle>()]))
  for (const pair of pairs)
    if (pair.maxDistance < Infinity && !isOneCircleInsideOther(pair)) {
      crossingCircles.get(pair.a)!.add(pair.b)
      crossingCircles.get(pair.b)!.add(pair.a)
    }
  const circlesCrossingAll = (crossedCircles: readonly VennCircle[]) =>
    circles.filter(circle => crossedCircles.every(other => crossingCircles.get(other)!.has(circle)))
  for (const { a, b } of pairs)
    for (const c of crossingCircles.get(a)!.has(b) ? circlesCrossingAll([a, b]) : []) {
      const three = [a, b, c]
      if (circles.indexOf(c) < circles.indexOf(b)) continue
      const isSized = allPairs(three).every(two => sizedUnions.has(setKey(two.map(({ id }) => id).sort())))
      const isInText = (all: readonly VennCircle[]) =>
        shared.some(unionCircles => all.filter(circle => unionCircles.has(circle)).length > 2)
      // If four circles all cross each other, at least three of them always have a common area. Don't forbid all of
      // these areas.
      const isDrawable = circlesCrossingAll(three).every(fourth => isInText([...three, fourth]))
      if (!isSized && isDrawable && !isInText(three)) overlaps.push({ circles: three, isShared: false })
    }
  return overlaps
}

const allPairs = <T>(all: readonly T[]) => all.flatMap((a, i) => all.slice(i + 1).map(b => [a, b] as const))
