// Where the headers of groups stand: between the edges that cross them, and above those that run along.
import { movedAll } from '../../scene/labelRoom.ts'
import type { ArchitectureLayout, PlacedGroup } from './layoutArchitecture.ts'
import { type EdgeLabel, servicesIn, stretch } from './placeEdgeLabels.ts'
import type { RoutedEdge } from './routeEdges.ts'
import type { Route } from './routes.ts'

export interface VerticalSegment {
  x: number
  top: number
  bottom: number
}

const BELOW_HEADER = 12

type LevelSegment = readonly [y: number, left: number, right: number]

function levelsOf(route: Route): LevelSegment[] {
  const levels: LevelSegment[] = []
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x, y, toX] = [route[at]!, route[at + 1]!, route[at + 2]!]
    if (y === route[at + 3]) levels.push([y, Math.min(x, toX), Math.max(x, toX)])
  }
  return levels
}

export function verticalsOf(route: Route): VerticalSegment[] {
  const verticals: VerticalSegment[] = []
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x, y, toY] = [route[at]!, route[at + 1]!, route[at + 3]!]
    if (Math.abs(toY - y) >= 0.01) verticals.push({ x, top: Math.min(y, toY), bottom: Math.max(y, toY) })
  }
  return verticals
}

/** The first place between the edges that cross the header, where there is one that is wide enough. */
export function placeHeader(
  { box: { left, top, right }, headerWidth, headerHeight }: PlacedGroup,
  verticals: readonly VerticalSegment[],
): number {
  const below = top + headerHeight + BELOW_HEADER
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

/** Where an edge runs along a header, everything below the group's upper border moves down. */
export function makeHeaderRoom(
  layout: ArchitectureLayout,
  routed: readonly RoutedEdge[],
  labels: readonly EdgeLabel[],
): void {
  let verticals: VerticalSegment[] | undefined
  let levels: LevelSegment[] = []
  for (const group of layout.groups) {
    const { box, headerWidth, headerHeight } = group
    if (headerWidth === 0) continue
    if (!verticals) {
      verticals = routed.flatMap(({ route }) => verticalsOf(route))
      levels = routed.flatMap(({ route }) => levelsOf(route))
    }
    const start = placeHeader(group, verticals)
    const bottom = box.top + 6 + headerHeight
    const runsAlong = ([y, left, right]: LevelSegment) =>
      y > box.top + 1 && y < bottom && left < start + headerWidth && right > start
    const at = box.top + 1
    const isCut = (top: number, bottom: number) => top < at && bottom > at
    if (
      !levels.some(runsAlong) ||
      servicesIn(layout).some(([, top, , bottom]) => isCut(top, bottom)) ||
      labels.some(({ y, h }) => isCut(y - h / 2, y + h / 2))
    )
      continue
    const cuts = [{ axis: 1, at, by: headerHeight + BELOW_HEADER }] as const
    stretch(layout, routed, cuts)
    verticals = undefined
    for (const label of labels) label.y = movedAll(cuts, [label.x, label.y])[1]!
  }
}
