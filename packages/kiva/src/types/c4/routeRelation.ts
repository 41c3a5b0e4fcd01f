// Routes a single relation: a straight line if nothing is in the way, otherwise a route around the elements between its
// ends.
import {
  type Axis,
  boxSideIndexOnAxis,
  type C4Box,
  centerAlongAxis,
  endAlongAxis,
  perpendicularAxis,
  sizeAlongAxis,
} from './boxes.ts'
import { boxContains, c4OutlineHit, polylineHitsBox } from './boxIntersections.ts'
import {
  type ArrowheadInsets,
  type C4RelationPort,
  type C4Route,
  firstRouteSegment,
  MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
  MAX_VERTICAL_EDGE_LABEL_WIDTH,
  orthogonalPath,
  outlineCoordinateFromChannel,
  routeThroughChannel,
  selfLoopRoute,
  straightRoute,
} from './edgeRoute.ts'
import type { C4RouteObstacles } from './obstacles.ts'
import { type C4EdgeTracks, ROUTE_OFFSETS_TO_TRY } from './occupiedRoutes.ts'

type Line = [sx: number, sy: number, ex: number, ey: number]

/** Minimum distance between the corners of a box and its ports. */
const PORT_MARGIN = 8
const CHANNEL_MARGIN = 6
const MIN_CHANNEL_STEP = 7
/**
 * Cost of crossing another relation. If there is a route along both axes, the one with fewer crossings wins, however
 * long it is.
 */
const CROSSING_COST = 1_000_000

/**
 * Returns positions for the middle segment of a route between two boxes, the best one first. Returns none if the gap is
 * too narrow.
 */
export function channelCandidates(firstBoxEnd: number, secondBoxStart: number): number[] {
  const middle = (firstBoxEnd + secondBoxStart) / 2
  const step = Math.max(MIN_CHANNEL_STEP, (secondBoxStart - firstBoxEnd) / 4)
  return ROUTE_OFFSETS_TO_TRY.map(probe => middle + probe * step).filter(
    at => at >= firstBoxEnd + CHANNEL_MARGIN && at <= secondBoxStart - CHANNEL_MARGIN,
  )
}

/**
 * Returns the straight line between the outlines of two boxes, moved sideways by `sidewaysOffset`. If one box contains
 * the other, the line isn't moved.
 */
export function c4RelationEnds(fromBox: C4Box, toBox: C4Box, sidewaysOffset: number): Line {
  if (boxContains(fromBox, toBox)) return nestedEnds(fromBox, toBox)
  if (boxContains(toBox, fromBox)) {
    const [x0, y0, x1, y1] = nestedEnds(toBox, fromBox)
    return [x1, y1, x0, y0]
  }
  const [ax, ay, bx, by] = [
    centerAlongAxis(fromBox, 'x'),
    centerAlongAxis(fromBox, 'y'),
    centerAlongAxis(toBox, 'x'),
    centerAlongAxis(toBox, 'y'),
  ]
  const sharedMiddle = (axis: Axis) => {
    const [low, high] = [
      Math.max(fromBox[axis], toBox[axis]),
      Math.min(endAlongAxis(fromBox, axis), endAlongAxis(toBox, axis)),
    ]
    return low < high ? (low + high) / 2 : undefined
  }
  const x = sharedMiddle('x')
  const y = x === undefined ? sharedMiddle('y') : undefined
  let [x0, y0, x1, y1] = [x ?? ax, y ?? ay, x ?? bx, y ?? by]
  const length = Math.hypot(x1 - x0, y1 - y0) || 1
  const [moveX, moveY] = [(-(y1 - y0) / length) * sidewaysOffset, ((x1 - x0) / length) * sidewaysOffset]
  ;[x0, y0, x1, y1] = [x0 + moveX, y0 + moveY, x1 + moveX, y1 + moveY]
  let [hitA, hitB] = [c4OutlineHit(fromBox, x1, y1, x0, y0), c4OutlineHit(toBox, x0, y0, x1, y1)]
  // If the moved line misses a box, connect the centers instead.
  if (hitA > 1 || hitB > 1) {
    ;[x0, y0, x1, y1] = [ax, ay, bx, by]
    hitA = Math.min(c4OutlineHit(fromBox, x1, y1, x0, y0), 1)
    hitB = Math.min(c4OutlineHit(toBox, x0, y0, x1, y1), 1)
  }
  return [
    ...([x1 + (x0 - x1) * hitA, y1 + (y0 - y1) * hitA] as const),
    ...([x0 + (x1 - x0) * hitB, y0 + (y1 - y0) * hitB] as const),
  ]
}

/** Returns a line from the nearest side of a boundary to a box inside it. */
function nestedEnds(outer: C4Box, inner: C4Box): Line {
  const [cx, cy] = [centerAlongAxis(inner, 'x'), centerAlongAxis(inner, 'y')]
  const sides: [distance: number, x: number, y: number][] = [
    [inner.x - outer.x, outer.x, cy],
    [endAlongAxis(outer, 'x') - endAlongAxis(inner, 'x'), endAlongAxis(outer, 'x'), cy],
    [endAlongAxis(outer, 'y') - endAlongAxis(inner, 'y'), cx, endAlongAxis(outer, 'y')],
    [inner.y - outer.y, cx, outer.y],
  ]
  const [, x, y] = sides.reduce((nearest, side) => (side[0] < nearest[0] ? side : nearest))
  const hit = Math.min(c4OutlineHit(inner, x, y, cx, cy), 1)
  return [x, y, x + (cx - x) * hit, y + (cy - y) * hit]
}

/**
 * Returns positions where routes may leave one side of a box, the best one first. `axis` and `isFar` select the side.
 * `lean` moves the best position towards the start (-1) or the end (1) of the side.
 */
function portPositions(tracks: C4EdgeTracks, box: C4Box, axis: Axis, isFar: boolean, lean: number): number[] {
  const across = perpendicularAxis(axis)
  const preferred = centerAlongAxis(box, across) + (lean * sizeAlongAxis(box, across)) / 4
  const [low, high] = [box[across] + PORT_MARGIN, endAlongAxis(box, across) - PORT_MARGIN]
  return tracks.ports(box, boxSideIndexOnAxis(axis, isFar), preferred, low, high)
}

/** Creates a port for a route whose middle segment runs at the coordinate `channel`. */
const createPort = (at: number, box: C4Box, axis: Axis, channel: number): C4RelationPort => ({
  at,
  outlinePosition: outlineCoordinateFromChannel(box, axis, channel, at),
})

function isRouteFree(points: readonly number[], tracks: C4EdgeTracks): boolean {
  for (let at = 0; at + 4 <= points.length; at += 2) {
    const [x0, y0, x1, y1] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    if (!(x0 === x1 ? tracks.free(true, x0, y0, y1) : tracks.free(false, y0, x0, x1))) return false
  }
  return true
}

/**
 * Routes a relation between two boxes that are diagonal to each other. The route has three segments, with the middle
 * one in the gap between the boxes. Returns undefined if no such route is free.
 */
export function routeC4Relation(
  a: C4Box,
  b: C4Box,
  obstacles: C4RouteObstacles,
  tracks: C4EdgeTracks,
  insets: ArrowheadInsets,
): C4Route | undefined {
  let best:
    | { cost: number; points: number[]; axis: Axis; ports: [C4RelationPort, C4RelationPort] }
    | undefined
  /** Searches the gap between the boxes on this axis, and stops at the first free route that costs less than `best`. */
  const tryAxis = (axis: Axis) => {
    const forward = centerAlongAxis(b, axis) > centerAlongAxis(a, axis)
    const [first, second] = forward ? [a, b] : [b, a]
    const channels = channelCandidates(endAlongAxis(first, axis), second[axis])
    if (channels.length === 0) return
    const across = perpendicularAxis(axis)
    const lean = Math.sign(centerAlongAxis(b, across) - centerAlongAxis(a, across))
    const portsOf = (box: C4Box, far: boolean, lean: number) =>
      portPositions(tracks, box, axis, far, lean).map(at => createPort(at, box, axis, channels[0]!))
    const portsB = portsOf(b, !forward, -lean)
    for (const portA of portsOf(a, forward, lean)) {
      // Check the first segment separately: an element next to the box usually blocks it for all positions of the
      // middle segment.
      const openChannels = channels.filter(channel =>
        obstacles.routeClearOfShapes(firstRouteSegment(axis, channel, portA), a, b),
      )
      for (const portB of portsB) {
        /** The length is the same for all positions of the middle segment. */
        const length = Math.abs(portB.outlinePosition - portA.outlinePosition) + Math.abs(portB.at - portA.at)
        // If the length alone costs more than the best route so far, the other costs don't matter.
        if (best && length >= best.cost) continue
        for (const channel of openChannels) {
          const points = routeThroughChannel(axis, channel, portA, portB)
          if (!obstacles.routeClearOfShapes(points, a, b) || !isRouteFree(points, tracks)) continue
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
  const forward = centerAlongAxis(b, axis) > centerAlongAxis(a, axis)
  tracks.take(points)
  tracks.claim(a, boxSideIndexOnAxis(axis, forward), ports[0].at)
  tracks.claim(b, boxSideIndexOnAxis(axis, !forward), ports[1].at)
  return orthogonalPath(points, insets, {
    room: axis === 'x' ? MAX_VERTICAL_EDGE_LABEL_WIDTH : MAX_HORIZONTAL_EDGE_LABEL_WIDTH,
  })
}

/**
 * Routes a relation. `offset` moves a straight line sideways, next to another relation between the same elements.
 * Without `obstacles`, the line is straight even if elements are in the way. `hasTechnology` makes room for a label
 * with a second line.
 */
export function c4RelationPath(
  a: C4Box,
  b: C4Box,
  offset: number,
  obstacles: C4RouteObstacles | undefined,
  tracks: C4EdgeTracks,
  insets: ArrowheadInsets,
  hasTechnology = false,
): C4Route {
  if (a === b) return selfLoopRoute(a, insets)
  const line = c4RelationEnds(a, b, offset)
  const [sx, sy, ex, ey] = line
  const isAligned = sx === ex || sy === ey
  const isNested = boxContains(a, b) || boxContains(b, a)
  if (obstacles && !isNested && !obstacles.routeClearOfShapes(line, a, b)) {
    if (isAligned) return routeDetour(a, b, line, obstacles, tracks, insets, hasTechnology)
    const route = routeC4Relation(a, b, obstacles, tracks, insets)
    if (route) return route
    tracks.squeezed++
  }
  if (isAligned) tracks.take(line)
  return straightRoute(line, insets, offset !== 0)
}

const FIRST_DETOUR_DISTANCE = 20
/** The distance of horizontal detours whose label has a second line. It would otherwise touch the elements. */
const FIRST_DETOUR_DISTANCE_WITH_TECHNOLOGY = 22
const DETOUR_STEP = 7
const MAX_DETOURS = 5
/** A crossing counts as much as a detour that is farther out by this many steps. */
const DETOUR_CROSSING_COST = 8
/** Maximum distance by which a label moves off a vertical detour. */
const DETOUR_LEAN = 30

interface Detour {
  points: number[]
  ports: [C4RelationPort, C4RelationPort]
  /** How many positions for the middle segment were tried before one was free, or `MAX_DETOURS` if none was free. */
  step: number
}

/** Routes a relation around the elements that block its straight line, which is horizontal or vertical. */
function routeDetour(
  a: C4Box,
  b: C4Box,
  line: Line,
  obstacles: C4RouteObstacles,
  tracks: C4EdgeTracks,
  insets: ArrowheadInsets,
  hasTechnology: boolean,
): C4Route {
  const [sx, sy, ex, ey] = line
  const isVertical = sx === ex
  const firstDistance =
    hasTechnology && !isVertical ? FIRST_DETOUR_DISTANCE_WITH_TECHNOLOGY : FIRST_DETOUR_DISTANCE
  const along: Axis = isVertical ? 'y' : 'x'
  const across = perpendicularAxis(along)
  const others = obstacles.boxes.filter(box => box !== a && box !== b)
  const blockers = others.filter(({ x, y, w, h }) => polylineHitsBox(line, x, y, x + w, y + h))
  const low = Math.min(a[along], b[along])
  const high = Math.max(endAlongAxis(a, along), endAlongAxis(b, along))
  const nearby = others.filter(box => box[along] < high && endAlongAxis(box, along) > low)
  const direction = Math.sign(centerAlongAxis(b, along) - centerAlongAxis(a, along))

  /**
   * Returns how far the detour has to go to pass all elements: the coordinate of their right or bottom edge if `far` is
   * set, otherwise of their left or top edge.
   */
  const extent = (far: boolean) =>
    [a, b, ...blockers].reduce(
      (edge, box) => (far ? Math.max(edge, endAlongAxis(box, across)) : Math.min(edge, box[across])),
      far ? Number.NEGATIVE_INFINITY : Number.POSITIVE_INFINITY,
    )
  const isClear = (far: boolean) => {
    const edge = extent(far)
    return !nearby.some(box => (far ? endAlongAxis(box, across) > edge : box[across] < edge))
  }
  const findDetour = (far: boolean): Detour => {
    const edge = extent(far)
    const channelAt = (step: number) => edge + (far ? 1 : -1) * (firstDistance + DETOUR_STEP * step)
    const portOf = (box: C4Box, lean: number) =>
      createPort(portPositions(tracks, box, across, far, lean)[0]!, box, across, channelAt(0))
    const ports: Detour['ports'] = [portOf(a, direction), portOf(b, -direction)]
    let fallback: number[] | undefined
    let first: number[] | undefined
    for (let step = 0; step < MAX_DETOURS; step++) {
      const channel = channelAt(step)
      const points = routeThroughChannel(across, channel, ...ports)
      first ??= points
      if (!obstacles.routeClearOfShapes(points, a, b)) continue
      if (tracks.free(isVertical, channel, ports[0].at, ports[1].at)) return { points, ports, step }
      fallback = points
    }
    return { points: fallback ?? first!, ports, step: MAX_DETOURS }
  }
  const scoreOf = ({ points, step }: Detour) => tracks.crossings(points) * DETOUR_CROSSING_COST + step

  let far = isVertical ? ey > sy : ex < sx
  let best: Detour
  if (isClear(far) !== isClear(!far)) {
    if (!isClear(far)) far = !far
    best = findDetour(far)
  } else {
    best = findDetour(far)
    const other = findDetour(!far)
    if (scoreOf(other) < scoreOf(best)) {
      best = other
      far = !far
    }
  }
  if (best.step === MAX_DETOURS) tracks.squeezed++
  tracks.take(best.points)
  tracks.claim(a, boxSideIndexOnAxis(across, far), best.ports[0].at)
  tracks.claim(b, boxSideIndexOnAxis(across, far), best.ports[1].at)
  const labelOptions = isVertical
    ? { nx: far ? 1 : -1, lean: DETOUR_LEAN, room: MAX_VERTICAL_EDGE_LABEL_WIDTH }
    : { room: MAX_HORIZONTAL_EDGE_LABEL_WIDTH }
  return orthogonalPath(best.points, insets, labelOptions)
}
