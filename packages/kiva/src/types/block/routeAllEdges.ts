// Routes all edges of a diagram. An edge that would run behind a block, through a group or on top of another edge is
// rerouted.
import { MIN_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import {
  BOX_TO_BEND_DISTANCE,
  createBoxPorts,
  memoizePerBox,
  PARALLEL_LINE_SPACING,
  type Rect,
} from '../../layout/routes.ts'
import { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { type LineRoutingResult, routeAround } from '../../scene/routeAround.ts'
import { markerKind } from '../../svg/edgeMarkersAndLabels.ts'
import { type BlockItem, type BlockLayout, blockOutlineRect } from './blockDiagramLayout.ts'
import { loopArc, outlineXAt, outlineYAt } from './outlineIntersections.ts'
import { type BlockConnection, type FlatXyRoute, routeBlockEdge } from './routeBlockEdge.ts'
import { type EdgeRouteGetters, trackRoute } from './trackRoute.ts'

/** Two boxes without enough space between them for the lines that run there. */
interface NarrowGap {
  first: BlockItem
  second: BlockItem
  isBetweenRows: boolean
  missing: number
}

/** Free space around a loop. */
const LOOP_GAP = 2

/**
 * The first pass (`isSketch`) also returns the gaps that are too narrow for their lines. In large diagrams, later
 * passes get its routes as `sketch`.
 */
export function routeAllEdges(
  edges: readonly BlockConnection[],
  { blocks, headings }: BlockLayout,
  labelSize: number,
  obstacles: SpatialBoxIndex<BlockItem>,
  gap: number,
  compact: boolean,
  isSketch: boolean,
  sketch: EdgeRouteGetters | undefined,
): { results: readonly LineRoutingResult[]; narrowGaps: NarrowGap[]; sketch?: EdgeRouteGetters } {
  let count = 0
  const idOf = memoizePerBox((_: BlockItem) => count++)
  const portsOf = memoizePerBox((item: BlockItem) =>
    createBoxPorts(blockOutlineRect(item), blocks.length >= MIN_BOXES_FOR_SHARED_CORRIDORS),
  )
  const toObstacle = (item: BlockItem) => ({ id: idOf(item), area: blockOutlineRect(item) })
  const groups = groupsAround(blocks)
  const loops = edges.filter(({ start, end }) => start === end)
  const sketchedRoutes = edges.map((_, index) => sketch?.[index]?.())
  const routes = edges.map(
    (edge, index) => sketchedRoutes[index] ?? routeBlockEdge(edge, labelSize, obstacles),
  )
  const rerouted = routeAround(
    edges.map((edge, index) => {
      const { start, end } = edge
      const routeFromSketch = sketchedRoutes[index]
      const route = routes[index]!
      // In a compact drawing, a long label only fits between rows, not between columns. Its edge then has to start and
      // end at the top or bottom of its blocks.
      const wouldCoverNames = compact && coversNames(edge, route)
      const isUnusable = wouldCoverNames || hidesLabelOrLine(edge, route) || sharesEnd(index, edges, routes)
      const ports = (item: BlockItem) =>
        wouldCoverNames ? portsOf(item).filter(({ dy }) => dy !== 0) : portsOf(item)
      return {
        from: idOf(start),
        to: idOf(end),
        markers: [markerKind(edge.edge.arrowTypeStart), markerKind(edge.edge.arrowTypeEnd)],
        route,
        mustReroute: isUnusable,
        routeFromSketch,
        ports: () => [ports(start), ports(end)] as const,
      }
    }),
    [
      ...blocks.map(toObstacle),
      ...loops.map(({ start, pairIndex }) => ({ id: idOf(start), area: loopArea(start, pairIndex + 1) })),
    ],
    groups.map(toObstacle),
    headings.map(blockOutlineRect),
    isSketch,
  )
  const narrowLoopGaps = isSketch ? findNarrowLoopGaps(loops, gap) : []
  if (!rerouted.some(({ isRerouted }) => isRerouted)) return { results: rerouted, narrowGaps: narrowLoopGaps }
  const results = rerouted.map((result, index) => {
    const { start, end } = edges[index]!
    if (!result.isRerouted) return result
    return {
      ...result,
      route:
        isSketch && blocks.length < MIN_BOXES_FOR_SHARED_CORRIDORS
          ? estimateRoute(start, end, gap)
          : moveToOutlines(result.route, start, end),
    }
  })
  if (!isSketch) return { results, narrowGaps: [] }
  const reroutedResults = results.filter(({ isRerouted }) => isRerouted)
  const boxes = new SpatialBoxIndex([...blocks, ...groups], blockOutlineRect)
  const narrowGaps = [...narrowLoopGaps, ...findNarrowGaps(reroutedResults, boxes)]
  if (blocks.length < MIN_BOXES_FOR_SHARED_CORRIDORS) return { results, narrowGaps }
  const trackedRoutes = rerouted.map(({ isRerouted, route }, index) => {
    const { start, end } = edges[index]!
    return isRerouted ? trackRoute(route, start, end, boxes) : undefined
  })
  return { results, narrowGaps, sketch: trackedRoutes }
}

/** Returns all groups that contain blocks, outer ones first. */
function groupsAround(blocks: readonly BlockItem[]): BlockItem[] {
  const groups = new Set<BlockItem>()
  for (const block of blocks)
    for (let group = block.parent; group?.parent && !groups.has(group); group = group.parent)
      groups.add(group)
  return [...groups].sort((a, b) => b.w * b.h - a.w * a.h)
}

/** Whether the label of a horizontal edge would cover the names at its ends. */
function coversNames({ start, end, label }: BlockConnection, route: FlatXyRoute): boolean {
  if (label.width === 0 || route.length !== 4 || route[1] !== route[3]) return false
  const middle = (route[0]! + route[2]!) / 2
  return [start, end].some(
    item =>
      item.kind !== 'composite' &&
      Math.abs(item.x + item.dx - middle) < (label.width + item.label.width) / 2 + 6 &&
      Math.abs(item.y + item.dy - route[1]!) < (label.height + item.label.height) / 2,
  )
}

/** How much of a diagonal line has to remain visible next to its label. */
const MIN_VISIBLE_LENGTH = 20

/**
 * Whether the edge needs another route because its label would hide the line or another label. This only happens to
 * diagonal and bent lines, because gaps don't grow for their labels.
 */
function hidesLabelOrLine({ label, pair, pairIndex }: BlockConnection, route: FlatXyRoute): boolean {
  if (label.width === 0) return false
  const [w, h] = [Math.abs(route[2]! - route[0]!), Math.abs(route[3]! - route[1]!)]
  const isDiagonalLine = isDiagonal(route)
  if (pairIndex > 0 && (isDiagonalLine || route.length === 6))
    return pair.edges.slice(0, pairIndex).some(other => other.label.width > 0)
  return (
    isDiagonalLine &&
    Math.hypot(w, h) * (1 - Math.min((label.width + 8) / w, label.height / h)) < MIN_VISIBLE_LENGTH
  )
}

/** Minimum distance between the ends of two lines, so that each has its own arrowhead. */
const MIN_END_DISTANCE = 10

/** Whether a diagonal line would end at the same point of a block as another line or a loop. */
function sharesEnd(
  index: number,
  edges: readonly BlockConnection[],
  routes: readonly FlatXyRoute[],
): boolean {
  const route = routes[index]!
  if (!isDiagonal(route)) return false
  const { start, end } = edges[index]!
  const isEndOccupied = (block: BlockItem, at: number) => {
    const [x, y] = [route[at]!, route[at + 1]!]
    const isNear = (otherX: number, otherY: number) =>
      Math.abs(otherX - x) < MIN_END_DISTANCE && Math.abs(otherY - y) < MIN_END_DISTANCE
    if (block.loops > 0) {
      const [left, top, right, bottom] = loopArea(block, block.loops)
      if (x > left && x < right && y > top && y < bottom) return true
    }
    return edges.some((other, otherIndex) => {
      const otherRoute = routes[otherIndex]!
      if (otherIndex === index || otherRoute.length === 0 || (isDiagonal(otherRoute) && otherIndex > index))
        return false
      return (
        (other.start === block && isNear(otherRoute[0]!, otherRoute[1]!)) ||
        (other.end === block && isNear(otherRoute.at(-2)!, otherRoute.at(-1)!))
      )
    })
  }
  return isEndOccupied(start, 0) || isEndOccupied(end, 2)
}

const isDiagonal = (route: FlatXyRoute) =>
  route.length === 4 && route[0] !== route[2] && route[1] !== route[3]

/** Moves the ends of a route from the bounding boxes of both blocks to their visible outlines. */
function moveToOutlines(points: readonly number[], start: BlockItem, end: BlockItem): number[] {
  const route = [...points]
  const moveEnd = (at: number, next: number, item: BlockItem) => {
    const [x, y] = [route[at]!, route[at + 1]!]
    if (x === route[next]) route[at + 1] = outlineYAt(item, x, y > item.y ? 1 : -1)
    else route[at] = outlineXAt(item, y, x > item.x ? 1 : -1)
  }
  moveEnd(0, 2, start)
  moveEnd(route.length - 2, route.length - 4, end)
  return route
}

/**
 * Returns a rough route for an edge that has to be rerouted, so that gaps can grow for it. If the final route is
 * different, other edges can use the space.
 */
function estimateRoute(start: BlockItem, end: BlockItem, gap: number): number[] {
  const [isRight, isDown] = [end.x >= start.x, end.y >= start.y]
  const xNearStart = start.x + ((isRight ? 1 : -1) * (start.w + gap)) / 2
  const xNearEnd = end.x - ((isRight ? 1 : -1) * (end.w + gap)) / 2
  const yNearEnd = end.y - ((isDown ? 1 : -1) * (end.h + gap)) / 2
  const isSameColumn = Math.abs(end.x - start.x) < Math.min(start.w, end.w) / 2
  const isSameRow = Math.abs(end.y - start.y) < Math.min(start.h, end.h) / 2
  if (isSameRow) return [start.x, start.y, start.x, yNearEnd, end.x, yNearEnd, end.x, end.y]
  if (isSameColumn || Math.abs(xNearStart - xNearEnd) < gap)
    return [start.x, start.y, xNearStart, start.y, xNearStart, end.y, end.x, end.y]
  return [start.x, start.y, xNearStart, start.y, xNearStart, yNearEnd, end.x, yNearEnd, end.x, end.y]
}

function loopArea(block: BlockItem, loop: number): Rect {
  const { x, y, radius } = loopArc(block, loop)
  return [x - radius, y - radius, x + radius, y + radius]
}

/**
 * Returns the gaps that are too small for edges from a block to itself. These loops need space above the block and on
 * its right, and their labels above it.
 */
function findNarrowLoopGaps(loops: readonly BlockConnection[], gap: number): NarrowGap[] {
  return loops.flatMap(({ start: block, pairIndex, label }) => {
    const { parent } = block
    if (!parent) return []
    const aside = loopArc(block, pairIndex + 1).radius + LOOP_GAP - gap
    const above = Math.max(aside, (pairIndex + 1) * label.height + 2 * LOOP_GAP - gap)
    return [
      { first: parent, second: block, isBetweenRows: true, missing: above },
      { first: block, second: parent, isBetweenRows: false, missing: aside },
    ].filter(({ missing }) => missing > 0)
  })
}

interface Segment {
  /** The coordinate that both ends of the segment share, such as y for a horizontal segment. */
  position: number
  low: number
  high: number
}

/** Returns the gaps in which lines are too close to the boxes on both sides, or to each other. */
function findNarrowGaps(lines: readonly LineRoutingResult[], boxes: SpatialBoxIndex<BlockItem>): NarrowGap[] {
  return [true, false].flatMap(isHorizontal => {
    const [along, across] = isHorizontal ? [0, 1] : [1, 0]
    const segments: Segment[] = []
    // Skip the first and last segment: next to the blocks at its ends, a line has enough space.
    for (const { route } of lines)
      for (let point = 2; point + 4 < route.length; point += 2) {
        const position = route[point + across]!
        if (route[point + 2 + across] !== position) continue
        const [start, end] = [route[point + along]!, route[point + 2 + along]!]
        segments.push({ position, low: Math.min(start, end), high: Math.max(start, end) })
      }
    segments.sort((a, b) => a.position - b.position)
    return segments.flatMap((_, index) => findNarrowGapAt(index, isHorizontal, segments, boxes))
  })
}

function findNarrowGapAt(
  index: number,
  isHorizontal: boolean,
  segments: readonly Segment[],
  boxes: SpatialBoxIndex<BlockItem>,
): NarrowGap[] {
  const { position, low, high } = segments[index]!
  const room = 2 * BOX_TO_BEND_DISTANCE
  const near = isHorizontal
    ? boxes.boxesTouching(low, position - room, high, position + room)
    : boxes.boxesTouching(position - room, low, position + room, high)
  /** The nearest box on each side: another block, or the border of a group around the line. */
  let first: BlockItem | undefined
  let second: BlockItem | undefined
  let start = Number.NEGATIVE_INFINITY
  let end = Number.POSITIVE_INFINITY
  for (const item of near) {
    const middle = isHorizontal ? item.y : item.x
    const half = (isHorizontal ? item.bh : item.bw) / 2
    const from = middle - half
    const to = middle + half
    const isAround = from < position && to > position
    const before = isAround ? from : to
    const after = isAround ? to : from
    if (before <= position && before > start) {
      first = item
      start = before
    }
    if (after >= position && after < end) {
      second = item
      end = after
    }
  }
  if (!first || !second || first === second) return []
  let lineCount = 0
  const countIfParallel = (other: Segment) => {
    if (other.low <= low && other.high > low) lineCount++
  }
  for (let before = index; before >= 0 && segments[before]!.position > start; before--)
    countIfParallel(segments[before]!)
  for (let next = index + 1; next < segments.length && segments[next]!.position < end; next++)
    countIfParallel(segments[next]!)
  const missing = room + PARALLEL_LINE_SPACING * (lineCount - 1) - (end - start)
  return missing > 0 ? [{ first, second, isBetweenRows: isHorizontal, missing }] : []
}
