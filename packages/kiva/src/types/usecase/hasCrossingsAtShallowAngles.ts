// Detects lines that run mostly sideways and cross each other, because they are hard to follow. A diagram with many
// links is then laid out again, with a separate level for each line that runs far sideways.

import type { LayoutDirection, LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection } from '../../layout/cluster/layoutGeometry.ts'
import {
  areCrossing,
  type ShallowSegment,
  shallowSegment,
} from '../../layout/layered/routes/shallowCrossings.ts'

type LinkSegment = ShallowSegment & Pick<LayoutLink, 'src' | 'dst'>

export function hasCrossingsAtShallowAngles(
  links: readonly LayoutLink[],
  direction: LayoutDirection,
): boolean {
  const segments = links.flatMap(link => findShallowSegments(link, isHorizontalDirection(direction) ? 1 : 0))
  return segments.some((segment, index) => {
    for (let next = index + 1; next < segments.length; next++)
      if (areConfusing(segment, segments[next]!)) return true
    return false
  })
}

function findShallowSegments({ src, dst, route }: LayoutLink, sidewaysAxis: 0 | 1): LinkSegment[] {
  const segments: LinkSegment[] = []
  const rankAxis = 1 - sidewaysAxis
  for (let at = 0; at + 5 < route.length; at += 3) {
    const segment = shallowSegment(
      route[at + sidewaysAxis]!,
      route[at + rankAxis]!,
      route[at + 3 + sidewaysAxis]!,
      route[at + 3 + rankAxis]!,
    )
    if (segment) segments.push({ src, dst, ...segment })
  }
  return segments
}

/** Whether two segments that lean to the same side cross each other. Lines with a common start or end don't count. */
function areConfusing(a: LinkSegment, b: LinkSegment): boolean {
  return a.src !== b.src && a.dst !== b.dst && a.from < a.to === b.from < b.to && areCrossing(a, b)
}
