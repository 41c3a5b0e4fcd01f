// Places the headers of groups, which are an icon and a title. They go between edges that cross them, and above edges
// that run along them.
import { movePointsPastCuts } from '../../scene/placeLabelsAndMakeSpace.ts'
import type { ArchitectureLayout, PlacedArchitectureGroup } from './layoutArchitecture.ts'
import { insertSpace, type PlacedEdgeLabel, serviceAndJunctionRects } from './placeEdgeLabels.ts'
import type { FlatXyRoute } from './routeBetweenPorts.ts'
import type { RoutedArchitectureEdge } from './routeEdges.ts'

export interface VerticalSegment {
  x: number
  top: number
  bottom: number
}

const HEADER_GAP = 12

type HorizontalSegment = readonly [y: number, left: number, right: number]

function horizontalSegments(route: FlatXyRoute): HorizontalSegment[] {
  const segments: HorizontalSegment[] = []
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x, y, toX] = [route[at]!, route[at + 1]!, route[at + 2]!]
    if (y === route[at + 3]) segments.push([y, Math.min(x, toX), Math.max(x, toX)])
  }
  return segments
}

export function verticalSegmentsOf(route: FlatXyRoute): VerticalSegment[] {
  const segments: VerticalSegment[] = []
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x, y, toY] = [route[at]!, route[at + 1]!, route[at + 3]!]
    if (Math.abs(toY - y) >= 0.01) segments.push({ x, top: Math.min(y, toY), bottom: Math.max(y, toY) })
  }
  return segments
}

/** Returns an x coordinate at which no edge crosses the header. If there is none, the header stays at the left. */
export function findHeaderX(
  { box: { left, top, right }, headerWidth, headerHeight }: PlacedArchitectureGroup,
  verticals: readonly VerticalSegment[],
): number {
  const below = top + headerHeight + HEADER_GAP
  const crossing = verticals
    .filter(each => each.top < below && each.bottom > top && each.x > left && each.x < right)
    .map(({ x }) => x)
    .sort((a, b) => a - b)
  const first = left + 10
  let start = first
  for (const x of [...crossing, right - 4]) {
    if (x - 6 - start >= headerWidth) break
    start = Math.max(start, x + 6)
  }
  return start + headerWidth > right - 4 ? first : start
}

/**
 * Makes space for group headers along which an edge runs, by moving everything below the group's top border down. Skips
 * groups where this would cut through a service or label.
 */
export function makeRoomForHeaders(
  layout: ArchitectureLayout,
  routedEdges: readonly RoutedArchitectureEdge[],
  labels: readonly PlacedEdgeLabel[],
): void {
  let verticals: VerticalSegment[] | undefined
  let horizontals: HorizontalSegment[] = []
  for (const group of layout.groups) {
    const { box, headerWidth, headerHeight } = group
    if (headerWidth === 0) continue
    if (!verticals) {
      verticals = routedEdges.flatMap(({ route }) => verticalSegmentsOf(route))
      horizontals = routedEdges.flatMap(({ route }) => horizontalSegments(route))
    }
    const start = findHeaderX(group, verticals)
    const bottom = box.top + 6 + headerHeight
    const overlapsHeader = ([y, left, right]: HorizontalSegment) =>
      y > box.top + 1 && y < bottom && left < start + headerWidth && right > start
    const at = box.top + 1
    const isCut = (top: number, bottom: number) => top < at && bottom > at
    if (
      !horizontals.some(overlapsHeader) ||
      serviceAndJunctionRects(layout).some(([, top, , bottom]) => isCut(top, bottom)) ||
      labels.some(({ y, h }) => isCut(y - h / 2, y + h / 2))
    )
      continue
    const cuts = [{ axis: 1, at, by: headerHeight + HEADER_GAP }] as const
    insertSpace(layout, routedEdges, cuts)
    verticals = undefined
    for (const label of labels) label.y = movePointsPastCuts(cuts, [label.x, label.y])[1]!
  }
}
