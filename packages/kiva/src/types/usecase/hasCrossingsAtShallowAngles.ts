// Detects lines that run mostly sideways and cross each other, because they are hard to follow. A diagram with many
// links is then laid out again, with a separate level for each line that runs far sideways.

import type { LayoutDirection, LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection } from '../../layout/cluster/layoutGeometry.ts'

/**
 * A segment is shallow if its sideways distance, divided by its distance towards the next rank, is greater than this.
 */
const MIN_SIDEWAYS_RATIO = 2

/**
 * A part of a line that runs between two ranks at a shallow angle. `low` and `high` are the coordinates of its ends in
 * the direction from rank to rank.
 */
interface ShallowSegment extends Pick<LayoutLink, 'src' | 'dst'> {
  low: number
  high: number
  /** Sideways coordinates of the two ends: `from` belongs to `low`, `to` belongs to `high`. */
  from: number
  to: number
}

export function hasCrossingsAtShallowAngles(
  links: readonly LayoutLink[],
  direction: LayoutDirection,
): boolean {
  const segments = links.flatMap(link => findShallowSegments(link, isHorizontalDirection(direction) ? 1 : 0))
  return segments.some((segment, index) => {
    for (let next = index + 1; next < segments.length; next++)
      if (areCrossing(segment, segments[next]!)) return true
    return false
  })
}

function findShallowSegments({ src, dst, route }: LayoutLink, sidewaysAxis: 0 | 1): ShallowSegment[] {
  const segments: ShallowSegment[] = []
  const rankAxis = 1 - sidewaysAxis
  for (let at = 0; at + 5 < route.length; at += 3) {
    const low = route[at + rankAxis]!
    const high = route[at + 3 + rankAxis]!
    const from = route[at + sidewaysAxis]!
    const to = route[at + 3 + sidewaysAxis]!
    if (low === high || Math.abs(to - from) <= MIN_SIDEWAYS_RATIO * Math.abs(high - low)) continue
    segments.push(
      low < high ? { src, dst, low, high, from, to } : { src, dst, low: high, high: low, from: to, to: from },
    )
  }
  return segments
}

/** Whether two segments that lean to the same side cross each other. Lines with a common start or end don't count. */
function areCrossing(a: ShallowSegment, b: ShallowSegment): boolean {
  if (a.src === b.src || a.dst === b.dst || a.from < a.to !== b.from < b.to) return false
  const low = Math.max(a.low, b.low)
  const high = Math.min(a.high, b.high)
  return low < high && positionAt(a, low) < positionAt(b, low) !== positionAt(a, high) < positionAt(b, high)
}

const positionAt = ({ low, high, from, to }: ShallowSegment, at: number) =>
  from + ((to - from) * (at - low)) / (high - low)
