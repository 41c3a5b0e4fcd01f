// The way of an edge from one port to another: level and upright legs, out of each box on the side that the edge names.
import { path } from '../../shapes/outlines.ts'
import type { Box } from './layoutArchitecture.ts'

export interface ArchitecturePort {
  x: number
  y: number
  /** Away from the box. */
  dx: number
  dy: number
  /** What the route has to leave. */
  box: Box
  /** From the port to the tip of an arrow. */
  gap: number
  /** A junction's port on its group's border: the line runs on to the junction. */
  wire: boolean
  /** Where others end that don't end alike, it may only move away from these, and so far. */
  parted?: number
}

/** Coordinates, x and y in turn. */
export type Route = readonly number[]

const STUB = 12
const RADIUS = 6
const SAME = 0.01

const same = (a: number, b: number) => Math.abs(a - b) < SAME

export function connectPorts(p: ArchitecturePort, q: ArchitecturePort): Route {
  const isLevel = p.dx !== 0
  const [px, py] = endOfStub(p)
  const [qx, qy] = endOfStub(q)
  if (isLevel !== (q.dx !== 0)) {
    const [x, y] = isLevel ? [q.x, p.y] : [p.x, q.y]
    const isAhead = (port: ArchitecturePort) => (x - port.x) * port.dx + (y - port.y) * port.dy > 0
    if (isAhead(p) && isAhead(q)) return [p.x, p.y, x, y, q.x, q.y]
    return [p.x, p.y, px, py, ...(isLevel ? [px, qy] : [qx, py]), qx, qy, q.x, q.y]
  }
  const offset = Math.abs(isLevel ? q.y - p.y : q.x - p.x)
  const facesSameWay = p.dx === q.dx && p.dy === q.dy
  /** Two legs that a third one joins at `at`. */
  const across = (at: number) =>
    isLevel ? [p.x, p.y, at, p.y, at, q.y, q.x, q.y] : [p.x, p.y, p.x, at, q.x, at, q.x, q.y]
  if (facesSameWay) {
    if (offset >= 1) {
      const [a, b] = isLevel ? [px, qx] : [py, qy]
      return across(p.dx + p.dy > 0 ? Math.max(a, b) : Math.min(a, b))
    }
  } else if ((q.x - p.x) * p.dx + (q.y - p.y) * p.dy > 0) {
    if (offset < 0.5) return [p.x, p.y, q.x, q.y]
    const [first, second] = p.dx + p.dy > 0 ? [p, q] : [q, p]
    const [a, b] = isLevel ? [first.box.right, second.box.left] : [first.box.bottom, second.box.top]
    const between = isLevel ? (p.x + q.x) / 2 : (p.y + q.y) / 2
    return across(a < b ? (a + b) / 2 : between)
  }
  if (isLevel) {
    const y = detour(p.box.top, p.box.bottom, q.box.top, q.box.bottom)
    return [p.x, p.y, px, py, px, y, qx, y, qx, qy, q.x, q.y]
  }
  const x = detour(p.box.left, p.box.right, q.box.left, q.box.right)
  return [p.x, p.y, px, py, x, py, x, qy, qx, qy, q.x, q.y]
}

/** Where a route may turn. A name may be wider than the icon above it, and no line runs through names. */
function endOfStub({ x, y, dx, dy, box }: ArchitecturePort): readonly [number, number] {
  const toEdge = dx === 0 ? 0 : Math.max(0, dx > 0 ? box.right - x : x - box.left)
  return [x + (STUB + toEdge) * dx, y + STUB * dy]
}

/** Between two boxes where they leave room, else behind both. */
function detour(pStart: number, pEnd: number, qStart: number, qEnd: number): number {
  if (pEnd + STUB <= qStart) return (pEnd + qStart) / 2
  if (qEnd + STUB <= pStart) return (qEnd + pStart) / 2
  return Math.max(pEnd, qEnd) + STUB
}

/** Without points that are there already or lie on a straight run. */
export function mergeCollinearPoints(route: Route): number[] {
  const merged = route.slice(0, 2)
  for (let at = 2; at < route.length; at += 2) {
    const [x, y] = [route[at]!, route[at + 1]!]
    const [lastX, lastY, beforeX, beforeY] = [
      merged.at(-2)!,
      merged.at(-1)!,
      merged.at(-4) ?? Number.NaN,
      merged.at(-3) ?? Number.NaN,
    ]
    const [sameX, sameY] = [same(x, lastX), same(y, lastY)]
    if (sameX && sameY) continue
    if ((sameX && same(beforeX, lastX)) || (sameY && same(beforeY, lastY))) merged.splice(-2)
    merged.push(x, y)
  }
  return merged
}

/** How far a leg keeps from a border that it runs along. */
const BESIDE_BORDER = 10

/** A leg that runs along the border of a group would look like a part of it, so it moves aside where it can. */
export function leaveBorders(route: Route, groups: readonly Box[]): Route {
  const moved = [...route]
  for (let at = 2; at + 5 < moved.length; at += 2) {
    const isLevel = same(moved[at + 1]!, moved[at + 3]!)
    const [across, along] = isLevel ? [at + 1, at] : [at, at + 1]
    const place = moved[across]!
    const border = borderAt(place, isLevel, moved[along]!, moved[along + 2]!, groups)
    if (border === undefined) continue
    const [from, to] = [moved[across - 2]!, moved[across + 4]!]
    const [low, high] = [Math.min(from, to) + BESIDE_BORDER, Math.max(from, to) - BESIDE_BORDER]
    const side = place <= border ? 1 : -1
    const free = [border - side * BESIDE_BORDER, border + side * BESIDE_BORDER].find(
      each => each >= low && each <= high,
    )
    if (free === undefined) continue
    moved[across] = free
    moved[across + 2] = free
  }
  return moved
}

function borderAt(
  place: number,
  isLevel: boolean,
  from: number,
  to: number,
  groups: readonly Box[],
): number | undefined {
  const start = Math.min(from, to)
  const end = Math.max(from, to)
  for (const { left, top, right, bottom } of groups) {
    if (isLevel ? left >= end || right <= start : top >= end || bottom <= start) continue
    if (Math.abs((isLevel ? top : left) - place) < BESIDE_BORDER / 2) return isLevel ? top : left
    if (Math.abs((isLevel ? bottom : right) - place) < BESIDE_BORDER / 2) return isLevel ? bottom : right
  }
  return undefined
}

/** The insets leave room for arrow heads. */
export function roundedRoutePath(route: Route, startInset: number, endInset: number): string {
  const points = [...route]
  const end = points.length - 2
  shorten(points, 0, 2, startInset)
  shorten(points, end, end - 2, endInset)
  let d = path`M${points[0]!},${points[1]!}`
  for (let at = 2; at < end; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    const inX = x - points[at - 2]!
    const inY = y - points[at - 1]!
    const outX = points[at + 2]! - x
    const outY = points[at + 3]! - y
    const into = Math.sqrt(inX * inX + inY * inY)
    const out = Math.sqrt(outX * outX + outY * outY)
    const radius = Math.min(RADIUS, into / 2, out / 2)
    if (radius < 0.5) d += path`L${x},${y}`
    else {
      const before = radius / into
      const after = radius / out
      d += path`L${x - inX * before},${y - inY * before}Q${x},${y} ${x + outX * after},${y + outY * after}`
    }
  }
  return d + path`L${points[end]!},${points[end + 1]!}`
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
