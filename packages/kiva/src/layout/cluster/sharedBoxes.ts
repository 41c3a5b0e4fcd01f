// Detects crossings of edges that meet at the same box. They don't count, because they say nothing about the quality of
// a layout.
import type { LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import { FIRST_SEGMENT_FLAG, LAST_SEGMENT_FLAG } from './routeSegmentBuffer.ts'

/** If two edges of the same box cross within this distance from the box, the crossing doesn't count. */
const BOX_MARGIN = 24
/**
 * Points closer than this to a line are on the line. Where two edges leave a box along the same line, their crossings
 * don't count.
 */
const ON_LINE_TOLERANCE = 0.5

/** Tolerance for crossing points, which are calculated and therefore slightly off. */
const ROUNDING_TOLERANCE = 1e-6

const ENDS = [FIRST_SEGMENT_FLAG, LAST_SEGMENT_FLAG] as const

/**
 * Whether to ignore the crossing at (x, y), because a link ends there or both links have a common box nearby. `aFlags`
 * and `bFlags` belong to the crossing pieces.
 */
export function isCrossingAtSharedBox(
  nodes: readonly LayoutNode[],
  a: LayoutLink,
  aFlags: number,
  b: LayoutLink,
  bFlags: number,
  x: number,
  y: number,
): boolean {
  if (isAtRouteEnd(a.route, x, y) || isAtRouteEnd(b.route, x, y)) return true
  for (const aEnd of ENDS) {
    for (const bEnd of ENDS) {
      const box = boxAt(a, aEnd)
      if (box !== boxAt(b, bEnd)) continue
      if (aFlags & aEnd && bFlags & bEnd) return true
      const node = nodes[box]!
      const near =
        Math.abs(x - node.x) < node.w / 2 + BOX_MARGIN && Math.abs(y - node.y) < node.h / 2 + BOX_MARGIN
      if (near || (isOnStem(a.route, aEnd, x, y) && isOnStem(b.route, bEnd, x, y))) return true
    }
  }
  return false
}

function boxAt(link: LayoutLink, end: number): number {
  return end === FIRST_SEGMENT_FLAG ? link.src : link.dst
}

/** Whether the route ends at (x, y). A line that ends on another one doesn't cross it. */
function isAtRouteEnd(route: readonly number[], x: number, y: number): boolean {
  const last = route.length - 3
  return (
    (Math.abs(route[0]! - x) < ROUNDING_TOLERANCE && Math.abs(route[1]! - y) < ROUNDING_TOLERANCE) ||
    (Math.abs(route[last]! - x) < ROUNDING_TOLERANCE && Math.abs(route[last + 1]! - y) < ROUNDING_TOLERANCE)
  )
}

/** Whether (x, y) is on the stem of a route: the vertical or horizontal part with which the route begins or ends. */
function isOnStem(route: readonly number[], end: number, x: number, y: number): boolean {
  const step = end === FIRST_SEGMENT_FLAG ? 3 : -3
  const from = end === FIRST_SEGMENT_FLAG ? 0 : route.length - 3
  const lastAlignedIndex = (axis: 0 | 1) => {
    let at = from
    while (Math.abs((route[at + step + axis] ?? Number.NaN) - route[from + axis]!) < ON_LINE_TOLERANCE)
      at += step
    return at
  }
  const verticalEnd = lastAlignedIndex(0)
  const horizontalEnd = lastAlignedIndex(1)
  const to = Math.abs(verticalEnd - from) > Math.abs(horizontalEnd - from) ? verticalEnd : horizontalEnd
  const dx = route[to]! - route[from]!
  const dy = route[to + 1]! - route[from + 1]!
  const squaredLength = dx * dx + dy * dy
  const along = ((x - route[from]!) * dx + (y - route[from + 1]!) * dy) / (squaredLength || 1)
  const fraction = Math.min(1, Math.max(0, along))
  return (
    Math.hypot(route[from]! + dx * fraction - x, route[from + 1]! + dy * fraction - y) < ON_LINE_TOLERANCE
  )
}
