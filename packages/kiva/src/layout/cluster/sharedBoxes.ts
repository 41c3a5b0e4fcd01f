// Tells where edges cross only because they come together at a box, which says nothing about the layout.
import type { LayoutLink, LayoutNode } from './records.ts'
import { FIRST, LAST } from './routePieces.ts'

/** Room around a box within which its edges may cross. */
const BOX_MARGIN = 24
/** Edges that leave a box along the same line may cross on it. Points nearer than this lie on the line. */
const ON_LINE = 0.5

/** Two lines that touch are said to meet at a point that was worked out, and is a little off. */
const ROUNDING = 1e-6

const ENDS = [FIRST, LAST] as const

/** `aEnds` and `bEnds` tell to which ends of their routes the pieces belong that cross at (x, y). */
export function isMeeting(
  nodes: readonly LayoutNode[],
  a: LayoutLink,
  aEnds: number,
  b: LayoutLink,
  bEnds: number,
  x: number,
  y: number,
): boolean {
  if (touchesEnd(a.route, x, y) || touchesEnd(b.route, x, y)) return true
  for (const aEnd of ENDS) {
    for (const bEnd of ENDS) {
      const box = boxAt(a, aEnd)
      if (box !== boxAt(b, bEnd)) continue
      if (aEnds & aEnd && bEnds & bEnd) return true
      const node = nodes[box]!
      const near =
        Math.abs(x - node.x) < node.w / 2 + BOX_MARGIN && Math.abs(y - node.y) < node.h / 2 + BOX_MARGIN
      if (near || (isOnStem(a.route, aEnd, x, y) && isOnStem(b.route, bEnd, x, y))) return true
    }
  }
  return false
}

function boxAt(link: LayoutLink, end: number): number {
  return end === FIRST ? link.src : link.dst
}

/** A line that ends on another one doesn't cross it. */
function touchesEnd(route: readonly number[], x: number, y: number): boolean {
  const last = route.length - 3
  return (
    (Math.abs(route[0]! - x) < ROUNDING && Math.abs(route[1]! - y) < ROUNDING) ||
    (Math.abs(route[last]! - x) < ROUNDING && Math.abs(route[last + 1]! - y) < ROUNDING)
  )
}

/** The stem is the upright or level run with which a route begins or ends. */
function isOnStem(route: readonly number[], end: number, x: number, y: number): boolean {
  const step = end === FIRST ? 3 : -3
  const from = end === FIRST ? 0 : route.length - 3
  const runLength = (axis: 0 | 1) => {
    let at = from
    while (Math.abs((route[at + step + axis] ?? Number.NaN) - route[from + axis]!) < ON_LINE) at += step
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
  return Math.hypot(route[from]! + dx * part - x, route[from + 1]! + dy * part - y) < ON_LINE
}
