// Places the names of points near their points, where they don't overlap other names, other points or the texts of the
// quadrants.
import { type BoundingBox, boxAroundCenter, totalOverlapArea } from '../../layout/boxes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { BoxOverlapIndex } from './boxOverlapIndex.ts'

/** The area of the points: four quadrants with a gap between them. */
export interface QuadrantPlotArea {
  left: number
  top: number
  width: number
  height: number
  quadrantWidth: number
  quadrantHeight: number
}

export interface PlacedQuadrantPoint {
  cx: number
  cy: number
  /** Half the size of the point, including its stroke. */
  outerRadius: number
  label: LabelBlock
  /** Returns the same name broken into shorter lines. */
  layoutWrapped: () => LabelBlock
}

export interface PlacedPointLabel extends BoundingBox {
  label: LabelBlock
  /** Center of the label. */
  x: number
  y: number
}

/**
 * A possible position for a name. It caches the results of its checks, because all names may be placed a second time.
 */
interface Candidate extends PlacedPointLabel {
  /** Whether the name is completely inside the quadrant of its point. */
  isInside: boolean
  /**
   * Score that tells how clearly the name belongs to its own point. Higher is better. Undefined until the score is
   * calculated.
   */
  clarity: number | undefined
}

interface Choice {
  position: PlacedPointLabel
  clarity: number
}

/**
 * With more points than this, there isn't enough free space anyway. Each name then gets the first position inside the
 * chart.
 */
const MAX_POINTS_FOR_SEARCH = 300
/**
 * The highest clarity, before anything is subtracted. A name gets it if it is at least this many pixels nearer to its
 * own point than to any other.
 */
const MAX_CLARITY = 4
/**
 * The clarity is reduced by 1 if a name is this many pixels away from its point, by 2 at twice the distance, and so on.
 */
const DISTANCE_PER_CLARITY = 5
/** How much the clarity is reduced if the name extends beyond the quadrant of its point. */
const OTHER_QUADRANT_PENALTY = 2.2
const NO_FREE_POSITION = -1000
/** Clarity of a name that would overlap a point or the text of a quadrant. */
const OVERLAPPING = Number.NEGATIVE_INFINITY
/**
 * Possible positions are in several lists, and this many of them are for positions directly next to the point.
 * Positions in later lists have to be inside the point's quadrant.
 */
const NEAR_LIST_COUNT = 2

/** `texts` contains the areas of the quadrants' texts, in the order of the quadrants. */
export function placePointLabels(
  points: readonly PlacedQuadrantPoint[],
  plotArea: QuadrantPlotArea,
  texts: readonly BoundingBox[],
  padding: number,
): PlacedPointLabel[] {
  const plotBox = {
    ...plotArea,
    right: plotArea.left + plotArea.width,
    bottom: plotArea.top + plotArea.height,
  }
  const nearCandidate = (point: PlacedQuadrantPoint, label: LabelBlock, positionIndex: number) =>
    createNearCandidate(point, label, plotArea, texts, padding, positionIndex)
  const firstPosition = (point: PlacedQuadrantPoint) => {
    for (let positionIndex = 0; positionIndex < NEAR_POSITION_COUNT; positionIndex++) {
      const candidate = nearCandidate(point, point.label, positionIndex)
      if (isInsideBox(candidate, plotBox)) return candidate
    }
    return createCandidate(
      point.label,
      point.cx,
      point.cy + point.outerRadius + padding + halfTextHeight(point.label),
    )
  }
  if (points.length > MAX_POINTS_FOR_SEARCH) return points.map(firstPosition)

  const circles = points.map(point => ({
    point,
    ...boxAroundCenter(point.cx, point.cy, point.outerRadius, point.outerRadius),
  }))
  const circleIndex = new BoxOverlapIndex(circles)
  // Make the areas of the texts smaller, because a line of text is higher than its letters.
  const textBoxes = texts.map(text => ({ ...text, top: text.top + 3, bottom: text.bottom - 3 }))
  const obstacles = new BoxOverlapIndex<BoundingBox>([...textBoxes, ...circles])
  /** Minimum clarity of a good position: directly next to the point, and nearer to it than to any other. */
  const goodClarity = MAX_CLARITY - padding / DISTANCE_PER_CLARITY - 2
  const clarityOf = (point: PlacedQuadrantPoint, candidate: Candidate, min = OVERLAPPING) => {
    if (candidate.clarity !== undefined) return candidate.clarity
    const ownDistance = distanceTo(point, candidate)
    // Stop here if the clarity would be too low even without other points nearby.
    if (MAX_CLARITY - ownDistance / DISTANCE_PER_CLARITY < min) return OVERLAPPING
    candidate.clarity = OVERLAPPING
    if (obstacles.hasOverlappingBox(candidate)) return OVERLAPPING
    const { left, top, right, bottom } = candidate
    const searchDistance = ownDistance + MAX_CLARITY
    const searchBox = {
      left: left - searchDistance,
      top: top - searchDistance,
      right: right + searchDistance,
      bottom: bottom + searchDistance,
    }
    let nearest = searchDistance
    // The condition is never true, so that the search visits all points nearby.
    circleIndex.hasOverlappingBox(searchBox, other => {
      if (other.point !== point) nearest = Math.min(nearest, distanceTo(other.point, candidate))
      return false
    })
    candidate.clarity =
      nearest -
      ownDistance -
      ownDistance / DISTANCE_PER_CLARITY -
      (candidate.isInside ? 0 : OTHER_QUADRANT_PENALTY)
    return candidate.clarity
  }

  const allQuadrants = quadrantBoxes(plotArea)
  // Distances from the middle of a quadrant to the middle of the gap between the quadrants.
  const [reachX, reachY] = [
    (plotArea.width - plotArea.quadrantWidth + 1) / 2,
    (plotArea.height - plotArea.quadrantHeight + 1) / 2,
  ]
  const candidatesOf = (point: PlacedQuadrantPoint) => {
    // A point in the gap between quadrants belongs to those on both sides, or to all four.
    const quadrants = allQuadrants.filter(
      ({ left, top, right, bottom }) =>
        Math.abs(point.cx - (left + right) / 2) < reachX && Math.abs(point.cy - (top + bottom) / 2) < reachY,
    )
    /**
     * At least half of the name has to be inside the quadrant of the point. Otherwise, the point would seem to be in
     * another quadrant.
     */
    const isUsable = (candidate: Candidate) => {
      if (!isInsideBox(candidate, plotBox)) return false
      candidate.isInside = quadrants.some(each => isInsideBox(candidate, each))
      const area = (candidate.right - candidate.left) * (candidate.bottom - candidate.top)
      return candidate.isInside || 2 * totalOverlapArea(candidate, quadrants) >= area
    }
    const nearCandidates: Candidate[] = []
    /** The first good position. Most names are placed there. */
    let first: Candidate | undefined
    let positionIndex = 0
    while (!first && positionIndex < NEAR_POSITION_COUNT) {
      const candidate = nearCandidate(point, point.label, positionIndex++)
      if (!isUsable(candidate)) continue
      nearCandidates.push(candidate)
      if (candidate.isInside && clarityOf(point, candidate) > goodClarity) first = candidate
    }
    const addNearCandidates = (candidates: Candidate[], label: LabelBlock, from: number) => {
      for (let positionIndex = from; positionIndex < NEAR_POSITION_COUNT; positionIndex++) {
        const candidate = nearCandidate(point, label, positionIndex)
        if (isUsable(candidate)) candidates.push(candidate)
      }
      return candidates
    }
    const getWrappedLabel = once(point.layoutWrapped)
    const all = [
      once(() => addNearCandidates(nearCandidates, point.label, positionIndex)),
      once(() => addNearCandidates([], getWrappedLabel(), 0)),
      once(() => createFartherCandidates(point, point.label, padding).filter(isUsable)),
      once(() => createFartherCandidates(point, getWrappedLabel(), padding).filter(isUsable)),
    ]
    return { first, all }
  }
  const candidatesByPoint = new Map(points.map(point => [point, candidatesOf(point)]))

  const findPosition = (point: PlacedQuadrantPoint, placedNames: BoxOverlapIndex<BoundingBox>): Choice => {
    const { first, all } = candidatesByPoint.get(point)!
    if (first && !placedNames.hasOverlappingBox(first)) return { position: first, clarity: MAX_CLARITY }
    let best: Choice | undefined
    const tried: Candidate[] = []
    for (const [index, getCandidates] of all.entries()) {
      const candidates = getCandidates()
      const min = best ? best.clarity + 0.01 : OVERLAPPING
      let bestCandidate: Candidate | undefined
      for (const candidate of candidates) {
        if (index >= NEAR_LIST_COUNT && !candidate.isInside) continue
        const clarity = clarityOf(point, candidate, bestCandidate?.clarity ?? min)
        if (clarity < min || clarity === OVERLAPPING) continue
        if ((!bestCandidate || clarity > bestCandidate.clarity!) && !placedNames.hasOverlappingBox(candidate))
          bestCandidate = candidate
      }
      if (bestCandidate) best = { position: bestCandidate, clarity: bestCandidate.clarity! }
      if (best && best.clarity > goodClarity) return best
      tried.push(...candidates)
    }
    if (best) return best
    const isReadable = (candidate: Candidate) =>
      clarityOf(point, candidate) > OVERLAPPING && !placedNames.hasOverlappingBox(candidate)
    const fallback =
      tried.find(isReadable) ?? leastOverlapping(tried, [obstacles, placedNames]) ?? firstPosition(point)
    return { position: fallback, clarity: NO_FREE_POSITION }
  }

  /** Places all names in this order. Stops as soon as their total clarity can no longer reach `min`. */
  const placeAll = (order: readonly PlacedQuadrantPoint[], min = Number.NEGATIVE_INFINITY) => {
    const placedNames = new BoxOverlapIndex<BoundingBox>()
    const places = new Map<PlacedQuadrantPoint, PlacedPointLabel>()
    const doubtful: PlacedQuadrantPoint[] = []
    let total = 0
    for (const [index, point] of order.entries()) {
      if (total + MAX_CLARITY * (order.length - index) < min) break
      const { position, clarity } = findPosition(point, placedNames)
      if (clarity < goodClarity) doubtful.push(point)
      total += clarity
      placedNames.add(position)
      places.set(point, position)
    }
    return { places, doubtful, total }
  }
  const firstResult = placeAll(points)
  const placedFirst = new Set(firstResult.doubtful)
  let { places } = firstResult
  // If only a few names have no good position, try again and place these names first.
  if (placedFirst.size > 0 && placedFirst.size <= points.length / 4 + 2) {
    const secondResult = placeAll(
      [...placedFirst, ...points.filter(point => !placedFirst.has(point))],
      firstResult.total,
    )
    if (secondResult.total > firstResult.total) places = secondResult.places
  }
  return points.map(point => places.get(point)!)
}

function once<Result>(make: () => Result): () => Result {
  let result: Result | undefined
  return () => {
    result ??= make()
    return result
  }
}

/** Returns the distance from the edge of the point to the edge of the name. */
function distanceTo(
  { cx, cy, outerRadius }: PlacedQuadrantPoint,
  { left, top, right, bottom }: BoundingBox,
): number {
  const x = cx < left ? left - cx : cx > right ? cx - right : 0
  const y = cy < top ? top - cy : cy > bottom ? cy - bottom : 0
  return Math.sqrt(x * x + y * y) - outerRadius
}

function leastOverlapping(
  candidates: readonly PlacedPointLabel[],
  obstacles: readonly BoxOverlapIndex<BoundingBox>[],
): PlacedPointLabel | undefined {
  let [best, min] = [candidates[0], Infinity]
  for (const candidate of candidates) {
    let covered = 0
    for (const boxes of obstacles) covered += boxes.overlapAreaWith(candidate)
    if (covered < min) [best, min] = [candidate, covered]
  }
  return best
}

/** Half the height of the letters, without the additional height of the line. */
const halfTextHeight = ({ height, size, lineHeight }: LabelBlock) => 0.6 * size + (height - lineHeight) / 2

function createCandidate(label: LabelBlock, x: number, y: number): Candidate {
  const w = label.width / 2
  const h = halfTextHeight(label)
  return {
    label,
    x,
    y,
    left: x - w,
    top: y - h,
    right: x + w,
    bottom: y + h,
    isInside: false,
    clarity: undefined,
  }
}

const NEAR_POSITION_COUNT = 11

/**
 * Returns a position next to the point. `positionIndex` selects one of these:
 * 0, 1: below, above
 * 2, 3: on the right, on the left
 * 4: below the text of the quadrant
 * 5, 6: on the right or left, but moved up or down to stay inside the chart
 * 7 to 10: below or above, with one end of the name at the point
 */
function createNearCandidate(
  { cx, cy, outerRadius }: PlacedQuadrantPoint,
  label: LabelBlock,
  { left, top, width, height, quadrantWidth }: QuadrantPlotArea,
  texts: readonly BoundingBox[],
  padding: number,
  positionIndex: number,
): Candidate {
  const halfWidth = label.width / 2
  const halfHeight = halfTextHeight(label)
  const gap = outerRadius + padding
  const clampX = (margin: number) =>
    label.width < width ? clampToRange(cx, left + halfWidth + margin, left + width - halfWidth - margin) : cx
  const clampedY = () => clampToRange(cy, top + halfHeight, top + height - halfHeight)
  const belowQuadrantText = () => {
    const inset = Math.min(gap, Math.max(0, (quadrantWidth - label.width) / 2))
    const isUpper = cy < top + height / 2
    const quadrantIndex = cx >= left + width / 2 ? (isUpper ? 0 : 3) : isUpper ? 1 : 2
    return createCandidate(
      label,
      clampX(inset),
      Math.max(cy + gap, texts[quadrantIndex]!.bottom + padding) + halfHeight,
    )
  }
  const endOffset = halfWidth - outerRadius
  if (positionIndex === 0) return createCandidate(label, clampX(0), cy + gap + halfHeight)
  if (positionIndex === 1) return createCandidate(label, clampX(0), cy - gap - halfHeight)
  if (positionIndex === 2) return createCandidate(label, cx + gap + halfWidth, cy)
  if (positionIndex === 3) return createCandidate(label, cx - gap - halfWidth, cy)
  if (positionIndex === 4) return belowQuadrantText()
  if (positionIndex === 5) return createCandidate(label, cx + gap + halfWidth, clampedY())
  if (positionIndex === 6) return createCandidate(label, cx - gap - halfWidth, clampedY())
  const isBelow = positionIndex % 2 === 1
  return createCandidate(
    label,
    cx + (positionIndex < 9 ? endOffset : -endOffset),
    isBelow ? cy + gap + halfHeight : cy - gap - halfHeight,
  )
}

const MAX_ROWS = 8

/** Returns positions to the left and right of the point, in the rows above and below it. */
function createFartherCandidates(
  { cx, cy, outerRadius }: PlacedQuadrantPoint,
  label: LabelBlock,
  padding: number,
): Candidate[] {
  const distance = outerRadius + padding + label.width / 2
  const candidates: Candidate[] = []
  for (let row = 1; row <= MAX_ROWS; row++) {
    const down = 1.2 * label.size * row
    candidates.push(
      createCandidate(label, cx + distance, cy + down),
      createCandidate(label, cx - distance, cy + down),
      createCandidate(label, cx + distance, cy - down),
      createCandidate(label, cx - distance, cy - down),
    )
  }
  return candidates
}

function quadrantBoxes({
  left,
  top,
  width,
  height,
  quadrantWidth,
  quadrantHeight,
}: QuadrantPlotArea): BoundingBox[] {
  return [left, left + width - quadrantWidth].flatMap(x =>
    [top, top + height - quadrantHeight].map(y => ({
      left: x,
      top: y,
      right: x + quadrantWidth,
      bottom: y + quadrantHeight,
    })),
  )
}

function isInsideBox(box: BoundingBox, outer: BoundingBox): boolean {
  return (
    box.left >= outer.left && box.top >= outer.top && box.right <= outer.right && box.bottom <= outer.bottom
  )
}
