// Finds lines a way past what stands between their ends, in level and upright stretches.

import { AStarRouteFinder } from './aStarRouteFinder.ts'
import type { BoxIndex } from './boxIndex.ts'
import { LAST_RESORT_ROUTE_COST, RouteGrid } from './routeGrid.ts'
import { type BoxPort, type LineEndBoxes, memoizePerBox, type PlacedBox, type Rect } from './routes.ts'
import { SimpleRouteFinder } from './simpleRouteFinder.ts'
import { type LineToSpread, spreadLines } from './spreadLines.ts'

/** In drawings of so many boxes and more, lines share the corridors between them, and are spread over these at last. */
export const MIN_CROWDED_BOX_COUNT = 24
/** C4 diagrams and swimlanes, whose boxes stand far apart, do so later: lines with a track of their own are easier to follow. */
export const MIN_CROWDED_BOX_COUNT_IF_FAR_APART = 36

/** What a sketch takes for the width of narrow corridors. */
const SKETCH_CORRIDOR_WIDTH = 60

export interface RouteObstacles {
  boxes: BoxIndex<PlacedBox>
  /** Each before those in it. */
  groups: BoxIndex<PlacedBox>
  titles: readonly Rect[]
  /** Lines that stay as they are. */
  lines: readonly { points: readonly number[]; ends: LineEndBoxes }[]
}

interface RouteRequest {
  ends: LineEndBoxes
  /** Where it may leave its start and enter its end. */
  ports: readonly [from: readonly BoxPort[], to: readonly BoxPort[]]
  /** Its way, if it is known and only has to be spread. */
  known?: readonly number[] | undefined
}

export interface LineRoute {
  /** x and y in turn, from door to door. */
  points: readonly number[]
  /** It runs on another line. */
  isShared: boolean
}

/** Nothing for a line to which boxes leave no way at all. */
export function findRoutes(
  requests: readonly RouteRequest[],
  obstacles: RouteObstacles,
  shouldSpread: boolean,
  isSketch = false,
): (LineRoute | undefined)[] {
  const isKnown = requests.every(({ known }) => known)
  const routes = isKnown
    ? requests.map(({ known }) => ({ points: known!, isShared: false }))
    : searchRoutes(requests, obstacles, shouldSpread, isSketch)
  if (!shouldSpread || isSketch) return routes

  const found: LineToSpread[] = []
  routes.forEach((way, index) => {
    if (!way) return
    const { ends, ports } = requests[index]!
    const { points } = way
    const last = points.length - 2
    found.push({
      from: ends.from,
      to: ends.to,
      route: points,
      endRanges: [portRangeAt(points, 0, 2, ports[0]), portRangeAt(points, last, last - 2, ports[1])],
    })
  })
  const spread = spreadLines(
    found,
    obstacles.lines.map(({ points }) => points),
    obstacles.boxes,
    obstacles.groups,
  )
  let next = 0
  return routes.map(way => way && spread[next++])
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
  // Beyond all boxes, another line may run already.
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
  for (const { points, ends } of lines) grid.addLine(points, ends)
  const simple = new SimpleRouteFinder(grid)
  /** Most drawings need no search. */
  let searched: AStarRouteFinder | undefined
  const find = (ends: LineEndBoxes, from: readonly BoxPort[], to: readonly BoxPort[]) => {
    grid.setCurrentLine(ends, from[0]!, to[0]!)
    const starts = grid.findCheapestPorts(from)
    const targets = grid.findCheapestPorts(to)
    if (starts.length === 0 || targets.length === 0) return undefined
    const way = simple.find(starts, targets, LAST_RESORT_ROUTE_COST)
    if (way) return way
    searched ??= new AStarRouteFinder(grid)
    // Through a group or on another line is still better than through a box.
    return (
      searched.findRoute(starts, targets) ??
      simple.find(starts, targets, Number.POSITIVE_INFINITY) ??
      searched.findAsLastResort(starts, targets)
    )
  }
  for (const { known, ends } of requests) if (known) grid.addLine(known, ends)
  return requests.map(({ ends, known }, index) => {
    if (known) return { points: known, isShared: false }
    const { from, to } = ports[index]!
    const points = find(ends, from, to)
    return points && { points, isShared: grid.addLine(points, ends) }
  })
}

const isMainPort = ({ cost = 0 }: BoxPort) => cost === 0
const mainPorts = (ports: readonly BoxPort[]) => (ports.every(isMainPort) ? ports : ports.filter(isMainPort))

/** From the first to the last of the doors on the side at which a way ends. */
function portRangeAt(
  points: readonly number[],
  at: number,
  next: number,
  ports: readonly BoxPort[],
): readonly [least: number, most: number] {
  const dx = Math.sign(points[next]! - points[at]!)
  const dy = Math.sign(points[next + 1]! - points[at + 1]!)
  let least = Number.POSITIVE_INFINITY
  let most = Number.NEGATIVE_INFINITY
  for (const port of ports) {
    if (port.dx !== dx || port.dy !== dy) continue
    const place = dx === 0 ? port.x : port.y
    const { slack = 0 } = port
    least = Math.min(least, place - slack)
    most = Math.max(most, place + slack)
  }
  return [least, most]
}
