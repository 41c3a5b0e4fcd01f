// Finds places for the names of points, away from each other, from the quadrants' texts and from the lines between.
import { type Box, boxAround, coveredArea } from '../../layout/boxes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/label.ts'
import { NearBoxes } from './nearBoxes.ts'

/** Where points stand: four quadrants with a gap between them. */
export interface Matrix {
  left: number
  top: number
  width: number
  height: number
  quadrantWidth: number
  quadrantHeight: number
}

export interface PlacedPoint {
  cx: number
  cy: number
  /** Half its size, with its stroke. */
  reach: number
  label: LabelBlock
  /** The same name in more, shorter lines. */
  wrapped: () => LabelBlock
}

export interface PlacedLabel extends Box {
  label: LabelBlock
  /** Its middle. */
  x: number
  y: number
}

/** A place that is looked at again and again, once for each order in which names choose. */
interface Candidate extends PlacedLabel {
  /** Whether all of it lies in the quadrant of its point. */
  isInside: boolean
  /** How clearly the name belongs to its point there, and to no other. Known once somebody asks. */
  clearness: number | undefined
}

interface Choice {
  place: PlacedLabel
  clearness: number
}

/** With more of them, each label takes its first place: there would be no free one anyway. */
const MOST_APART = 300
/** A name that is so much nearer to its own point than to all others can't be taken for theirs. */
const PLAINLY = 4
/** So many pixels away from its point, a name is as unclear as one pixel nearer to another. */
const FAR = 5
/** A name that reaches into the next quadrant is as unclear as one that is so many pixels nearer to another point. */
const ABROAD = 2.2
const NO_PLACE = -1000
/** Of a place on a point, or on the text of a quadrant. */
const COVERED = Number.NEGATIVE_INFINITY
/** The first choices are right beside a point. Farther ones have to lie in its quadrant. */
const NEAR_CHOICES = 2

/** `texts` are the boxes of the quadrants' texts, in their order. */
export function placeLabels(
  points: readonly PlacedPoint[],
  matrix: Matrix,
  texts: readonly Box[],
  padding: number,
): PlacedLabel[] {
  const whole = { ...matrix, right: matrix.left + matrix.width, bottom: matrix.top + matrix.height }
  const nearPlace = (point: PlacedPoint, label: LabelBlock, way: number) =>
    placeBeside(point, label, matrix, texts, padding, way)
  const firstPlace = (point: PlacedPoint) => {
    for (let way = 0; way < WAYS; way++) {
      const place = nearPlace(point, point.label, way)
      if (isWithin(place, whole)) return place
    }
    return placed(point.label, point.cx, point.cy + point.reach + padding + halfHeightOf(point.label))
  }
  if (points.length > MOST_APART) return points.map(firstPlace)

  const circles = points.map(point => ({ point, ...boxAround(point.cx, point.cy, point.reach, point.reach) }))
  const nearCircles = new NearBoxes(circles)
  // Lines are higher than their letters.
  const letters = texts.map(text => ({ ...text, top: text.top + 3, bottom: text.bottom - 3 }))
  const drawn = new NearBoxes<Box>([...letters, ...circles])
  /** Of a name right beside its point, and nearer to it than to any other. */
  const clear = PLAINLY - padding / FAR - 2
  const clearnessOf = (point: PlacedPoint, place: Candidate, least = COVERED) => {
    if (place.clearness !== undefined) return place.clearness
    const own = distanceTo(point, place)
    // Whatever stands around it.
    if (PLAINLY - own / FAR < least) return COVERED
    place.clearness = COVERED
    if (drawn.some(place)) return COVERED
    const { left, top, right, bottom } = place
    const reach = own + PLAINLY
    const around = { left: left - reach, top: top - reach, right: right + reach, bottom: bottom + reach }
    let nearest = reach
    nearCircles.some(around, other => {
      if (other.point !== point) nearest = Math.min(nearest, distanceTo(other.point, place))
      return false
    })
    place.clearness = nearest - own - own / FAR - (place.isInside ? 0 : ABROAD)
    return place.clearness
  }

  const everyQuadrant = quadrantsOf(matrix)
  // From its middle to that of the gap beside it.
  const [reachX, reachY] = [
    (matrix.width - matrix.quadrantWidth + 1) / 2,
    (matrix.height - matrix.quadrantHeight + 1) / 2,
  ]
  const choicesOf = (point: PlacedPoint) => {
    // Both, or all four, for a point between them.
    const quadrants = everyQuadrant.filter(
      ({ left, top, right, bottom }) =>
        Math.abs(point.cx - (left + right) / 2) < reachX && Math.abs(point.cy - (top + bottom) / 2) < reachY,
    )
    /** A name that is mostly in another quadrant says that its point is, too. */
    const isUsable = (place: Candidate) => {
      if (!isWithin(place, whole)) return false
      place.isInside = quadrants.some(each => isWithin(place, each))
      const area = (place.right - place.left) * (place.bottom - place.top)
      return place.isInside || 2 * coveredArea(place, quadrants) >= area
    }
    const near: Candidate[] = []
    /** Most names stand there. */
    let first: Candidate | undefined
    let way = 0
    while (!first && way < WAYS) {
      const place = nearPlace(point, point.label, way++)
      if (!isUsable(place)) continue
      near.push(place)
      if (place.isInside && clearnessOf(point, place) > clear) first = place
    }
    const addNear = (places: Candidate[], label: LabelBlock, from: number) => {
      for (let way = from; way < WAYS; way++) {
        const place = nearPlace(point, label, way)
        if (isUsable(place)) places.push(place)
      }
      return places
    }
    const wrapped = once(point.wrapped)
    const all = [
      once(() => addNear(near, point.label, way)),
      once(() => addNear([], wrapped(), 0)),
      once(() => fartherPlaces(point, point.label, padding).filter(isUsable)),
      once(() => fartherPlaces(point, wrapped(), padding).filter(isUsable)),
    ]
    return { first, all }
  }
  const choices = new Map(points.map(point => [point, choicesOf(point)]))

  const findApart = (point: PlacedPoint, names: NearBoxes<Box>): Choice => {
    const { first, all } = choices.get(point)!
    if (first && !names.some(first)) return { place: first, clearness: PLAINLY }
    let best: Choice | undefined
    const tried: Candidate[] = []
    for (const [index, choose] of all.entries()) {
      const places = choose()
      const least = best ? best.clearness + 0.01 : COVERED
      let found: Candidate | undefined
      for (const place of places) {
        if (index >= NEAR_CHOICES && !place.isInside) continue
        const clearness = clearnessOf(point, place, found?.clearness ?? least)
        if (clearness < least || clearness === COVERED) continue
        if ((!found || clearness > found.clearness!) && !names.some(place)) found = place
      }
      if (found) best = { place: found, clearness: found.clearness! }
      if (best && best.clearness > clear) return best
      tried.push(...places)
    }
    if (best) return best
    const isReadable = (place: Candidate) => clearnessOf(point, place) > COVERED && !names.some(place)
    const place = tried.find(isReadable) ?? leastCovering(tried, [drawn, names]) ?? firstPlace(point)
    return { place, clearness: NO_PLACE }
  }

  /** Gives up as soon as the names can't get clearer than `least` any more, all together. */
  const placeAll = (order: readonly PlacedPoint[], least = Number.NEGATIVE_INFINITY) => {
    const names = new NearBoxes<Box>()
    const places = new Map<PlacedPoint, PlacedLabel>()
    const doubtful: PlacedPoint[] = []
    let total = 0
    for (const [index, point] of order.entries()) {
      if (total + PLAINLY * (order.length - index) < least) break
      const { place, clearness } = findApart(point, names)
      if (clearness < clear) doubtful.push(point)
      total += clearness
      names.add(place)
      places.set(point, place)
    }
    return { places, doubtful, total }
  }
  const inOrder = placeAll(points)
  const early = new Set(inOrder.doubtful)
  let { places } = inOrder
  // Where only some names found no clear place, these may choose first.
  if (early.size > 0 && early.size <= points.length / 4 + 2) {
    const again = placeAll([...early, ...points.filter(point => !early.has(point))], inOrder.total)
    if (again.total > inOrder.total) places = again.places
  }
  return points.map(point => places.get(point)!)
}

function once<Result>(make: () => Result): () => Result {
  let made: Result | undefined
  return () => {
    made ??= make()
    return made
  }
}

/** From its edge to that of the name. */
function distanceTo({ cx, cy, reach }: PlacedPoint, { left, top, right, bottom }: Box): number {
  const x = cx < left ? left - cx : cx > right ? cx - right : 0
  const y = cy < top ? top - cy : cy > bottom ? cy - bottom : 0
  return Math.sqrt(x * x + y * y) - reach
}

function leastCovering(
  places: readonly PlacedLabel[],
  taken: readonly NearBoxes<Box>[],
): PlacedLabel | undefined {
  let [best, least] = [places[0], Infinity]
  for (const place of places) {
    let covered = 0
    for (const boxes of taken) covered += boxes.coverOf(place)
    if (covered < least) [best, least] = [place, covered]
  }
  return best
}

/** Of its letters, not of its lines. */
const halfHeightOf = ({ height, size, lineHeight }: LabelBlock) => 0.6 * size + (height - lineHeight) / 2

function placed(label: LabelBlock, x: number, y: number): Candidate {
  const w = label.width / 2
  const h = halfHeightOf(label)
  return {
    label,
    x,
    y,
    left: x - w,
    top: y - h,
    right: x + w,
    bottom: y + h,
    isInside: false,
    clearness: undefined,
  }
}

const WAYS = 11

/**
 * Below, above, right, left, under the text of the quadrant, beside a point at the upper or lower edge, and below or above
 * with one end at the point: each `way` is one of them.
 */
function placeBeside(
  { cx, cy, reach }: PlacedPoint,
  label: LabelBlock,
  { left, top, width, height, quadrantWidth }: Matrix,
  texts: readonly Box[],
  padding: number,
  way: number,
): Candidate {
  const halfWidth = label.width / 2
  const halfHeight = halfHeightOf(label)
  const gap = reach + padding
  const within = (margin: number) =>
    label.width < width ? clampToRange(cx, left + halfWidth + margin, left + width - halfWidth - margin) : cx
  const besideEdge = () => clampToRange(cy, top + halfHeight, top + height - halfHeight)
  const underText = () => {
    const inset = Math.min(gap, Math.max(0, (quadrantWidth - label.width) / 2))
    const isUpper = cy < top + height / 2
    const slot = cx >= left + width / 2 ? (isUpper ? 0 : 3) : isUpper ? 1 : 2
    return placed(label, within(inset), Math.max(cy + gap, texts[slot]!.bottom + padding) + halfHeight)
  }
  const slid = halfWidth - reach
  if (way === 0) return placed(label, within(0), cy + gap + halfHeight)
  if (way === 1) return placed(label, within(0), cy - gap - halfHeight)
  if (way === 2) return placed(label, cx + gap + halfWidth, cy)
  if (way === 3) return placed(label, cx - gap - halfWidth, cy)
  if (way === 4) return underText()
  if (way === 5) return placed(label, cx + gap + halfWidth, besideEdge())
  if (way === 6) return placed(label, cx - gap - halfWidth, besideEdge())
  const isBelow = way % 2 === 1
  return placed(label, cx + (way < 9 ? slid : -slid), isBelow ? cy + gap + halfHeight : cy - gap - halfHeight)
}

const MOST_ROWS = 8

/** Beside the point, in the rows above and below it. */
function fartherPlaces({ cx, cy, reach }: PlacedPoint, label: LabelBlock, padding: number): Candidate[] {
  const away = reach + padding + label.width / 2
  const places: Candidate[] = []
  for (let row = 1; row <= MOST_ROWS; row++) {
    const down = 1.2 * label.size * row
    places.push(
      placed(label, cx + away, cy + down),
      placed(label, cx - away, cy + down),
      placed(label, cx + away, cy - down),
      placed(label, cx - away, cy - down),
    )
  }
  return places
}

function quadrantsOf({ left, top, width, height, quadrantWidth, quadrantHeight }: Matrix): Box[] {
  return [left, left + width - quadrantWidth].flatMap(x =>
    [top, top + height - quadrantHeight].map(y => ({
      left: x,
      top: y,
      right: x + quadrantWidth,
      bottom: y + quadrantHeight,
    })),
  )
}

function isWithin(box: Box, around: Box): boolean {
  return (
    box.left >= around.left &&
    box.top >= around.top &&
    box.right <= around.right &&
    box.bottom <= around.bottom
  )
}
