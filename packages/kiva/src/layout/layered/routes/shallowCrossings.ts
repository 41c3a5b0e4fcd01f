// Detects lines that run mostly sideways and cross each other, because they are hard to follow.
import type { LayoutEdge } from '../layeredLayoutTypes.ts'

/**
 * A segment is shallow if its sideways distance, divided by its distance towards the next rank, is greater than this.
 */
const MIN_SIDEWAYS_RATIO = 2

/**
 * A part of a line that runs between two ranks at a shallow angle. `low` and `high` are the coordinates of its ends in
 * the direction from rank to rank.
 */
export interface ShallowSegment {
  low: number
  high: number
  /** Sideways coordinates of the two ends: `from` belongs to `low`, `to` belongs to `high`. */
  from: number
  to: number
}

/** Returns nothing if the line runs at a steeper angle. */
export function shallowSegment(
  from: number,
  low: number,
  to: number,
  high: number,
): ShallowSegment | undefined {
  if (low === high || Math.abs(to - from) <= MIN_SIDEWAYS_RATIO * Math.abs(high - low)) return undefined
  return low < high ? { low, high, from, to } : { low: high, high: low, from: to, to: from }
}

export function areCrossing(a: ShallowSegment, b: ShallowSegment): boolean {
  const low = Math.max(a.low, b.low)
  const high = Math.min(a.high, b.high)
  return low < high && positionAt(a, low) < positionAt(b, low) !== positionAt(a, high) < positionAt(b, high)
}

const positionAt = ({ low, high, from, to }: ShallowSegment, at: number) =>
  from + ((to - from) * (at - low)) / (high - low)

/** Compares each edge with all others. Edges of the same node don't count, because their ends may still be moved. */
export function haveShallowCrossings(edges: readonly LayoutEdge[]): boolean {
  const lines = edges.map(({ tail, head, points }) => {
    const segments: ShallowSegment[] = []
    for (let at = 0; at + 4 <= points.length; at += 2) {
      const segment = shallowSegment(points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!)
      if (segment) segments.push(segment)
    }
    return { ends: [tail, head], segments }
  })
  return lines.some((a, index) =>
    lines
      .slice(index + 1)
      .some(
        b =>
          !a.ends.some(end => b.ends.includes(end)) &&
          a.segments.some(segment => b.segments.some(other => areCrossing(segment, other))),
      ),
  )
}
