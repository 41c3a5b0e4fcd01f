// Tells where edges cross only because they come together at a box, which says nothing about the layout.
import type { LayoutLink, LayoutNode } from './records.ts'
import { FIRST_SEGMENT_FLAG, LAST_SEGMENT_FLAG } from './routePieces.ts'

/** Room around a box within which its edges may cross. */
const BOX_MARGIN = 24
/** Edges that leave a box along the same line may cross on it. Points nearer than this lie on the line. */
const ON_LINE_TOLERANCE = 0.5

/** Two lines that touch are said to meet at a point that was worked out, and is a little off. */
const ROUNDING_TOLERANCE = 1e-6

const ENDS = [FIRST_SEGMENT_FLAG, LAST_SEGMENT_FLAG] as const

/** `aFlags` and `bFlags` tell to which ends of their routes the pieces belong that cross at (x, y). */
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

/** A line that ends on another one doesn't cross it. */
function isAtRouteEnd(route: readonly number[], x: number, y: number): boolean {
  const last = route.length - 3
  return (
    (Math.abs(route[0]! - x) < ROUNDING_TOLERANCE && Math.abs(route[1]! - y) < ROUNDING_TOLERANCE) ||
    (Math.abs(route[last]! - x) < ROUNDING_TOLERANCE && Math.abs(route[last + 1]! - y) < ROUNDING_TOLERANCE)
  )
}

/** The stem is the upright or level run with which a route begins or ends. */
function isOnStem(route: readonly number[], end: number, x: number, y: number): boolean {
  const step = end === FIRST_SEGMENT_FLAG ? 3 : -3
  const from = end === FIRST_SEGMENT_FLAG ? 0 : route.length - 3
  const runLength = (axis: 0 | 1) => {
    let at = from
    while (Math.abs((route[at + step + axis] ?? Number.NaN) - route[from + axis]!) < ON_LINE_TOLERANCE)
      at += step
    return at
  }
  const upright = runLength(0)
  const level = runLength(1)
  const to = Math.abs(upright - from) > Math.abs(level - from) ? upright : level
  const dx = route[to]! - route[from]!
  const dy = route[to + 1]! - route[from + 1]!
  const length = dx * dx + dy * dy
  const along = ((x - route[from]!) * dx + (y - route[from + 1]!) * dy) / (length || 1)
  const part = Math.min(1, Math.max(0, along))
  return Math.hypot(route[from]! + dx * part - x, route[from + 1]! + dy * part - y) < ON_LINE_TOLERANCE
}
