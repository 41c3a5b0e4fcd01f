// Finds places for the names of points, away from each other, from the quadrants' texts and from the lines between.
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/label.ts'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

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
}

/** With more of them, each label takes its first place: there would be no free one anyway. */
const MOST_APART = 300

/** The middle of each label. `texts` are the boxes of the quadrants' texts, in their order. */
export function placeLabels(
  points: readonly PlacedPoint[],
  matrix: Matrix,
  texts: readonly Box[],
  padding: number,
): [x: number, y: number][] {
  const keepsApart = points.length <= MOST_APART
  const gaps = gapsOf(matrix)
  const obstacles = [...gaps, ...texts]
  if (keepsApart) for (const { cx, cy, reach } of points) obstacles.push(boxAround(cx, cy, reach, reach))
  return points.map(point => {
    const size = labelSize(point.label)
    const boxAt = ([x, y]: readonly [number, number]) => boxAround(x, y, size.halfWidth, size.halfHeight)
    const isUsable = (candidate: readonly [number, number]) => isWithin(boxAt(candidate), matrix)
    const usable = candidatesFor(point, size, matrix, texts, padding).filter(isUsable)
    const isFree = (from: number) => (candidate: readonly [number, number]) => {
      const box = boxAt(candidate)
      for (let at = from; at < obstacles.length; at++) if (overlaps(box, obstacles[at]!)) return false
      return true
    }
    const free = keepsApart
      ? (usable.find(isFree(0)) ??
        usable.find(isFree(gaps.length)) ??
        fartherPlaces(point, size, padding).filter(isUsable).find(isFree(0)))
      : undefined
    const place = free ?? usable[0] ?? [point.cx, point.cy + point.reach + padding + size.halfHeight]
    if (keepsApart) obstacles.push(boxAt(place))
    return place
  })
}

interface LabelSize {
  halfWidth: number
  halfHeight: number
}

/** As high as its letters, not as its lines. */
function labelSize({ width, height, size, lineHeight }: LabelBlock): LabelSize {
  return { halfWidth: width / 2, halfHeight: 0.6 * size + (height - lineHeight) / 2 }
}

/** Below, above, right, left, and under the text of the quadrant. */
function candidatesFor(
  { cx, cy, reach, label }: PlacedPoint,
  { halfWidth, halfHeight }: LabelSize,
  { left, top, width, height, quadrantWidth }: Matrix,
  texts: readonly Box[],
  padding: number,
): [x: number, y: number][] {
  const gap = reach + padding
  const inset = Math.min(gap, Math.max(0, (quadrantWidth - label.width) / 2))
  const isUpper = cy < top + height / 2
  const slot = cx >= left + width / 2 ? (isUpper ? 0 : 3) : isUpper ? 1 : 2
  const within = (margin: number) =>
    label.width < width ? clampToRange(cx, left + halfWidth + margin, left + width - halfWidth - margin) : cx
  return [
    [within(0), cy + gap + halfHeight],
    [within(0), cy - gap - halfHeight],
    [cx + gap + halfWidth, cy],
    [cx - gap - halfWidth, cy],
    [within(inset), Math.max(cy + gap, texts[slot]!.bottom + padding) + halfHeight],
  ]
}

const MOST_ROWS = 4

/** Beside the point, in the rows above and below it. */
function fartherPlaces(
  { cx, cy, reach }: PlacedPoint,
  { halfWidth, halfHeight }: LabelSize,
  padding: number,
): [x: number, y: number][] {
  const away = reach + padding + halfWidth
  return Array.from({ length: MOST_ROWS }, (_, row) => 2 * halfHeight * (row + 1)).flatMap(
    (down): [number, number][] => [
      [cx + away, cy + down],
      [cx - away, cy + down],
      [cx + away, cy - down],
      [cx - away, cy - down],
    ],
  )
}

export function boxAround(x: number, y: number, halfWidth: number, halfHeight: number): Box {
  return { left: x - halfWidth, top: y - halfHeight, right: x + halfWidth, bottom: y + halfHeight }
}

function gapsOf({ left, top, width, height, quadrantWidth, quadrantHeight }: Matrix): Box[] {
  const [right, bottom] = [left + width, top + height]
  return [
    { left: left + quadrantWidth, top, right: right - quadrantWidth, bottom },
    { left, top: top + quadrantHeight, right, bottom: bottom - quadrantHeight },
  ]
}

function isWithin(box: Box, { left, top, width, height }: Matrix): boolean {
  return box.left >= left && box.top >= top && box.right <= left + width && box.bottom <= top + height
}

function overlaps(a: Box, b: Box): boolean {
  if (!(b.right > b.left && b.bottom > b.top)) return false
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
}
