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

interface Choices {
  /** Off points and texts, the clearest first. */
  free: Choice[]
  usable: PlacedLabel[]
}

interface Choice {
  place: PlacedLabel
  /** How clearly the name belongs to its point there, and to no other. */
  clearness: number
}

/** With more of them, each label takes its first place: there would be no free one anyway. */
const MOST_APART = 300
/** A name that is so much nearer to its own point than to all others can't be taken for theirs. */
const PLAINLY = 4
/** So many pixels away from its point, a name is as unclear as one pixel nearer to another. */
const FAR = 5
const NO_PLACE = -1000

/** `texts` are the boxes of the quadrants' texts, in their order. */
export function placeLabels(
  points: readonly PlacedPoint[],
  matrix: Matrix,
  texts: readonly Box[],
  padding: number,
): PlacedLabel[] {
  const whole = { ...matrix, right: matrix.left + matrix.width, bottom: matrix.top + matrix.height }
  const nearPlaces = (point: PlacedPoint, label: LabelBlock) =>
    candidatesFor(point, label, matrix, texts, padding).filter(place => isWithin(place, whole))
  const firstPlace = (point: PlacedPoint) =>
    nearPlaces(point, point.label)[0] ??
    placed(point.label, point.cx, point.cy + point.reach + padding + halfHeightOf(point.label))
  if (points.length > MOST_APART) return points.map(firstPlace)

  const circles = points.map(point => ({ point, ...boxAround(point.cx, point.cy, point.reach, point.reach) }))
  const nearCircles = new NearBoxes(circles)
  // Lines are higher than their letters.
  const letters = texts.map(text => ({ ...text, top: text.top + 3, bottom: text.bottom - 3 }))
  const drawn = new NearBoxes<Box>([...letters, ...circles])
  /** Of a name right beside its point, and nearer to it than to any other. */
  const clear = PLAINLY - padding / FAR - 2
  const clearnessOf = (point: PlacedPoint, place: PlacedLabel) => {
    const own = distanceTo(point, place)
    let plainly = PLAINLY
    const { left, top, right, bottom } = place
    const reach = own + PLAINLY
    nearCircles.some(
      { left: left - reach, top: top - reach, right: right + reach, bottom: bottom + reach },
      other => {
        if (other.point !== point) plainly = Math.min(plainly, distanceTo(other.point, place) - own)
        return false
      },
    )
    return plainly - own / FAR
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
    const isInside = (place: PlacedLabel) => quadrants.some(each => isWithin(place, each))
    // A name that is mostly in another quadrant says that its point is, too.
    const isUsable = (place: PlacedLabel) =>
      isWithin(place, whole) && 2 * coveredArea(place, quadrants) >= coveredArea(place, [place])
    const sorted = (places: PlacedLabel[], usable: PlacedLabel[]): Choices => ({
      usable,
      free: places
        .filter(place => !drawn.some(place))
        .map(place => ({ place, clearness: clearnessOf(point, place) }))
        .sort((a, b) => b.clearness - a.clearness),
    })
    const near = nearPlaces(point, point.label)
    /** Most names stand there. */
    const first = near.find(
      place => isInside(place) && !drawn.some(place) && clearnessOf(point, place) > clear,
    )
    const layouts = [() => point.label, once(point.wrapped)]
    const all = [
      ...layouts.map((layout, index) =>
        once(() => {
          const usable = (index === 0 ? near : nearPlaces(point, layout())).filter(isUsable)
          return sorted([...usable.filter(isInside), ...usable.filter(place => !isInside(place))], usable)
        }),
      ),
      ...layouts.map(layout =>
        once(() => {
          const farther = fartherPlaces(point, layout(), padding).filter(isUsable)
          return sorted(farther.filter(isInside), farther)
        }),
      ),
    ]
    return { first, all }
  }
  const choices = new Map(points.map(point => [point, choicesOf(point)]))

  const findApart = (point: PlacedPoint, names: NearBoxes<Box>): Choice => {
    const { first, all } = choices.get(point)!
    if (first && !names.some(first)) return { place: first, clearness: PLAINLY }
    let best: Choice | undefined
    const tried: PlacedLabel[] = []
    for (const choose of all) {
      const { free, usable } = choose()
      for (const choice of free) {
        if (best && choice.clearness < best.clearness + 0.01) break
        if (!names.some(choice.place)) best = choice
      }
      if (best && best.clearness > clear) return best
      tried.push(...usable)
    }
    if (best) return best
    const isReadable = (place: PlacedLabel) => !drawn.some(place) && !names.some(place)
    const place = tried.find(isReadable) ?? leastCovering(tried, [drawn, names]) ?? firstPlace(point)
    return { place, clearness: NO_PLACE }
  }

  const placeAll = (order: readonly PlacedPoint[]) => {
    const names = new NearBoxes<Box>()
    const places = new Map<PlacedPoint, PlacedLabel>()
    const doubtful: PlacedPoint[] = []
    let total = 0
    for (const point of order) {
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
    const again = placeAll([...early, ...points.filter(point => !early.has(point))])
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
  return Math.hypot(Math.max(left - cx, cx - right, 0), Math.max(top - cy, cy - bottom, 0)) - reach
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

function placed(label: LabelBlock, x: number, y: number): PlacedLabel {
  const w = label.width / 2
  const h = halfHeightOf(label)
  return { label, x, y, left: x - w, top: y - h, right: x + w, bottom: y + h }
}

/**
 * Below, above, right, left, under the text of the quadrant, beside a point at the upper or lower edge, and below or above
 * with one end at the point.
 */
function candidatesFor(
  { cx, cy, reach }: PlacedPoint,
  label: LabelBlock,
  { left, top, width, height, quadrantWidth }: Matrix,
  texts: readonly Box[],
  padding: number,
): PlacedLabel[] {
  const [halfWidth, halfHeight] = [label.width / 2, halfHeightOf(label)]
  const gap = reach + padding
  const inset = Math.min(gap, Math.max(0, (quadrantWidth - label.width) / 2))
  const isUpper = cy < top + height / 2
  const slot = cx >= left + width / 2 ? (isUpper ? 0 : 3) : isUpper ? 1 : 2
  const within = (margin: number) =>
    label.width < width ? clampToRange(cx, left + halfWidth + margin, left + width - halfWidth - margin) : cx
  const slid = halfWidth - reach
  const besideEdge = clampToRange(cy, top + halfHeight, top + height - halfHeight)
  return [
    placed(label, within(0), cy + gap + halfHeight),
    placed(label, within(0), cy - gap - halfHeight),
    placed(label, cx + gap + halfWidth, cy),
    placed(label, cx - gap - halfWidth, cy),
    placed(label, within(inset), Math.max(cy + gap, texts[slot]!.bottom + padding) + halfHeight),
    placed(label, cx + gap + halfWidth, besideEdge),
    placed(label, cx - gap - halfWidth, besideEdge),
    ...[slid, -slid].flatMap(aside => [
      placed(label, cx + aside, cy + gap + halfHeight),
      placed(label, cx + aside, cy - gap - halfHeight),
    ]),
  ]
}

const MOST_ROWS = 8

/** Beside the point, in the rows above and below it. */
function fartherPlaces({ cx, cy, reach }: PlacedPoint, label: LabelBlock, padding: number): PlacedLabel[] {
  const away = reach + padding + label.width / 2
  return Array.from({ length: MOST_ROWS }, (_, row) => 1.2 * label.size * (row + 1)).flatMap(down => [
    placed(label, cx + away, cy + down),
    placed(label, cx - away, cy + down),
    placed(label, cx + away, cy - down),
    placed(label, cx - away, cy - down),
  ])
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
