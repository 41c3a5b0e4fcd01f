// The route of a relation, and the SVG path that is drawn for it.
import { cylinderLidRadius } from '../../shapes/shapeGeometry.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import type { EdgePath } from '../../svg/edgePath.ts'
import { type Axis, type C4Box, centerAlongAxis } from './boxes.ts'
import { c4OutlineHit, polylineHitsBox } from './boxIntersections.ts'
import { PERSON_HEAD_HEIGHT } from './measureC4Elements.ts'

/** Both ends are on the outlines of the elements. */
export interface C4Route extends Omit<EdgePath, 'd'> {
  /**
   * Returns the SVG path without the arrowheads. It's a function because most routes are only tried and never drawn.
   */
  d: () => string
  /**
   * The label is placed at the middle of the segment from (`x0`, `y0`) to (`x1`, `y1`), and then moved off the segment
   * in the direction (`nx`, `ny`).
   */
  x0: number
  y0: number
  x1: number
  y1: number
  nx: number
  ny: number
  /** Maximum distance by which the label moves off its segment. 0 means that it moves as far as necessary. */
  lean: number
  /** Maximum width of the label's lines. */
  room: number
  /** The coordinates of all points: `[x1, y1, x2, y2, …]`. Empty for a loop. */
  points: readonly number[]
}

/** Maximum width of a label next to a vertical segment, and of one on a horizontal segment. */
export const MAX_VERTICAL_EDGE_LABEL_WIDTH = 88
export const MAX_HORIZONTAL_EDGE_LABEL_WIDTH = 160

const CORNER_RADIUS = 8

/** How much the arrowheads shorten the path at both ends. */
export type ArrowheadInsets = readonly [start: number, end: number]

export const arrowheadInsets = (...arrows: [start: boolean, end: boolean]): ArrowheadInsets => {
  const [start, end] = arrows.map(hasArrow => (hasArrow ? markerLength('arrow_point') : 0))
  return [start!, end!]
}

/**
 * Returns the coordinate on `axis` at which a line meets the outline of a box. The line runs from `channelPosition`
 * towards the box. `portPosition` is its coordinate on the other axis.
 */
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

/**
 * The point where a relation leaves a box. `at` is its coordinate along the side, `outlinePosition` its other
 * coordinate.
 */
export interface C4RelationPort {
  at: number
  outlinePosition: number
}

/** Returns the segment from a port to the middle segment of the route, which runs at `channelPosition`. */
export const firstRouteSegment = (
  axis: Axis,
  channelPosition: number,
  { at, outlinePosition }: C4RelationPort,
): number[] =>
  axis === 'x' ? [outlinePosition, at, channelPosition, at] : [at, outlinePosition, at, channelPosition]

/** Returns a route with three segments between two ports. The middle one runs at the coordinate `channel`. */
export function routeThroughChannel(
  axis: Axis,
  channel: number,
  startPort: C4RelationPort,
  endPort: C4RelationPort,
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

/**
 * Creates a route with rounded corners. The segments between `points` have to be horizontal and vertical in turn. The
 * label is placed on the second segment, unless `extra` contains another one.
 */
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
  // Leave at least one pixel of straight line before an arrowhead, even if the segment is very short.
  const startInset = Math.max(0, Math.min(insets[0], lengthAt(0) - 1))
  const endInset = Math.max(0, Math.min(insets[1], lengthAt(end - 2) - 1))
  /** Returns the maximum radius of the corners at both ends of a segment. */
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

export function straightRoute(
  line: readonly [number, number, number, number],
  [startInset, endInset]: ArrowheadInsets,
  isLabelNextToLine: boolean,
): C4Route {
  const [sx, sy, ex, ey] = line
  const length = Math.hypot(ex - sx, ey - sy) || 1
  const [ux, uy] = [(ex - sx) / length, (ey - sy) / length]
  // Write this as one literal. Spreading several parts into the object would take longer than everything else here.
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
    nx: isLabelNextToLine ? -uy : 0,
    ny: isLabelNextToLine ? ux : 0,
    lean: 0,
    room: Math.abs(ux) > Math.abs(uy) ? MAX_VERTICAL_EDGE_LABEL_WIDTH : MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
    points: line,
  }
}

/** The route may have any number of corners, or none. Its label is placed at the longest segment. */
export function createRouteWithCorners(points: readonly number[], insets: ArrowheadInsets): C4Route {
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

const SELF_LOOP_WIDTH = 28
export const MAX_SELF_LOOP_LABEL_WIDTH = 64
const SELF_LOOP_MARGIN = 4
const SELF_LOOP_LABEL_GAP = 6
const selfLoopHalfHeight = (h: number) => Math.min(h / 2 - 4, 10)

interface Size {
  w: number
  h: number
}

/** Returns the area that a loop and its label occupy if no other relation is in the way. */
export function selfLoopRect({ x, y, w, h }: C4Box, label: Size): readonly [number, number, number, number] {
  const [right, middle] = [x + w, y + h / 2]
  return [
    right,
    middle - label.h / 2,
    right + SELF_LOOP_WIDTH + SELF_LOOP_LABEL_GAP + label.w,
    middle + label.h / 2,
  ]
}

/** Creates a loop that leaves the box on its right side and returns there. */
export function selfLoopRoute(
  box: C4Box,
  [startInset, endInset]: ArrowheadInsets,
  middle = box.y + box.h / 2,
): C4Route {
  const { x, w, h } = box
  const right = outlineCoordinateFromChannel(box, 'x', x + w + 1, middle)
  const halfHeight = selfLoopHalfHeight(h)
  const length = Math.hypot(SELF_LOOP_WIDTH, halfHeight)
  const [ux, uy] = [SELF_LOOP_WIDTH / length, halfHeight / length]
  const [top, bottom] = [middle - halfHeight, middle + halfHeight]
  const loopRight = right + SELF_LOOP_WIDTH
  const labelX = loopRight + 4
  const start = formatSvgNumbers`M${right + ux * startInset},${top - uy * startInset}`
  const end = formatSvgNumbers`${right + ux * endInset},${bottom + uy * endInset}`
  return {
    d: () =>
      start +
      formatSvgNumbers`C${loopRight},${middle - 2 * halfHeight} ${loopRight},${middle + 2 * halfHeight} ` +
      end,
    ...{ sx: right, sy: top, sdx: -ux, sdy: uy, ex: right, ey: bottom, edx: -ux, edy: -uy },
    ...{
      x0: labelX,
      y0: middle,
      x1: labelX,
      y1: middle,
      nx: 1,
      ny: 0,
      lean: 0,
      room: MAX_SELF_LOOP_LABEL_WIDTH,
    },
    points: [],
  }
}

/**
 * Returns the y coordinate for a loop: the middle of the right side, or a free position if another relation ends there.
 */
export function findSelfLoopY(box: C4Box, label: Size, otherRoutes: readonly C4Route[]): number {
  const { form, x, y, w, h } = box
  const halfHeight = selfLoopHalfHeight(h)
  const room = halfHeight + SELF_LOOP_MARGIN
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
  // First, look for space for the loop and its label. If there is none, at least no other line should end within the
  // loop.
  for (const reach of [
    SELF_LOOP_WIDTH + SELF_LOOP_LABEL_GAP + label.w,
    SELF_LOOP_WIDTH,
    SELF_LOOP_WIDTH / 4,
  ]) {
    const found = middles.find(middle => isFree(middle, reach))
    if (found !== undefined) return found
  }
  return y + h / 2
}
