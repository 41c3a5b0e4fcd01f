// Tells whether lines that travel far between two ranks cross each other, as those of several actors do: side by side as
// they are, nobody sees which of them goes where.
import { isHorizontalDirection } from '../../layout/cluster/geometry.ts'
import type { LayoutDirection, LayoutLink } from '../../layout/cluster/records.ts'

/** So many times further along the ranks than from one to the next. */
const MIN_SIDEWAYS_RATIO = 2

/** What a line travels from one rank to the next. */
interface ShallowSegment extends Pick<LayoutLink, 'src' | 'dst'> {
  low: number
  high: number
  /** Along the rank, at both. */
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

function findShallowSegments({ src, dst, route }: LayoutLink, alongAxis: 0 | 1): ShallowSegment[] {
  const segments: ShallowSegment[] = []
  const acrossAxis = 1 - alongAxis
  for (let at = 0; at + 5 < route.length; at += 3) {
    const low = route[at + acrossAxis]!
    const high = route[at + 3 + acrossAxis]!
    const from = route[at + alongAxis]!
    const to = route[at + 3 + alongAxis]!
    if (low === high || Math.abs(to - from) <= MIN_SIDEWAYS_RATIO * Math.abs(high - low)) continue
    segments.push(
      low < high ? { src, dst, low, high, from, to } : { src, dst, low: high, high: low, from: to, to: from },
    )
  }
  return segments
}

/** Whether they do, and run the same way. */
function areCrossing(a: ShallowSegment, b: ShallowSegment): boolean {
  if (a.src === b.src || a.dst === b.dst || a.from < a.to !== b.from < b.to) return false
  const low = Math.max(a.low, b.low)
  const high = Math.min(a.high, b.high)
  return low < high && positionAt(a, low) < positionAt(b, low) !== positionAt(a, high) < positionAt(b, high)
}

const positionAt = ({ low, high, from, to }: ShallowSegment, at: number) =>
  from + ((to - from) * (at - low)) / (high - low)
