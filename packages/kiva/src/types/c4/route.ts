// How a relation runs, and the path that is drawn for it.
import { rimOf } from '../../shapes/entry.ts'
import { path } from '../../shapes/outlines.ts'
import type { EdgeEnds } from '../../svg/edgePath.ts'
import { markerLength } from '../../svg/edges.ts'
import { type Axis, type C4Box, middleOf } from './boxes.ts'
import { PERSON_HEAD } from './measureC4.ts'
import { c4OutlineHit, polylineHitsBox } from './outline.ts'

/** Both ends stand on the outlines. */
export interface C4Route extends Omit<EdgeEnds, 'd'> {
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
export const UPRIGHT_ROOM = 88
export const LEVEL_ROOM = 160

const CORNER = 8

/** What arrows take from a path. */
export type Insets = readonly [start: number, end: number]

export const insetsOf = (...arrows: [start: boolean, end: boolean]): Insets => {
  const [start, end] = arrows.map(hasArrow => (hasArrow ? markerLength('arrow_point') : 0))
  return [start!, end!]
}

/** Where a line that comes from `channel` along `axis`, to the middle of a box, meets its outline. */
export function footOf(box: C4Box, axis: Axis, channel: number, port: number): number {
  const middle = middleOf(box, axis)
  const hit =
    axis === 'x'
      ? c4OutlineHit(box, channel, port, middle, port)
      : c4OutlineHit(box, port, channel, port, middle)
  return channel + (middle - channel) * Math.min(hit, 1)
}

/** The place where a relation leaves a box: along its side, and from there to its outline. */
export interface Port {
  at: number
  foot: number
}

/** From a box along `axis` to a channel. */
export const legTo = (axis: Axis, channel: number, { at, foot }: Port): number[] =>
  axis === 'x' ? [foot, at, channel, at] : [at, foot, at, channel]

/** From one box along `axis` to a channel, in it, and on to the other box. */
export function routeThrough(axis: Axis, channel: number, a: Port, b: Port): number[] {
  return axis === 'x'
    ? [a.foot, a.at, channel, a.at, channel, b.at, b.foot, b.at]
    : [a.at, a.foot, a.at, channel, b.at, channel, b.at, b.foot]
}

/** For level and upright stretches in turn. */
export function orthogonalPath(
  points: readonly number[],
  insets: Insets,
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
    room: LEVEL_ROOM,
    points,
    ...extra,
  }
}

function roundedPath(points: readonly number[], insets: Insets): string {
  const end = points.length - 2
  const lengthAt = (at: number) =>
    Math.abs(points[at + 2]! - points[at]!) + Math.abs(points[at + 3]! - points[at + 1]!)
  // However short an end is, its line runs straight into the arrow.
  const startInset = Math.max(0, Math.min(insets[0], lengthAt(0) - 1))
  const endInset = Math.max(0, Math.min(insets[1], lengthAt(end - 2) - 1))
  /** What a corner may take of a stretch. */
  const roomAt = (at: number) => {
    const length = lengthAt(at)
    const arrow = Math.max(at === 0 ? startInset : 0, at === end - 2 ? endInset : 0)
    return Math.max(0, Math.min(length / 2, length - arrow - 1))
  }
  let x = points[0]!
  let y = points[1]!
  let wayX = Math.sign(points[2]! - x)
  let wayY = Math.sign(points[3]! - y)
  let before = roomAt(0)
  let d = path`M${x + wayX * startInset},${y + wayY * startInset}`
  for (let at = 2; at < end; at += 2) {
    x = points[at]!
    y = points[at + 1]!
    const after = roomAt(at)
    const corner = Math.min(CORNER, before, after)
    d += wayX !== 0 ? path`H${x - wayX * corner}` : path`V${y - wayY * corner}`
    wayX = Math.sign(points[at + 2]! - x)
    wayY = Math.sign(points[at + 3]! - y)
    d += path`Q${x},${y} ${x + wayX * corner},${y + wayY * corner}`
    before = after
  }
  return (
    d + (wayX !== 0 ? path`H${points[end]! - wayX * endInset}` : path`V${points[end + 1]! - wayY * endInset}`)
  )
}

/** `isPushed` puts the label to its side instead of on it. */
export function straightRoute(
  line: readonly [number, number, number, number],
  [startInset, endInset]: Insets,
  isPushed: boolean,
): C4Route {
  const [sx, sy, ex, ey] = line
  const length = Math.hypot(ex - sx, ey - sy) || 1
  const [ux, uy] = [(ex - sx) / length, (ey - sy) / length]
  // One by one: to put it together from parts takes longer than all else here.
  return {
    d: () =>
      path`M${sx + ux * startInset},${sy + uy * startInset}L${ex - ux * endInset},${ey - uy * endInset}`,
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
    room: Math.abs(ux) > Math.abs(uy) ? UPRIGHT_ROOM : LEVEL_ROOM,
    points: line,
  }
}

/** With any number of bends. Its label stands at the longest stretch. */
export function ledRoute(points: readonly number[], insets: Insets): C4Route {
  if (points.length === 4)
    return straightRoute(points as unknown as [number, number, number, number], insets, false)
  const lengthAt = (at: number) =>
    Math.abs(points[at + 2]! - points[at]!) + Math.abs(points[at + 3]! - points[at + 1]!)
  let longest = 0
  for (let at = 2; at + 4 <= points.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  const [x0, y0, x1, y1] = points.slice(longest, longest + 4) as [number, number, number, number]
  return orthogonalPath(points, insets, { x0, y0, x1, y1, room: x0 === x1 ? UPRIGHT_ROOM : LEVEL_ROOM })
}

const LOOP_REACH = 28
export const LOOP_ROOM = 64
const LOOP_MARGIN = 4
const LOOP_LABEL_GAP = 6
const loopFoot = (h: number) => Math.min(h / 2 - 4, 10)

interface Size {
  w: number
  h: number
}

/** Where a loop and its label stand, unless others leave no room there. */
export function loopArea({ x, y, w, h }: C4Box, label: Size): readonly [number, number, number, number] {
  const [right, middle] = [x + w, y + h / 2]
  return [right, middle - label.h / 2, right + LOOP_REACH + LOOP_LABEL_GAP + label.w, middle + label.h / 2]
}

/** Out of the right side of a box and back into it. */
export function loopRoute(box: C4Box, [startInset, endInset]: Insets, middle = box.y + box.h / 2): C4Route {
  const { x, w, h } = box
  const right = footOf(box, 'x', x + w + 1, middle)
  const foot = loopFoot(h)
  const length = Math.hypot(LOOP_REACH, foot)
  const [ux, uy] = [LOOP_REACH / length, foot / length]
  const [top, bottom] = [middle - foot, middle + foot]
  const out = right + LOOP_REACH
  const label = out + 4
  const start = path`M${right + ux * startInset},${top - uy * startInset}`
  const end = path`${right + ux * endInset},${bottom + uy * endInset}`
  return {
    d: () => start + path`C${out},${middle - 2 * foot} ${out},${middle + 2 * foot} ` + end,
    ...{ sx: right, sy: top, sdx: -ux, sdy: uy, ex: right, ey: bottom, edx: -ux, edy: -uy },
    ...{ x0: label, y0: middle, x1: label, y1: middle, nx: 1, ny: 0, lean: 0, room: LOOP_ROOM },
    points: [],
  }
}

/** The middle of a box's right side, or where no other relation leaves it when one does there. */
export function placeLoop(box: C4Box, label: Size, others: readonly C4Route[]): number {
  const { form, x, y, w, h } = box
  const foot = loopFoot(h)
  const room = foot + LOOP_MARGIN
  const head = form === 'person' ? PERSON_HEAD : form === 'cyl' ? rimOf(w) : 0
  const places =
    form === 'h-cyl'
      ? [y + h / 4, y + (3 * h) / 4]
      : [y + head + room, y + h - room - (form === 'cyl' ? head : 0)]
  const middles = [y + h / 2, ...places]
  const [right, half] = [x + w, 1.5 * foot]
  const isFree = (middle: number, reach: number) =>
    !others.some(({ points }) => polylineHitsBox(points, right, middle - half, right + reach, middle + half))
  // Best with its label. At least no line leaves between its ends.
  for (const reach of [LOOP_REACH + LOOP_LABEL_GAP + label.w, LOOP_REACH, LOOP_REACH / 4]) {
    const found = middles.find(middle => isFree(middle, reach))
    if (found !== undefined) return found
  }
  return y + h / 2
}
