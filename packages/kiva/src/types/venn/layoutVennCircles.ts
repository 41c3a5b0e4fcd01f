// Computes circles whose areas match the sizes of the sets, and positions them so that their common areas match, too.
import { arrangeVennCircles, type CircleDistanceLimits } from './arrangeVennCircles.ts'
import { createDistanceConstraints, createOverlapConstraints, isOneCircleInsideOther } from './constraints.ts'
import { vennLabelSpot } from './labelSpots.ts'
import type { VennSubset } from './vennModel.ts'

export interface Circle {
  x: number
  y: number
  r: number
}

export interface VennCircle extends Circle {
  id: string
}

const DEFAULT_SIZE = 10
/** As a share of the largest radius. */
const MIN_RADIUS = 0.3
/** Distance between circles without a common area, as a share of the largest radius. */
const GAP = 0.15
/**
 * Minimum free space around the center of a label in the common area of three sets, as a share of the largest radius.
 */
const TRIPLE_MARGIN = 0.12
/** Three or more separate circles inside another one cover at most this share of its area. */
const MAX_FILLED_SHARE = 0.6
/** An inner circle may stick out of the outer one by this share of the outer radius. */
const MAX_PROTRUSION = 0.03
const MAX_PLACEMENTS = 40
const SHRINK_FACTOR = 0.94
const MAX_ROUNDS = 300
/** Reduces the number of rounds if there are many circles. */
const MAX_PAIR_STEPS = 3_000_000
const MAX_CIRCLES_IN_RING = 64
/**
 * Maximum number of circles for `arrangeVennCircles`. With more circles, only the preferred distances between pairs
 * determine the positions.
 */
const MAX_ARRANGED_CIRCLES = 8

/**
 * `unsized` contains the subsets for which the text specifies no size. `enlargedRadii` replaces the radii that match the
 * sizes.
 */
export function layoutVennCircles(
  subsets: readonly VennSubset[],
  unsized: ReadonlySet<VennSubset> = new Set(),
  enlargedRadii?: ReadonlyMap<string, number>,
): VennCircle[] {
  const sizes = new Map<string, number>()
  for (const { sets } of subsets) for (const id of sets) sizes.set(id, DEFAULT_SIZE)
  for (const { sets, size } of subsets) if (sets.length === 1) sizes.set(sets[0]!, size)
  const isSize = (size: number) => Number.isFinite(size) && size > 0
  let largest = 0
  for (const size of sizes.values()) if (isSize(size)) largest = Math.max(largest, size)
  const radius = Math.sqrt((largest || DEFAULT_SIZE) / Math.PI)
  const circles = [...sizes].map(([id, size]): VennCircle => {
    const exactRadius = isSize(size) ? Math.sqrt(size / Math.PI) : 0
    return { id, x: 0, y: 0, r: enlargedRadii?.get(id) ?? Math.max(exactRadius, MIN_RADIUS * radius) }
  })
  const gap = GAP * radius
  const rounds = Math.min(MAX_ROUNDS, Math.floor(MAX_PAIR_STEPS / circles.length ** 2))
  if (circles.length < 2) return circles
  // With very many circles, `rounds` is 0 and no circle is moved. The distances aren't needed then.
  const preferredDistances =
    rounds > 0
      ? computePreferredDistances(subsets, circles, [...sizes.values()], unsized)
      : new Float64Array()
  const preferredDistanceOf = (i: number, j: number) => {
    const preferred = preferredDistances[pairIndex(circles.length, i, j)]!
    return preferred === UNSPECIFIED ? undefined : preferred
  }
  const distance = (i: number, j: number) => preferredDistanceOf(i, j) ?? circles[i]!.r + circles[j]!.r + gap
  if (circles.length > 3) {
    placeInRingOrGrid(orderForRing(circles, subsets), radius, gap)
    moveToPreferredDistances(circles, preferredDistances, gap, rounds)
  } else if (circles.length === 2) circles[1]!.x = distance(0, 1)
  else {
    const hasUnionOfAll = subsets.some(({ sets }) => new Set(sets).size === 3)
    const margin = hasUnionOfAll ? TRIPLE_MARGIN * radius : -1
    placeThreeCircles(circles, [distance(0, 1), distance(0, 2), distance(1, 2)], margin)
  }
  if (circles.length <= MAX_ARRANGED_CIRCLES) {
    const pairs = createDistanceConstraints(circles, preferredDistanceOf, gap)
    // Two circles already have the distance that matches their sizes.
    if (circles.length > 2)
      arrangeVennCircles(circles, pairs, createOverlapConstraints(circles, pairs, subsets, unsized), radius)
    const nestedPairs = pairs.filter(isOneCircleInsideOther)
    if (!enlargedRadii && nestedPairs.length > 0 && pairs.some(isMisplaced))
      return layoutVennCircles(subsets, unsized, radiiWithRoomForInnerCircles(circles, pairs, sizes, gap))
    rotateInnerCirclesDown(circles, nestedPairs)
  }
  return circles
}

/** Whether separate circles overlap, or an inner circle sticks out of the outer one. */
function isMisplaced(pair: CircleDistanceLimits): boolean {
  const { a, b, maxDistance } = pair
  const distance = Math.hypot(a.x - b.x, a.y - b.y)
  if (maxDistance === Infinity) return distance < a.r + b.r
  return isOneCircleInsideOther(pair) && distance > maxDistance + MAX_PROTRUSION * Math.max(a.r, b.r)
}

/**
 * Enlarges circles until separate circles inside them fit side by side. Even if the sizes of the inner sets only add up
 * to that of the outer one, their circles need more room, because there is free space between them.
 */
function radiiWithRoomForInnerCircles(
  circles: readonly VennCircle[],
  pairs: readonly CircleDistanceLimits[],
  sizes: ReadonlyMap<string, number>,
  gap: number,
): Map<string, number> {
  const radii = new Map(circles.map(({ id, r }) => [id, r]))
  const radiusOf = ({ id }: VennCircle) => radii.get(id)!
  // Compare sizes instead of radii, because all very small sets have the same radius.
  const bySize = (a: VennCircle, b: VennCircle) => sizes.get(a.id)! - sizes.get(b.id)!
  const nestedPairs = pairs.filter(isOneCircleInsideOther).map(({ a, b }) => [a, b].sort(bySize))
  const separatePairs = pairs
    .filter(({ maxDistance }) => maxDistance === Infinity)
    .map(({ a, b }) => [a, b] as const)
  // Smaller circles first, because an enlarged circle can be inside another one.
  for (const outer of circles.toSorted(bySize)) {
    const inner = circles.filter(circle => nestedPairs.some(([a, b]) => a === circle && b === outer))
    const separate = separatePairs.filter(pair => pair.every(circle => inner.includes(circle)))
    const sideBySide: VennCircle[] = []
    for (const circle of inner.toSorted((a, b) => radiusOf(b) - radiusOf(a)))
      if (sideBySide.every(other => separate.some(pair => pair.includes(circle) && pair.includes(other))))
        sideBySide.push(circle)
    const area = sideBySide.reduce((sum, circle) => sum + (radiusOf(circle) + gap / 2) ** 2, 0)
    const radius = Math.max(
      // Grow by the same factor as the inner circles. Otherwise, these could fill the outer one completely.
      ...[outer, ...inner].map(circle => (outer.r * radiusOf(circle)) / circle.r),
      ...separate.map(([a, b]) => radiusOf(a) + radiusOf(b) + gap),
      sideBySide.length > 2 ? Math.sqrt(area / MAX_FILLED_SHARE) : 0,
    )
    radii.set(outer.id, radius)
  }
  return radii
}

/**
 * Rotates the complete diagram so that inner circles are at the bottom of the outer ones. This leaves space for the
 * names of the outer circles above them.
 */
function rotateInnerCirclesDown(
  circles: readonly VennCircle[],
  nestedPairs: readonly CircleDistanceLimits[],
): void {
  let [x, y] = [0, 0]
  for (const { a, b } of nestedPairs) {
    const [small, large] = a.r < b.r ? [a, b] : [b, a]
    x += small.x - large.x
    y += small.y - large.y
  }
  const length = Math.hypot(x, y)
  if (length === 0) return
  const [sin, cos] = [x / length, y / length]
  for (const circle of circles)
    Object.assign(circle, { x: circle.x * cos - circle.y * sin, y: circle.x * sin + circle.y * cos })
}

/** Distance of pairs that aren't part of any union in the text. */
const UNSPECIFIED = -1

/** Returns the index of a pair in a list of all pairs: (0, 1), (0, 2), …, (1, 2), … */
function pairIndex(count: number, i: number, j: number): number {
  const low = Math.min(i, j)
  return (low * (2 * count - low - 1)) / 2 + (i + j - low) - low - 1
}

/**
 * Computes the distance between every two sets that are in the same union. For all other pairs, it is `UNSPECIFIED`.
 */
function computePreferredDistances(
  subsets: readonly VennSubset[],
  circles: readonly VennCircle[],
  sizes: readonly number[],
  unsized: ReadonlySet<VennSubset>,
): Float64Array {
  const count = circles.length
  const distances = new Float64Array((count * (count - 1)) / 2).fill(UNSPECIFIED)
  const indexById = new Map(circles.map(({ id }, index) => [id, index]))
  /**
   * Very small sets are drawn as larger circles than their sizes require. Their common areas are enlarged accordingly.
   */
  const distanceFor = (i: number, j: number, size: number) => {
    // An enlarged circle can be larger than that of a larger set. All very small sets have the same radius.
    const isFirstSmaller = (circles[i]!.r - circles[j]!.r || sizes[i]! - sizes[j]!) < 0
    const [small, smallSize] = isFirstSmaller ? [circles[i]!, sizes[i]!] : [circles[j]!, sizes[j]!]
    const smallArea = Math.PI * small.r ** 2
    // If one set contains the other, use the exact area of the smaller circle. Because of rounding errors, it would
    // stick out of the larger one otherwise.
    const area = size >= smallSize && smallSize > 0 ? smallArea : size * (smallArea / smallSize)
    return circleDistanceForOverlap(circles[i]!.r, circles[j]!.r, smallSize > 0 ? area : size)
  }
  for (const subset of subsets) {
    const [i, j] = subset.sets.map(id => indexById.get(id)!) as [number, number]
    if (subset.sets.length !== 2 || i === j) continue
    const size = unsized.has(subset) ? Math.min(sizes[i]!, sizes[j]!) / 4 : subset.size
    distances[pairIndex(count, i, j)] = distanceFor(i, j, size)
  }
  // Most diagrams have only a few different sizes. Distances are therefore cached for each pair of sizes.
  const indexBySize = new Map<number, number>()
  for (const size of sizes) if (!indexBySize.has(size)) indexBySize.set(size, indexBySize.size)
  const sizeIndexes = sizes.map(size => indexBySize.get(size)!)
  const cache = new Map<number, number>()
  const impliedDistance = (i: number, j: number) => {
    const key = sizeIndexes[i]! * indexBySize.size + sizeIndexes[j]!
    let distance = cache.get(key)
    if (distance === undefined) {
      distance = distanceFor(i, j, Math.min(sizes[i]!, sizes[j]!) / 4)
      cache.set(key, distance)
    }
    return distance
  }
  for (const { sets } of subsets) {
    if (sets.length < 3) continue
    const indexes = Array.from(new Set(sets), id => indexById.get(id)!)
    for (let first = 0; first < indexes.length; first++) {
      const i = indexes[first]!
      for (let second = first + 1; second < indexes.length; second++) {
        const j = indexes[second]!
        const pair = pairIndex(count, i, j)
        if (distances[pair] === UNSPECIFIED) distances[pair] = impliedDistance(i, j)
      }
    }
  }
  return distances
}

/** Returns the distance between the centers of two circles whose common area has the given size. */
export function circleDistanceForOverlap(r1: number, r2: number, area: number): number {
  let low = Math.abs(r1 - r2)
  let high = r1 + r2
  if (!(area > 0)) return high
  if (area >= Math.PI * Math.min(r1, r2) ** 2) return low
  for (let step = 0; step < 48; step++) {
    const middle = (low + high) / 2
    if (overlapArea(r1, r2, middle) > area) low = middle
    else high = middle
  }
  return (low + high) / 2
}

function overlapArea(r1: number, r2: number, d: number): number {
  if (d >= r1 + r2) return 0
  if (d <= Math.abs(r1 - r2)) return Math.PI * Math.min(r1, r2) ** 2
  const heron = (-d + r1 + r2) * (d + r1 - r2) * (d - r1 + r2) * (d + r1 + r2)
  return (
    r1 ** 2 * Math.acos((d ** 2 + r1 ** 2 - r2 ** 2) / (2 * d * r1)) +
    r2 ** 2 * Math.acos((d ** 2 + r2 ** 2 - r1 ** 2) / (2 * d * r2)) -
    0.5 * Math.sqrt(Math.max(heron, 0))
  )
}

/**
 * Places three circles at the given distances from each other. If their common area has too little space for a label,
 * all distances are reduced. A negative `margin` disables this.
 */
function placeThreeCircles(circles: VennCircle[], distances: [number, number, number], margin: number): void {
  let [d01, d02, d12] = distances
  const [, second, third] = circles as [VennCircle, VennCircle, VennCircle]
  for (let placement = 1; ; placement++) {
    const x = d01 > 0 ? (d01 ** 2 + d02 ** 2 - d12 ** 2) / (2 * d01) : 0
    second.x = d01
    third.x = Math.max(-d02, Math.min(x, d02))
    third.y = Math.sqrt(Math.max(d02 ** 2 - third.x ** 2, 0))
    if (margin < 0 || placement === MAX_PLACEMENTS || vennLabelSpot(circles, []).margin > margin) return
    d01 *= SHRINK_FACTOR
    d02 *= SHRINK_FACTOR
    d12 *= SHRINK_FACTOR
  }
}

/**
 * Orders four circles so that those with a union are next to each other in the ring. Opposite circles have no area that
 * only these two share.
 */
function orderForRing(circles: VennCircle[], subsets: readonly VennSubset[]): VennCircle[] {
  if (circles.length !== 4) return circles
  const [a, b, c, d] = circles as [VennCircle, VennCircle, VennCircle, VennCircle]
  const pairs = subsets.filter(({ sets }) => sets.length === 2)
  // Counts the unions of opposite circles: the first and the third, or the other two.
  const countHiddenUnions = ([first, , third]: VennCircle[]) =>
    pairs.filter(({ sets }) => sets.includes(first!.id) === sets.includes(third!.id)).length
  const rings = [circles, [a, b, d, c], [a, c, b, d]]
  return rings.reduce((best, ring) => (countHiddenUnions(ring) < countHiddenUnions(best) ? ring : best))
}

function placeInRingOrGrid(circles: VennCircle[], radius: number, gap: number): void {
  const count = circles.length
  if (count > MAX_CIRCLES_IN_RING) {
    const columns = Math.ceil(Math.sqrt(count))
    const cell = 2 * radius + gap
    for (const [k, circle] of circles.entries()) {
      circle.x = (k % columns) * cell
      circle.y = Math.floor(k / columns) * cell
    }
    return
  }
  const ring = circles.reduce((sum, { r }) => sum + 2 * r + gap, 0) / (2 * Math.PI)
  for (const [k, circle] of circles.entries()) {
    const angle = (k * 2 * Math.PI) / count - Math.PI / 2
    circle.x = ring * Math.cos(angle)
    circle.y = ring * Math.sin(angle)
  }
}

/**
 * In each round, moves every circle by the average of the moves that its pairs require. Pairs without a specified
 * distance only push each other apart. There can be many thousands of pairs, so coordinates are in typed arrays.
 */
function moveToPreferredDistances(
  circles: VennCircle[],
  preferredDistances: Float64Array,
  gap: number,
  rounds: number,
): void {
  const count = circles.length
  const X = Float64Array.from(circles, circle => circle.x)
  const Y = Float64Array.from(circles, circle => circle.y)
  const R = Float64Array.from(circles, circle => circle.r)
  const moveX = new Float64Array(count)
  const moveY = new Float64Array(count)
  const moves = new Float64Array(count)
  for (let round = 0; round < rounds; round++) {
    let pair = 0
    for (let i = 0; i < count; i++)
      for (let j = i + 1; j < count; j++) {
        const preferred = preferredDistances[pair++]!
        let dx = X[j]! - X[i]!
        let dy = Y[j]! - Y[i]!
        let d = Math.sqrt(dx * dx + dy * dy)
        const distanceWithGap = R[i]! + R[j]! + gap
        if (preferred === UNSPECIFIED && d >= distanceWithGap) continue
        if (d < 1e-9) {
          dx = Math.cos(i + j)
          dy = Math.sin(i + j)
          d = 1
        }
        const part = (d - (preferred === UNSPECIFIED ? distanceWithGap : preferred)) / 2 / d
        moveX[i]! += dx * part
        moveY[i]! += dy * part
        moveX[j]! -= dx * part
        moveY[j]! -= dy * part
        moves[i]!++
        moves[j]!++
      }
    let largestMove = 0
    for (let i = 0; i < count; i++) {
      if (moves[i] === 0) continue
      X[i]! += moveX[i]! / moves[i]!
      Y[i]! += moveY[i]! / moves[i]!
      largestMove = Math.max(largestMove, Math.abs(moveX[i]!) + Math.abs(moveY[i]!))
      moveX[i] = 0
      moveY[i] = 0
      moves[i] = 0
    }
    if (largestMove < gap / 1000) break
  }
  for (const [i, circle] of circles.entries()) Object.assign(circle, { x: X[i], y: Y[i] })
}
