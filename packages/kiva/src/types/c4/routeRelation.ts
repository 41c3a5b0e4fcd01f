// Finds the way of one relation: straight where nothing stands between its ends, else around the elements in between.
import { type Axis, type C4Box, endOf, middleOf, otherAxis, sideOf, sizeOf } from './boxes.ts'
import type { Obstacles } from './obstacles.ts'
import { boxContains, c4OutlineHit, polylineHitsBox } from './outline.ts'
import {
  type C4Route,
  footOf,
  type Insets,
  LEVEL_ROOM,
  legTo,
  loopRoute,
  orthogonalPath,
  type Port,
  routeThrough,
  straightRoute,
  UPRIGHT_ROOM,
} from './route.ts'
import { type C4EdgeTracks, PROBES } from './tracks.ts'

type Line = [sx: number, sy: number, ex: number, ey: number]

/** From the corners of a box to its ports. */
const PORT_MARGIN = 8
const CHANNEL_MARGIN = 6
const LEAST_CHANNEL_STEP = 7
/** Compared with its length, a crossing can't be made up for. */
const CROSSING_COST = 1_000_000

/** Where the middle of a route may run between two boxes, the best place first. */
export function channelCandidates(low: number, high: number): number[] {
  const middle = (low + high) / 2
  const step = Math.max(LEAST_CHANNEL_STEP, (high - low) / 4)
  return PROBES.map(probe => middle + probe * step).filter(
    at => at >= low + CHANNEL_MARGIN && at <= high - CHANNEL_MARGIN,
  )
}

/** The straight line between two boxes, from outline to outline, moved sideways by `offset`. */
export function c4RelationEnds(a: C4Box, b: C4Box, offset: number): Line {
  if (boxContains(a, b)) return nestedEnds(a, b)
  if (boxContains(b, a)) {
    const [x0, y0, x1, y1] = nestedEnds(b, a)
    return [x1, y1, x0, y0]
  }
  const [ax, ay, bx, by] = [middleOf(a, 'x'), middleOf(a, 'y'), middleOf(b, 'x'), middleOf(b, 'y')]
  const sharedMiddle = (axis: Axis) => {
    const [low, high] = [Math.max(a[axis], b[axis]), Math.min(endOf(a, axis), endOf(b, axis))]
    return low < high ? (low + high) / 2 : undefined
  }
  const x = sharedMiddle('x')
  const y = x === undefined ? sharedMiddle('y') : undefined
  let [x0, y0, x1, y1] = [x ?? ax, y ?? ay, x ?? bx, y ?? by]
  const length = Math.hypot(x1 - x0, y1 - y0) || 1
  const [moveX, moveY] = [(-(y1 - y0) / length) * offset, ((x1 - x0) / length) * offset]
  ;[x0, y0, x1, y1] = [x0 + moveX, y0 + moveY, x1 + moveX, y1 + moveY]
  let [hitA, hitB] = [c4OutlineHit(a, x1, y1, x0, y0), c4OutlineHit(b, x0, y0, x1, y1)]
  if (hitA > 1 || hitB > 1) {
    ;[x0, y0, x1, y1] = [ax, ay, bx, by]
    hitA = Math.min(c4OutlineHit(a, x1, y1, x0, y0), 1)
    hitB = Math.min(c4OutlineHit(b, x0, y0, x1, y1), 1)
  }
  return [
    ...([x1 + (x0 - x1) * hitA, y1 + (y0 - y1) * hitA] as const),
    ...([x0 + (x1 - x0) * hitB, y0 + (y1 - y0) * hitB] as const),
  ]
}

/** From the nearest side of a boundary to what stands in it. */
function nestedEnds(outer: C4Box, inner: C4Box): Line {
  const [cx, cy] = [middleOf(inner, 'x'), middleOf(inner, 'y')]
  const sides: [distance: number, x: number, y: number][] = [
    [inner.x - outer.x, outer.x, cy],
    [endOf(outer, 'x') - endOf(inner, 'x'), endOf(outer, 'x'), cy],
    [endOf(outer, 'y') - endOf(inner, 'y'), cx, endOf(outer, 'y')],
    [inner.y - outer.y, cx, outer.y],
  ]
  const [, x, y] = sides.reduce((nearest, side) => (side[0] < nearest[0] ? side : nearest))
  const hit = Math.min(c4OutlineHit(inner, x, y, cx, cy), 1)
  return [x, y, x + (cx - x) * hit, y + (cy - y) * hit]
}

/** Where ways may leave the near or the far side of a box along `axis`, the best place first. */
function placesOn(tracks: C4EdgeTracks, box: C4Box, axis: Axis, far: boolean, lean: number): number[] {
  const across = otherAxis(axis)
  const preferred = middleOf(box, across) + (lean * sizeOf(box, across)) / 4
  const [low, high] = [box[across] + PORT_MARGIN, endOf(box, across) - PORT_MARGIN]
  return tracks.ports(box, sideOf(axis, far), preferred, low, high)
}

/** For a way that comes from `channel`. */
const portAt = (at: number, box: C4Box, axis: Axis, channel: number): Port => ({
  at,
  foot: footOf(box, axis, channel, at),
})

function allFree(points: readonly number[], tracks: C4EdgeTracks): boolean {
  for (let at = 0; at + 4 <= points.length; at += 2) {
    const [x0, y0, x1, y1] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    if (!(x0 === x1 ? tracks.free(true, x0, y0, y1) : tracks.free(false, y0, x0, x1))) return false
  }
  return true
}

/** Through a gap between two boxes that stand askew. Nothing when no way is clear and free. */
export function routeC4Relation(
  a: C4Box,
  b: C4Box,
  obstacles: Obstacles,
  tracks: C4EdgeTracks,
  insets: Insets,
): C4Route | undefined {
  let best: { cost: number; points: number[]; axis: Axis; ports: [Port, Port] } | undefined
  const tryAxis = (axis: Axis) => {
    const forward = middleOf(b, axis) > middleOf(a, axis)
    const [first, second] = forward ? [a, b] : [b, a]
    const channels = channelCandidates(endOf(first, axis), second[axis])
    if (channels.length === 0) return
    const across = otherAxis(axis)
    const lean = Math.sign(middleOf(b, across) - middleOf(a, across))
    const portsOf = (box: C4Box, far: boolean, lean: number) =>
      placesOn(tracks, box, axis, far, lean).map(at => portAt(at, box, axis, channels[0]!))
    const portsB = portsOf(b, !forward, -lean)
    for (const portA of portsOf(a, forward, lean)) {
      // What stands beside a box is mostly in the way to all of them.
      const open = channels.filter(channel => obstacles.routeClearOfShapes(legTo(axis, channel, portA), a, b))
      for (const portB of portsB) {
        /** The same in every channel. */
        const length = Math.abs(portB.foot - portA.foot) + Math.abs(portB.at - portA.at)
        // A way that is longer than the best one costs is none, whatever stands on it.
        if (best && length >= best.cost) continue
        for (const channel of open) {
          const points = routeThrough(axis, channel, portA, portB)
          if (!obstacles.routeClearOfShapes(points, a, b) || !allFree(points, tracks)) continue
          const cost = tracks.crossings(points) * CROSSING_COST + length
          if (best && cost >= best.cost) continue
          best = { cost, points, axis, ports: [portA, portB] }
          return
        }
      }
    }
  }
  tryAxis('x')
  tryAxis('y')
  if (!best) return undefined
  const { points, axis, ports } = best
  const forward = middleOf(b, axis) > middleOf(a, axis)
  tracks.take(points)
  tracks.claim(a, sideOf(axis, forward), ports[0].at)
  tracks.claim(b, sideOf(axis, !forward), ports[1].at)
  return orthogonalPath(points, insets, { room: axis === 'x' ? UPRIGHT_ROOM : LEVEL_ROOM })
}

/** Without `obstacles` it runs straight, whatever stands in its way. */
export function c4RelationPath(
  a: C4Box,
  b: C4Box,
  offset: number,
  obstacles: Obstacles | undefined,
  tracks: C4EdgeTracks,
  insets: Insets,
): C4Route {
  if (a === b) return loopRoute(a, insets)
  const line = c4RelationEnds(a, b, offset)
  const [sx, sy, ex, ey] = line
  const isAligned = sx === ex || sy === ey
  const isNested = boxContains(a, b) || boxContains(b, a)
  if (obstacles && !isNested && !obstacles.routeClearOfShapes(line, a, b)) {
    if (isAligned) return detour(a, b, line, obstacles, tracks, insets)
    const route = routeC4Relation(a, b, obstacles, tracks, insets)
    if (route) return route
    tracks.squeezed++
  }
  if (isAligned) tracks.take(line)
  return straightRoute(line, insets, offset !== 0)
}

const FIRST_DETOUR = 20
const DETOUR_STEP = 7
const DETOURS = 5
const DETOUR_CROSSING_COST = 8
const DETOUR_LEAN = 30

interface Detour {
  points: number[]
  ports: [Port, Port]
  /** Which channel it took; `DETOURS` when none was free. */
  step: number
}

/** Beside the elements that stand on a level or upright line. */
function detour(
  a: C4Box,
  b: C4Box,
  line: Line,
  obstacles: Obstacles,
  tracks: C4EdgeTracks,
  insets: Insets,
): C4Route {
  const [sx, sy, ex, ey] = line
  const isUpright = sx === ex
  const along: Axis = isUpright ? 'y' : 'x'
  const across = otherAxis(along)
  const others = obstacles.boxes.filter(box => box !== a && box !== b)
  const inTheWay = others.filter(({ x, y, w, h }) => polylineHitsBox(line, x, y, x + w, y + h))
  const low = Math.min(a[along], b[along])
  const high = Math.max(endOf(a, along), endOf(b, along))
  const beside = others.filter(box => box[along] < high && endOf(box, along) > low)
  const heading = Math.sign(middleOf(b, along) - middleOf(a, along))

  /** How far all that must be passed reaches, to the right of an upright line or below a level one when `far`. */
  const extent = (far: boolean) =>
    [a, b, ...inTheWay].reduce(
      (most, box) => (far ? Math.max(most, endOf(box, across)) : Math.min(most, box[across])),
      far ? Number.NEGATIVE_INFINITY : Number.POSITIVE_INFINITY,
    )
  const isClear = (far: boolean) => {
    const edge = extent(far)
    return !beside.some(box => (far ? endOf(box, across) > edge : box[across] < edge))
  }
  const around = (far: boolean): Detour => {
    const edge = extent(far)
    const channelAt = (step: number) => edge + (far ? 1 : -1) * (FIRST_DETOUR + DETOUR_STEP * step)
    const portOf = (box: C4Box, lean: number) =>
      portAt(placesOn(tracks, box, across, far, lean)[0]!, box, across, channelAt(0))
    const ports: Detour['ports'] = [portOf(a, heading), portOf(b, -heading)]
    let fallback: number[] | undefined
    let first: number[] | undefined
    for (let step = 0; step < DETOURS; step++) {
      const channel = channelAt(step)
      const points = routeThrough(across, channel, ...ports)
      first ??= points
      if (!obstacles.routeClearOfShapes(points, a, b)) continue
      if (tracks.free(isUpright, channel, ports[0].at, ports[1].at)) return { points, ports, step }
      fallback = points
    }
    return { points: fallback ?? first!, ports, step: DETOURS }
  }
  const scoreOf = ({ points, step }: Detour) => tracks.crossings(points) * DETOUR_CROSSING_COST + step

  let far = isUpright ? ey > sy : ex < sx
  let found: Detour
  if (isClear(far) !== isClear(!far)) {
    if (!isClear(far)) far = !far
    found = around(far)
  } else {
    found = around(far)
    const other = around(!far)
    if (scoreOf(other) < scoreOf(found)) {
      found = other
      far = !far
    }
  }
  if (found.step === DETOURS) tracks.squeezed++
  tracks.take(found.points)
  tracks.claim(a, sideOf(across, far), found.ports[0].at)
  tracks.claim(b, sideOf(across, far), found.ports[1].at)
  const beyond = isUpright
    ? { nx: far ? 1 : -1, lean: DETOUR_LEAN, room: UPRIGHT_ROOM }
    : { room: LEVEL_ROOM }
  return orthogonalPath(found.points, insets, beyond)
}
