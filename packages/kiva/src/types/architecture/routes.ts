// The way of an edge from one port to another: level and upright legs, out of each box on the side that the edge names.
import { formatSvgNumbers } from '../../shapes/outlines.ts'
import type { ArchitectureBounds } from './layoutArchitecture.ts'

export interface ArchitecturePort {
  x: number
  y: number
  /** Away from the box. */
  dx: number
  dy: number
  /** What the route has to leave. */
  box: ArchitectureBounds
  /** From the port to the tip of an arrow. */
  gap: number
  /** A junction's port on its group's border: the line runs on to the junction. */
  wire: boolean
  /** Where others end that don't end alike, it may only move away from these, and so far. */
  allowedShift?: number
}

/** Coordinates, x and y in turn. */
export type RouteCoordinates = readonly number[]

const STUB_LENGTH = 12
const CORNER_RADIUS = 6
const TOLERANCE = 0.01

const isSame = (a: number, b: number) => Math.abs(a - b) < TOLERANCE

export function connectPorts(startPort: ArchitecturePort, endPort: ArchitecturePort): RouteCoordinates {
  const isHorizontal = startPort.dx !== 0
  const [px, py] = endOfStub(startPort)
  const [qx, qy] = endOfStub(endPort)
  if (isHorizontal !== (endPort.dx !== 0)) {
    const [x, y] = isHorizontal ? [endPort.x, startPort.y] : [startPort.x, endPort.y]
    const isAhead = (port: ArchitecturePort) => (x - port.x) * port.dx + (y - port.y) * port.dy > 0
    if (isAhead(startPort) && isAhead(endPort)) return [startPort.x, startPort.y, x, y, endPort.x, endPort.y]
    return [
      startPort.x,
      startPort.y,
      px,
      py,
      ...(isHorizontal ? [px, qy] : [qx, py]),
      qx,
      qy,
      endPort.x,
      endPort.y,
    ]
  }
  const offset = Math.abs(isHorizontal ? endPort.y - startPort.y : endPort.x - startPort.x)
  const hasSameDirection = startPort.dx === endPort.dx && startPort.dy === endPort.dy
  /** Two legs that a third one joins at `at`. */
  const routeVia = (at: number) =>
    isHorizontal
      ? [startPort.x, startPort.y, at, startPort.y, at, endPort.y, endPort.x, endPort.y]
      : [startPort.x, startPort.y, startPort.x, at, endPort.x, at, endPort.x, endPort.y]
  if (hasSameDirection) {
    if (offset >= 1) {
      const [a, b] = isHorizontal ? [px, qx] : [py, qy]
      return routeVia(startPort.dx + startPort.dy > 0 ? Math.max(a, b) : Math.min(a, b))
    }
  } else if ((endPort.x - startPort.x) * startPort.dx + (endPort.y - startPort.y) * startPort.dy > 0) {
    if (offset < 0.5) return [startPort.x, startPort.y, endPort.x, endPort.y]
    const [first, second] = startPort.dx + startPort.dy > 0 ? [startPort, endPort] : [endPort, startPort]
    const [a, b] = isHorizontal ? [first.box.right, second.box.left] : [first.box.bottom, second.box.top]
    const between = isHorizontal ? (startPort.x + endPort.x) / 2 : (startPort.y + endPort.y) / 2
    return routeVia(a < b ? (a + b) / 2 : between)
  }
  if (isHorizontal) {
    const y = detourPosition(startPort.box.top, startPort.box.bottom, endPort.box.top, endPort.box.bottom)
    return [startPort.x, startPort.y, px, py, px, y, qx, y, qx, qy, endPort.x, endPort.y]
  }
  const x = detourPosition(startPort.box.left, startPort.box.right, endPort.box.left, endPort.box.right)
  return [startPort.x, startPort.y, px, py, x, py, x, qy, qx, qy, endPort.x, endPort.y]
}

/** Where a route may turn. A name may be wider than the icon above it, and no line runs through names. */
function endOfStub({ x, y, dx, dy, box }: ArchitecturePort): readonly [number, number] {
  const toEdge = dx === 0 ? 0 : Math.max(0, dx > 0 ? box.right - x : x - box.left)
  return [x + (STUB_LENGTH + toEdge) * dx, y + STUB_LENGTH * dy]
}

/** Between two boxes where they leave room, else behind both. */
function detourPosition(pStart: number, pEnd: number, qStart: number, qEnd: number): number {
  if (pEnd + STUB_LENGTH <= qStart) return (pEnd + qStart) / 2
  if (qEnd + STUB_LENGTH <= pStart) return (qEnd + pStart) / 2
  return Math.max(pEnd, qEnd) + STUB_LENGTH
}

/** Without points that are there already or lie on a straight run. */
export function mergeCollinearPoints(route: RouteCoordinates): number[] {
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

/** How far a leg keeps from a border that it runs along. */
const BORDER_DISTANCE = 10

/** A leg that runs along the border of a group would look like a part of it, so it moves aside where it can. */
export function moveRouteOffGroupBorders(
  route: RouteCoordinates,
  groups: readonly ArchitectureBounds[],
): RouteCoordinates {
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

/** The insets leave room for arrow heads. */
export function roundedRoutePath(route: RouteCoordinates, startInset: number, endInset: number): string {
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
    const into = Math.sqrt(inX * inX + inY * inY)
    const out = Math.sqrt(outX * outX + outY * outY)
    const radius = Math.min(CORNER_RADIUS, into / 2, out / 2)
    if (radius < 0.5) d += formatSvgNumbers`L${x},${y}`
    else {
      const before = radius / into
      const after = radius / out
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
