// How a relation runs, and the path that is drawn for it.

import { formatSvgNumbers } from '../../shapes/outlines.ts'
import { cylinderLidRadius } from '../../shapes/shapeEntry.ts'
import type { EdgePath } from '../../svg/edgePath.ts'
import { markerLength } from '../../svg/edges.ts'
import { type Axis, type C4Box, centerAlongAxis } from './boxes.ts'
import { PERSON_HEAD_HEIGHT } from './measureC4.ts'
import { c4OutlineHit, polylineHitsBox } from './outline.ts'

/** Both ends stand on the outlines. */
export interface C4Route extends Omit<EdgePath, 'd'> {
  /** Writes its path, which ends where its arrows begin. Many routes are only tried. */
  d: () => string
  /** The stretch that the label stands at, and the direction in which it is pushed off. */
  x0: number
  y0: number
  x1: number
  y1: number
  nx: number
  ny: number
  /** The most that it is pushed; 0 for no limit. */
  lean: number
  /** Where its text wraps. */
  room: number
  /** x and y in turn; none for a loop. */
  points: readonly number[]
}

/** Beside an upright stretch, and on a level one. */
export const MAX_VERTICAL_EDGE_LABEL_WIDTH = 88
export const MAX_HORIZONTAL_EDGE_LABEL_WIDTH = 160

const CORNER_RADIUS = 8

/** What arrows take from a path. */
export type ArrowheadInsets = readonly [start: number, end: number]

export const arrowheadInsets = (...arrows: [start: boolean, end: boolean]): ArrowheadInsets => {
  const [start, end] = arrows.map(hasArrow => (hasArrow ? markerLength('arrow_point') : 0))
  return [start!, end!]
}

/** Where a line that comes from `channel` along `axis`, to the middle of a box, meets its outline. */
export function outlineCoordinateFromChannel(
  box: C4Box,
  axis: Axis,
  channelPosition: number,
  portPosition: number,
): number {
  const middle = centerAlongAxis(box, axis)
  const hit =
    axis === 'x'
      ? c4OutlineHit(box, channelPosition, portPosition, middle, portPosition)
      : c4OutlineHit(box, portPosition, channelPosition, portPosition, middle)
  return channelPosition + (middle - channelPosition) * Math.min(hit, 1)
}

/** The place where a relation leaves a box: along its side, and from there to its outline. */
export interface RelationPort {
  at: number
  outlinePosition: number
}

/** From a box along `axis` to a channel. */
export const segmentFromPortToChannel = (
  axis: Axis,
  channelPosition: number,
  { at, outlinePosition }: RelationPort,
): number[] =>
  axis === 'x' ? [outlinePosition, at, channelPosition, at] : [at, outlinePosition, at, channelPosition]

/** From one box along `axis` to a channel, in it, and on to the other box. */
export function routeThroughChannel(
  axis: Axis,
  channel: number,
  startPort: RelationPort,
  endPort: RelationPort,
): number[] {
  return axis === 'x'
    ? [
        startPort.outlinePosition,
        startPort.at,
        channel,
        startPort.at,
        channel,
        endPort.at,
        endPort.outlinePosition,
        endPort.at,
      ]
    : [
        startPort.at,
        startPort.outlinePosition,
        startPort.at,
        channel,
        endPort.at,
        channel,
        endPort.at,
        endPort.outlinePosition,
      ]
}

/** For level and upright stretches in turn. */
export function orthogonalPath(
  points: readonly number[],
  insets: ArrowheadInsets,
  extra: Partial<C4Route> = {},
): C4Route {
  const end = points.length - 2
  const [sx, sy, ex, ey] = [points[0]!, points[1]!, points[end]!, points[end + 1]!]
  return {
    d: () => roundedPath(points, insets),
    sx,
    sy,
    sdx: Math.sign(sx - points[2]!),
    sdy: Math.sign(sy - points[3]!),
    ex,
    ey,
    edx: Math.sign(ex - points[end - 2]!),
    edy: Math.sign(ey - points[end - 1]!),
    x0: points[2]!,
    y0: points[3]!,
    x1: points[4]!,
    y1: points[5]!,
    nx: 0,
    ny: 0,
    lean: 0,
    room: MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
    points,
    ...extra,
  }
}

function roundedPath(points: readonly number[], insets: ArrowheadInsets): string {
  const end = points.length - 2
  const lengthAt = (at: number) =>
    Math.abs(points[at + 2]! - points[at]!) + Math.abs(points[at + 3]! - points[at + 1]!)
  // However short an end is, its line runs straight into the arrow.
  const startInset = Math.max(0, Math.min(insets[0], lengthAt(0) - 1))
  const endInset = Math.max(0, Math.min(insets[1], lengthAt(end - 2) - 1))
  /** What a corner may take of a stretch. */
  const maxCornerAt = (at: number) => {
    const length = lengthAt(at)
    const arrow = Math.max(at === 0 ? startInset : 0, at === end - 2 ? endInset : 0)
    return Math.max(0, Math.min(length / 2, length - arrow - 1))
  }
  let x = points[0]!
  let y = points[1]!
  let directionX = Math.sign(points[2]! - x)
  let directionY = Math.sign(points[3]! - y)
  let before = maxCornerAt(0)
  let d = formatSvgNumbers`M${x + directionX * startInset},${y + directionY * startInset}`
  for (let at = 2; at < end; at += 2) {
    x = points[at]!
    y = points[at + 1]!
    const after = maxCornerAt(at)
    const corner = Math.min(CORNER_RADIUS, before, after)
    d +=
      directionX !== 0
        ? formatSvgNumbers`H${x - directionX * corner}`
        : formatSvgNumbers`V${y - directionY * corner}`
    directionX = Math.sign(points[at + 2]! - x)
    directionY = Math.sign(points[at + 3]! - y)
    d += formatSvgNumbers`Q${x},${y} ${x + directionX * corner},${y + directionY * corner}`
    before = after
  }
  return (
    d +
    (directionX !== 0
      ? formatSvgNumbers`H${points[end]! - directionX * endInset}`
      : formatSvgNumbers`V${points[end + 1]! - directionY * endInset}`)
  )
}

/** `isPushed` puts the label to its side instead of on it. */
export function straightRoute(
  line: readonly [number, number, number, number],
  [startInset, endInset]: ArrowheadInsets,
  isPushed: boolean,
): C4Route {
  const [sx, sy, ex, ey] = line
  const length = Math.hypot(ex - sx, ey - sy) || 1
  const [ux, uy] = [(ex - sx) / length, (ey - sy) / length]
  // One by one: to put it together from parts takes longer than all else here.
  return {
    d: () =>
      formatSvgNumbers`M${sx + ux * startInset},${sy + uy * startInset}L${ex - ux * endInset},${ey - uy * endInset}`,
    sx,
    sy,
    sdx: -ux,
    sdy: -uy,
    ex,
    ey,
    edx: ux,
    edy: uy,
    x0: sx,
    y0: sy,
    x1: ex,
    y1: ey,
    nx: isPushed ? -uy : 0,
    ny: isPushed ? ux : 0,
    lean: 0,
    room: Math.abs(ux) > Math.abs(uy) ? MAX_VERTICAL_EDGE_LABEL_WIDTH : MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
    points: line,
  }
}

/** With any number of bends. Its label stands at the longest stretch. */
export function createBentRoute(points: readonly number[], insets: ArrowheadInsets): C4Route {
  if (points.length === 4)
    return straightRoute(points as unknown as [number, number, number, number], insets, false)
  const lengthAt = (at: number) =>
    Math.abs(points[at + 2]! - points[at]!) + Math.abs(points[at + 3]! - points[at + 1]!)
  let longest = 0
  for (let at = 2; at + 4 <= points.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  const [x0, y0, x1, y1] = points.slice(longest, longest + 4) as [number, number, number, number]
  return orthogonalPath(points, insets, {
    x0,
    y0,
    x1,
    y1,
    room: x0 === x1 ? MAX_VERTICAL_EDGE_LABEL_WIDTH : MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
  })
}

const LOOP_WIDTH = 28
export const MAX_LOOP_LABEL_WIDTH = 64
const LOOP_MARGIN = 4
const LOOP_LABEL_GAP = 6
const loopHalfHeight = (h: number) => Math.min(h / 2 - 4, 10)

interface Size {
  w: number
  h: number
}

/** Where a loop and its label stand, unless others leave no room there. */
export function selfLoopArea({ x, y, w, h }: C4Box, label: Size): readonly [number, number, number, number] {
  const [right, middle] = [x + w, y + h / 2]
  return [right, middle - label.h / 2, right + LOOP_WIDTH + LOOP_LABEL_GAP + label.w, middle + label.h / 2]
}

/** Out of the right side of a box and back into it. */
export function loopRoute(
  box: C4Box,
  [startInset, endInset]: ArrowheadInsets,
  middle = box.y + box.h / 2,
): C4Route {
  const { x, w, h } = box
  const right = outlineCoordinateFromChannel(box, 'x', x + w + 1, middle)
  const halfHeight = loopHalfHeight(h)
  const length = Math.hypot(LOOP_WIDTH, halfHeight)
  const [ux, uy] = [LOOP_WIDTH / length, halfHeight / length]
  const [top, bottom] = [middle - halfHeight, middle + halfHeight]
  const out = right + LOOP_WIDTH
  const label = out + 4
  const start = formatSvgNumbers`M${right + ux * startInset},${top - uy * startInset}`
  const end = formatSvgNumbers`${right + ux * endInset},${bottom + uy * endInset}`
  return {
    d: () =>
      start + formatSvgNumbers`C${out},${middle - 2 * halfHeight} ${out},${middle + 2 * halfHeight} ` + end,
    ...{ sx: right, sy: top, sdx: -ux, sdy: uy, ex: right, ey: bottom, edx: -ux, edy: -uy },
    ...{ x0: label, y0: middle, x1: label, y1: middle, nx: 1, ny: 0, lean: 0, room: MAX_LOOP_LABEL_WIDTH },
    points: [],
  }
}

/** The middle of a box's right side, or where no other relation leaves it when one does there. */
export function findSelfLoopY(box: C4Box, label: Size, otherRoutes: readonly C4Route[]): number {
  const { form, x, y, w, h } = box
  const halfHeight = loopHalfHeight(h)
  const room = halfHeight + LOOP_MARGIN
  const head = form === 'person' ? PERSON_HEAD_HEIGHT : form === 'cyl' ? cylinderLidRadius(w) : 0
  const otherMiddles =
    form === 'h-cyl'
      ? [y + h / 4, y + (3 * h) / 4]
      : [y + head + room, y + h - room - (form === 'cyl' ? head : 0)]
  const middles = [y + h / 2, ...otherMiddles]
  const [right, half] = [x + w, 1.5 * halfHeight]
  const isFree = (middle: number, reach: number) =>
    !otherRoutes.some(({ points }) =>
      polylineHitsBox(points, right, middle - half, right + reach, middle + half),
    )
  // Best with its label. At least no line leaves between its ends.
  for (const reach of [LOOP_WIDTH + LOOP_LABEL_GAP + label.w, LOOP_WIDTH, LOOP_WIDTH / 4]) {
    const found = middles.find(middle => isFree(middle, reach))
    if (found !== undefined) return found
  }
  return y + h / 2
}
