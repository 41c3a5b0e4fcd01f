// Finds places for the names of points, away from each other, from the quadrants' texts and from the lines between.
import { type Box, boxAround, coveredArea } from '../../layout/boxes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/label.ts'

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

/** With more of them, each label takes its first place: there would be no free one anyway. */
const MOST_APART = 300

/** `texts` are the boxes of the quadrants' texts, in their order. */
export function placeLabels(
  points: readonly PlacedPoint[],
  matrix: Matrix,
  texts: readonly Box[],
  padding: number,
): PlacedLabel[] {
  const keepsApart = points.length <= MOST_APART
  const whole = { ...matrix, right: matrix.left + matrix.width, bottom: matrix.top + matrix.height }
  const taken = [...texts]
  if (keepsApart) for (const { cx, cy, reach } of points) taken.push(boxAround(cx, cy, reach, reach))
  const isReadable = (place: PlacedLabel) => !taken.some(other => overlaps(place, other))
  const nearPlaces = (point: PlacedPoint, label: LabelBlock) =>
    candidatesFor(point, label, matrix, texts, padding).filter(place => isWithin(place, whole))

  const everyQuadrant = quadrantsOf(matrix)
  // From its middle to that of the gap beside it.
  const [reachX, reachY] = [
    (matrix.width - matrix.quadrantWidth + 1) / 2,
    (matrix.height - matrix.quadrantHeight + 1) / 2,
  ]

  const findApart = (point: PlacedPoint) => {
    // Both, or all four, for a point between them.
    const quadrants = everyQuadrant.filter(
      ({ left, top, right, bottom }) =>
        Math.abs(point.cx - (left + right) / 2) < reachX && Math.abs(point.cy - (top + bottom) / 2) < reachY,
    )
    const isFree = (place: PlacedLabel) => quadrants.some(each => isWithin(place, each)) && isReadable(place)
    // A name that is mostly in another quadrant says that its point is, too.
    const isUsable = (place: PlacedLabel) =>
      isWithin(place, whole) && 2 * coveredArea(place, quadrants) >= coveredArea(place, [place])
    const tried: PlacedLabel[] = []
    for (const layout of [() => point.label, point.wrapped]) {
      const label = layout()
      const all = nearPlaces(point, label)
      const free = all.find(isFree)
      if (free) return free
      const near = all.filter(isUsable)
      const readable = near.find(isReadable)
      if (readable) return readable
      const farther = fartherPlaces(point, label, padding).filter(isUsable)
      const freeFarther = farther.find(isFree)
      if (freeFarther) return freeFarther
      tried.push(...near, ...farther)
    }
    return tried.find(isReadable) ?? leastCovering(tried, taken)
  }
  return points.map(point => {
    const { cx, cy, reach, label } = point
    const place =
      (keepsApart ? findApart(point) : nearPlaces(point, label)[0]) ??
      placed(label, cx, cy + reach + padding + halfHeightOf(label))
    if (keepsApart) taken.push(place)
    return place
  })
}

function leastCovering(places: readonly PlacedLabel[], taken: readonly Box[]): PlacedLabel | undefined {
  let [best, least] = [places[0], Infinity]
  for (const place of places) {
    const covered = coveredArea(place, taken)
    if (covered < least) [best, least] = [place, covered]
  }
  return best
}

/** Of its letters, not of its lines. */
const halfHeightOf = ({ height, size, lineHeight }: LabelBlock) => 0.6 * size + (height - lineHeight) / 2

function placed(label: LabelBlock, x: number, y: number): PlacedLabel {
  return { label, x, y, ...boxAround(x, y, label.width / 2, halfHeightOf(label)) }
}

/** Below, above, right, left, and under the text of the quadrant. */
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
  return [
    placed(label, within(0), cy + gap + halfHeight),
    placed(label, within(0), cy - gap - halfHeight),
    placed(label, cx + gap + halfWidth, cy),
    placed(label, cx - gap - halfWidth, cy),
    placed(label, within(inset), Math.max(cy + gap, texts[slot]!.bottom + padding) + halfHeight),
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

function overlaps(a: Box, b: Box): boolean {
  if (!(b.right > b.left && b.bottom > b.top)) return false
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
}
