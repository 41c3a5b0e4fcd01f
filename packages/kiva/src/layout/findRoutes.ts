// Finds routes for lines that avoid everything between their ends. Routes consist of horizontal and vertical stretches.

import { AStarRouteFinder } from './aStarRouteFinder.ts'
import { FewBendsRouteFinder } from './fewBendsRouteFinder.ts'
import { LAST_RESORT_ROUTE_COST, RouteGrid } from './routeGrid.ts'
import { type BoxPort, type LineEndBoxes, memoizePerBox, type PlacedBox, type Rect } from './routes.ts'
import type { SpatialBoxIndex } from './spatialBoxIndex.ts'
import { type FixedLine, type LineToSpread, spreadLines } from './spreadLines.ts'

/**
 * From this many boxes on, several lines may run through the same gap between two boxes. At the end, they are spread
 * over its width.
 */
export const MIN_BOXES_FOR_SHARED_CORRIDORS = 24
/**
 * The same limit for C4 diagrams and swimlanes. Their boxes are far apart, so there is room for more lines that run
 * separately.
 */
export const MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS = 36

/**
 * Minimum width of gaps between boxes in a sketch, which is a preliminary layout. Narrower gaps will be widened later.
 */
const SKETCH_CORRIDOR_WIDTH = 60

export interface RouteObstacles {
  boxes: SpatialBoxIndex<PlacedBox>
  /** Outer groups come before the groups inside them. */
  groups: SpatialBoxIndex<PlacedBox>
  titles: readonly Rect[]
  /** Lines whose routes are final. New routes keep away from them. */
  lines: readonly FixedLine[]
}

interface RouteRequest {
  ends: LineEndBoxes
  /** The ports where the line may leave its start, and those where it may enter its end. */
  ports: readonly [from: readonly BoxPort[], to: readonly BoxPort[]]
  /** The line's route, if it is already known and only has to be spread. */
  known?: readonly number[] | undefined
}

export interface LineRoute {
  /** The points of the route as `[x, y, x, y, …]`, from port to port. */
  points: readonly number[]
  /** The line runs on top of another one. */
  isShared: boolean
}

/**
 * Returns a route for each line, or undefined if boxes block every route. `shouldSpread` lets lines share gaps at
 * first, and moves them apart afterwards. `isSketch` leaves them together.
 */
export function findRoutes(
  requests: readonly RouteRequest[],
  obstacles: RouteObstacles,
  shouldSpread: boolean,
  isSketch = false,
): (LineRoute | undefined)[] {
  const areAllKnown = requests.every(({ known }) => known)
  const routes = areAllKnown
    ? requests.map(({ known }) => ({ points: known!, isShared: false }))
    : searchRoutes(requests, obstacles, shouldSpread, isSketch)
  if (!shouldSpread || isSketch) return routes

  const lines: LineToSpread[] = []
  routes.forEach((route, index) => {
    if (!route) return
    const { ends, ports } = requests[index]!
    const { points } = route
    const last = points.length - 2
    lines.push({
      from: ends.from,
      to: ends.to,
      markers: ends.markers,
      route: points,
      endRanges: [portRangeAt(points, 0, 2, ports[0]), portRangeAt(points, last, last - 2, ports[1])],
    })
  })
  const spread = spreadLines(lines, obstacles.lines, obstacles.boxes, obstacles.groups)
  let next = 0
  return routes.map(route => route && spread[next++])
}

function searchRoutes(
  requests: readonly RouteRequest[],
  { boxes, groups, titles, lines }: RouteObstacles,
  shouldSpread: boolean,
  isSketch: boolean,
): (LineRoute | undefined)[] {
  const portsOf = memoizePerBox(shouldSpread ? mainPorts : (ports: readonly BoxPort[]) => ports)
  const ports = requests.map(({ ports: [from, to] }) => ({ from: portsOf(from), to: portsOf(to) }))
  const all = new Set<readonly BoxPort[]>()
  for (const { from, to } of ports) all.add(from).add(to)
  const minCorridorWidth = isSketch ? SKETCH_CORRIDOR_WIDTH : 0
  // Reserve room for one more line outside of all boxes, because one of the finished lines may already run there.
  const tracks = requests.length + Math.min(1, lines.length)
  const grid = new RouteGrid(
    boxes,
    groups.all,
    [...all].flat(),
    titles,
    shouldSpread,
    minCorridorWidth,
    tracks,
  )
  for (const { points, ends } of lines) grid.addLineAndCheckOverlap(points, ends)
  const fewBendsFinder = new FewBendsRouteFinder(grid)
  /** Created when it is first needed, because most drawings need no search. */
  let aStarFinder: AStarRouteFinder | undefined
  const find = (ends: LineEndBoxes, from: readonly BoxPort[], to: readonly BoxPort[]) => {
    grid.prepareCostsForLine(ends, from[0]!, to[0]!)
    const starts = grid.findCheapestPorts(from, 0)
    const targets = grid.findCheapestPorts(to, 1)
    if (starts.length === 0 || targets.length === 0) return undefined
    const route = fewBendsFinder.find(starts, targets, LAST_RESORT_ROUTE_COST)
    if (route) return route
    aStarFinder ??= new AStarRouteFinder(grid)
    // A route through a group or on top of another line is still better than one through a box.
    return (
      aStarFinder.findRoute(starts, targets) ??
      fewBendsFinder.find(starts, targets, Number.POSITIVE_INFINITY) ??
      aStarFinder.findAsLastResort(starts, targets)
    )
  }
  for (const { known, ends } of requests) if (known) grid.addLineAndCheckOverlap(known, ends)
  return requests.map(({ ends, known }, index) => {
    if (known) return { points: known, isShared: false }
    const { from, to } = ports[index]!
    const points = find(ends, from, to)
    return points && { points, isShared: grid.addLineAndCheckOverlap(points, ends) }
  })
}

const isMainPort = ({ cost = 0 }: BoxPort) => cost === 0
const mainPorts = (ports: readonly BoxPort[]) => (ports.every(isMainPort) ? ports : ports.filter(isMainPort))

/**
 * Returns the range along a side of the box in which the route may end: from the first to the last port on that side.
 */
function portRangeAt(
  points: readonly number[],
  at: number,
  next: number,
  ports: readonly BoxPort[],
): readonly [min: number, max: number] {
  const dx = Math.sign(points[next]! - points[at]!)
  const dy = Math.sign(points[next + 1]! - points[at + 1]!)
  let min = Number.POSITIVE_INFINITY
  let max = Number.NEGATIVE_INFINITY
  for (const port of ports) {
    if (port.dx !== dx || port.dy !== dy) continue
    const coordinate = dx === 0 ? port.x : port.y
    const { slack = 0 } = port
    min = Math.min(min, coordinate - slack)
    max = Math.max(max, coordinate + slack)
  }
  return [min, max]
}
