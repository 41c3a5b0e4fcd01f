// Creates the route of an edge from one port to another. It consists of horizontal and vertical segments, and leaves
// each box on the side that the edge names.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import type { ArchitectureBounds } from './layoutArchitecture.ts'

export interface ArchitecturePort {
  x: number
  y: number
  /** Direction away from the box. */
  dx: number
  dy: number
  /** The route may only turn outside of this area. */
  box: ArchitectureBounds
  /** Distance from the port to the tip of an arrowhead. Greater than 0 only for ports of junctions. */
  gap: number
  /** Whether the port is on the border of a junction's group. If so, the line continues to the junction. */
  wire: boolean
  /**
   * The only distance by which rerouting may move this port along its side. It keeps edges with and without an
   * arrowhead apart.
   */
  allowedShift?: number
}

/** The coordinates of all points: `[x1, y1, x2, y2, …]`. */
export type FlatXyRoute = readonly number[]

const STUB_LENGTH = 12
const CORNER_RADIUS = 6
const TOLERANCE = 0.01

const isSame = (a: number, b: number) => Math.abs(a - b) < TOLERANCE

export function connectPorts(startPort: ArchitecturePort, endPort: ArchitecturePort): FlatXyRoute {
  const isHorizontal = startPort.dx !== 0
  const [startStubX, startStubY] = endOfStub(startPort)
  const [endStubX, endStubY] = endOfStub(endPort)
  // One port is horizontal, the other vertical. A single corner is enough if it is in front of both ports.
  if (isHorizontal !== (endPort.dx !== 0)) {
    const [x, y] = isHorizontal ? [endPort.x, startPort.y] : [startPort.x, endPort.y]
    const isAhead = (port: ArchitecturePort) => (x - port.x) * port.dx + (y - port.y) * port.dy > 0
    if (isAhead(startPort) && isAhead(endPort)) return [startPort.x, startPort.y, x, y, endPort.x, endPort.y]
    return [
      startPort.x,
      startPort.y,
      startStubX,
      startStubY,
      ...(isHorizontal ? [startStubX, endStubY] : [endStubX, startStubY]),
      endStubX,
      endStubY,
      endPort.x,
      endPort.y,
    ]
  }
  const offset = Math.abs(isHorizontal ? endPort.y - startPort.y : endPort.x - startPort.x)
  const hasSameDirection = startPort.dx === endPort.dx && startPort.dy === endPort.dy
  /**
   * Returns a route with three segments. `at` is the position of the middle segment: its x coordinate if the route
   * starts horizontally, otherwise its y coordinate.
   */
  const routeVia = (at: number) =>
    isHorizontal
      ? [startPort.x, startPort.y, at, startPort.y, at, endPort.y, endPort.x, endPort.y]
      : [startPort.x, startPort.y, startPort.x, at, endPort.x, at, endPort.x, endPort.y]
  if (hasSameDirection) {
    if (offset >= 1) {
      const [a, b] = isHorizontal ? [startStubX, endStubX] : [startStubY, endStubY]
      return routeVia(startPort.dx + startPort.dy > 0 ? Math.max(a, b) : Math.min(a, b))
    }
  } else if ((endPort.x - startPort.x) * startPort.dx + (endPort.y - startPort.y) * startPort.dy > 0) {
    if (offset < 0.5) return [startPort.x, startPort.y, endPort.x, endPort.y]
    const [first, second] = startPort.dx + startPort.dy > 0 ? [startPort, endPort] : [endPort, startPort]
    const [a, b] = isHorizontal ? [first.box.right, second.box.left] : [first.box.bottom, second.box.top]
    const between = isHorizontal ? (startPort.x + endPort.x) / 2 : (startPort.y + endPort.y) / 2
    return routeVia(a < b ? (a + b) / 2 : between)
  }
  // Otherwise, leave both boxes first, and then run between or around them.
  if (isHorizontal) {
    const y = detourPosition(startPort.box.top, startPort.box.bottom, endPort.box.top, endPort.box.bottom)
    return [
      startPort.x,
      startPort.y,
      startStubX,
      startStubY,
      startStubX,
      y,
      endStubX,
      y,
      endStubX,
      endStubY,
      endPort.x,
      endPort.y,
    ]
  }
  const x = detourPosition(startPort.box.left, startPort.box.right, endPort.box.left, endPort.box.right)
  return [
    startPort.x,
    startPort.y,
    startStubX,
    startStubY,
    x,
    startStubY,
    x,
    endStubY,
    endStubX,
    endStubY,
    endPort.x,
    endPort.y,
  ]
}

/**
 * Returns the first point at which the route may turn. This point is beyond the service's name, because no line may
 * cross a name.
 */
function endOfStub({ x, y, dx, dy, box }: ArchitecturePort): readonly [number, number] {
  const toEdge = dx === 0 ? 0 : Math.max(0, dx > 0 ? box.right - x : x - box.left)
  return [x + (STUB_LENGTH + toEdge) * dx, y + STUB_LENGTH * dy]
}

/** Returns a position between two boxes if there is enough space, otherwise a position beyond both boxes. */
function detourPosition(pStart: number, pEnd: number, qStart: number, qEnd: number): number {
  if (pEnd + STUB_LENGTH <= qStart) return (pEnd + qStart) / 2
  if (qEnd + STUB_LENGTH <= pStart) return (qEnd + pStart) / 2
  return Math.max(pEnd, qEnd) + STUB_LENGTH
}

/** Removes duplicate points, and points in the middle of a straight line. */
export function mergeCollinearPoints(route: FlatXyRoute): number[] {
  const merged = route.slice(0, 2)
  for (let at = 2; at < route.length; at += 2) {
    const [x, y] = [route[at]!, route[at + 1]!]
    const [lastX, lastY, beforeX, beforeY] = [
      merged.at(-2)!,
      merged.at(-1)!,
      merged.at(-4) ?? Number.NaN,
      merged.at(-3) ?? Number.NaN,
    ]
    const [sameX, sameY] = [isSame(x, lastX), isSame(y, lastY)]
    if (sameX && sameY) continue
    if ((sameX && isSame(beforeX, lastX)) || (sameY && isSame(beforeY, lastY))) merged.splice(-2)
    merged.push(x, y)
  }
  return merged
}

/** Distance between a segment and a group border that is parallel to it. */
const BORDER_DISTANCE = 10

/** Moves segments off the borders of groups if possible. On a border, a segment would look like a part of the group. */
export function moveRouteOffGroupBorders(
  route: FlatXyRoute,
  groups: readonly ArchitectureBounds[],
): FlatXyRoute {
  const moved = [...route]
  for (let at = 2; at + 5 < moved.length; at += 2) {
    const isHorizontal = isSame(moved[at + 1]!, moved[at + 3]!)
    const [across, along] = isHorizontal ? [at + 1, at] : [at, at + 1]
    const position = moved[across]!
    const border = findBorder(position, isHorizontal, moved[along]!, moved[along + 2]!, groups)
    if (border === undefined) continue
    const [from, to] = [moved[across - 2]!, moved[across + 4]!]
    const [low, high] = [Math.min(from, to) + BORDER_DISTANCE, Math.max(from, to) - BORDER_DISTANCE]
    const side = position <= border ? 1 : -1
    const freePosition = [border - side * BORDER_DISTANCE, border + side * BORDER_DISTANCE].find(
      each => each >= low && each <= high,
    )
    if (freePosition === undefined) continue
    moved[across] = freePosition
    moved[across + 2] = freePosition
  }
  return moved
}

function findBorder(
  position: number,
  isHorizontal: boolean,
  from: number,
  to: number,
  groups: readonly ArchitectureBounds[],
): number | undefined {
  const start = Math.min(from, to)
  const end = Math.max(from, to)
  for (const { left, top, right, bottom } of groups) {
    if (isHorizontal ? left >= end || right <= start : top >= end || bottom <= start) continue
    if (Math.abs((isHorizontal ? top : left) - position) < BORDER_DISTANCE / 2)
      return isHorizontal ? top : left
    if (Math.abs((isHorizontal ? bottom : right) - position) < BORDER_DISTANCE / 2)
      return isHorizontal ? bottom : right
  }
  return undefined
}

/**
 * Returns the SVG path of a route, with rounded corners. The insets shorten both ends to leave space for arrowheads.
 */
export function roundedRoutePath(route: FlatXyRoute, startInset: number, endInset: number): string {
  const points = [...route]
  const end = points.length - 2
  shorten(points, 0, 2, startInset)
  shorten(points, end, end - 2, endInset)
  let d = formatSvgNumbers`M${points[0]!},${points[1]!}`
  for (let at = 2; at < end; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    const inX = x - points[at - 2]!
    const inY = y - points[at - 1]!
    const outX = points[at + 2]! - x
    const outY = points[at + 3]! - y
    const inLength = Math.sqrt(inX * inX + inY * inY)
    const outLength = Math.sqrt(outX * outX + outY * outY)
    const radius = Math.min(CORNER_RADIUS, inLength / 2, outLength / 2)
    if (radius < 0.5) d += formatSvgNumbers`L${x},${y}`
    else {
      const before = radius / inLength
      const after = radius / outLength
      d += formatSvgNumbers`L${x - inX * before},${y - inY * before}Q${x},${y} ${x + outX * after},${y + outY * after}`
    }
  }
  return d + formatSvgNumbers`L${points[end]!},${points[end + 1]!}`
}

function shorten(points: number[], from: number, to: number, inset: number): void {
  const dx = points[to]! - points[from]!
  const dy = points[to + 1]! - points[from + 1]!
  const length = Math.sqrt(dx * dx + dy * dy)
  const amount = Math.min(inset, Math.max(0, length - 1))
  if (length <= 0 || amount <= 0) return
  points[from]! += (dx / length) * amount
  points[from + 1]! += (dy / length) * amount
}
