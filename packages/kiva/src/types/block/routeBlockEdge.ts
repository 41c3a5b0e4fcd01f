// Creates the initial route of an edge: a straight line if two blocks face each other, parallel lines if several edges
// connect them, otherwise a route around one corner.
import type { TextMeasurer } from '../../contract/options.ts'
import type { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import type { EdgePath } from '../../svg/edgePath.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { BlockDiagramEdge } from './blockDiagramElements.ts'
import type { BlockItem, EdgeObstacleBox } from './blockDiagramLayout.ts'
import type { BlockModel } from './blockDiagramModel.ts'
import { loopArc, outlineXAt, outlineYAt, rayToOutline } from './outlineIntersections.ts'

const MAX_EDGE_LABEL_WIDTH = 200
/** Distance between parallel edges without labels. */
const PARALLEL_DISTANCE = 14
/** Two blocks face each other if they overlap by more than this along one axis. */
const MIN_SHARED_LENGTH = 6
/**
 * Blocks that face each other share a part of their sides. Edges between them keep this distance from the ends of that
 * part.
 */
const SIDE_MARGIN = 6
const CORNER_RADIUS = 8
/** Distance between the end of a loop and the nearest edge. */
const LOOP_MARGIN = 8

/** All edges between the same two blocks, in both directions. */
export interface ConnectedBlockPair {
  edges: BlockConnection[]
  labelCount: number
}

export interface BlockConnection {
  edge: BlockDiagramEdge
  start: BlockItem
  end: BlockItem
  label: LabelBlock
  pair: ConnectedBlockPair
  /** Index of the edge in `pair.edges`. */
  pairIndex: number
}

/** The coordinates of all points: `[x1, y1, x2, y2, …]`. Empty for an edge from a block to itself. */
export type FlatXyRoute = readonly number[]

/** Finds the blocks that each edge connects. Leaves out edges to blocks that don't exist. */
export function createBlockConnections(
  { edges }: BlockModel,
  items: readonly BlockItem[],
  measurer: TextMeasurer,
  labelSize: number,
): BlockConnection[] {
  const byId = new Map<string, BlockItem>()
  for (const item of items.slice(1)) if (item.kind !== 'space') byId.set(item.block.id, item)
  const pairs = new Map<BlockItem, Map<BlockItem, ConnectedBlockPair>>()
  const pairOf = (a: BlockItem, b: BlockItem) => {
    const existingPair = pairs.get(a)?.get(b) ?? pairs.get(b)?.get(a)
    if (existingPair) return existingPair
    const pair: ConnectedBlockPair = { edges: [], labelCount: 0 }
    const pairsOfA = pairs.get(a) ?? new Map<BlockItem, ConnectedBlockPair>()
    pairs.set(a, pairsOfA.set(b, pair))
    return pair
  }
  return edges.flatMap(edge => {
    const [start, end] = [byId.get(edge.start), byId.get(edge.end)]
    if (!start || !end) return []
    const pair = pairOf(start, end)
    const label = layoutLabel(edge.label, false, measurer, labelSize, MAX_EDGE_LABEL_WIDTH)
    const connection = { edge, start, end, label, pair, pairIndex: pair.edges.length }
    pair.edges.push(connection)
    if (edge.label) pair.labelCount++
    if (start === end) start.loops++
    return [connection]
  })
}

/** Returns the initial route of an edge. `obstacles` is empty if there are too many blocks to check. */
export function routeBlockEdge(
  { start, end, pair, pairIndex }: BlockConnection,
  labelSize: number,
  obstacles: SpatialBoxIndex<BlockItem>,
): FlatXyRoute {
  if (start === end) return []
  const preferredDistance = pair.labelCount > 0 ? Math.round(1.5 * labelSize) + 2 : PARALLEL_DISTANCE
  const gapCount = pair.edges.length - 1
  const positionBetween = (low: number, high: number) => {
    // With several labels, reduce the distance until all lines fit. Otherwise, it would be unclear which label belongs
    // to which line.
    const maxDistance =
      pair.labelCount > 1 ? Math.max(0, high - low - 2 * SIDE_MARGIN) / gapCount : preferredDistance
    return positionWithMargin(
      low,
      high,
      (pairIndex - gapCount / 2) * Math.min(preferredDistance, maxDistance),
    )
  }
  const [left, right] = sharedSpan(start.x, start.bw, end.x, end.bw)
  const [top, bottom] = sharedSpan(start.y, start.bh, end.y, end.bh)
  const [isStacked, isSideBySide] = [right - left > MIN_SHARED_LENGTH, bottom - top > MIN_SHARED_LENGTH]
  /**
   * Loops are at the top right corner of a block. A vertical edge can only meet the loops of the lower block, and a
   * horizontal edge only those of the left block.
   */
  const [lower, leftmost] = [start.y > end.y ? start : end, start.x < end.x ? start : end]
  // A single edge is in the middle of the side, far away from loops.
  const canMeetLoops = gapCount > 0
  if (isStacked && isSideBySide) return routeOutwards(start, end)
  if (isStacked) {
    const x = positionBetween(left, canMeetLoops ? avoidLoops(left, right, lower, 'x') : right)
    const side = end.y > start.y ? 1 : -1
    return [x, outlineYAt(start, x, side), x, outlineYAt(end, x, side > 0 ? -1 : 1)]
  }
  if (isSideBySide) {
    const y = positionBetween(canMeetLoops ? avoidLoops(bottom, top, leftmost, 'y') : top, bottom)
    const side = end.x > start.x ? 1 : -1
    return [outlineXAt(start, y, side), y, outlineXAt(end, y, side > 0 ? -1 : 1), y]
  }
  return routeAroundCorner(start, end, obstacles)
}

/**
 * Returns `end`, or a position before it that keeps edges away from the block's loops. Edges may end between `from` and
 * the returned position.
 */
function avoidLoops(from: number, end: number, block: BlockItem, axis: 'x' | 'y'): number {
  if (block.loops === 0) return end
  const arc = loopArc(block, block.loops)
  const loopEnd =
    axis === 'x' ? arc.x + arc.radius * Math.cos(arc.start) : arc.y + arc.radius * Math.sin(arc.end)
  const free = axis === 'x' ? Math.min(end, loopEnd - LOOP_MARGIN) : Math.max(end, loopEnd + LOOP_MARGIN)
  return Math.abs(free - from) > 2 * SIDE_MARGIN && free < from === end < from ? free : end
}

function sharedSpan(a: number, aSize: number, b: number, bSize: number): [number, number] {
  return [Math.max(a - aSize / 2, b - bSize / 2), Math.min(a + aSize / 2, b + bSize / 2)]
}

function positionWithMargin(low: number, high: number, offset: number): number {
  const margin = Math.min(SIDE_MARGIN, (high - low) / 2)
  return Math.max(low + margin, Math.min(high - margin, (low + high) / 2 + offset))
}

/** Routes an edge between a block and a group around it, straight to the nearest side of the group. */
function routeOutwards(start: BlockItem, end: BlockItem): FlatXyRoute {
  const isStartInside = start.bw * start.bh <= end.bw * end.bh
  const [inner, outer] = isStartInside ? [start, end] : [end, start]
  const { x, y } = inner
  const halfW = (outer.bw - inner.bw) / 2
  const halfH = (outer.bh - inner.bh) / 2
  const distances = [halfH + outer.y - y, halfH - outer.y + y, halfW + outer.x - x, halfW - outer.x + x]
  const nearest = distances.indexOf(Math.min(...distances))
  const side = nearest % 2 === 0 ? 1 : -1
  const [fromX, fromY, toX, toY] =
    nearest < 2
      ? [x, outlineYAt(inner, x, side), x, outer.y + (side * outer.bh) / 2]
      : [outlineXAt(inner, y, side), y, outer.x + (side * outer.bw) / 2, y]
  return isStartInside ? [fromX, fromY, toX, toY] : [toX, toY, fromX, fromY]
}

/** Returns the route that crosses the fewest blocks: around either corner, or a straight line. */
function routeAroundCorner(
  start: BlockItem,
  end: BlockItem,
  obstacles: SpatialBoxIndex<BlockItem>,
): FlatXyRoute {
  const sideX = end.x > start.x ? 1 : -1
  const sideY = end.y > start.y ? 1 : -1
  const horizontalFirst = () => [
    ...[outlineXAt(start, start.y, sideX), start.y, end.x, start.y],
    ...[end.x, outlineYAt(end, end.x, sideY > 0 ? -1 : 1)],
  ]
  const verticalFirst = () => [
    ...[start.x, outlineYAt(start, start.x, sideY), start.x, end.y],
    ...[outlineXAt(end, end.y, sideX > 0 ? -1 : 1), end.y],
  ]
  const straight = () => [...rayToOutline(start, end.x, end.y), ...rayToOutline(end, start.x, start.y)]
  const isWide = Math.abs(end.x - start.x) >= Math.abs(end.y - start.y)
  let best = isWide ? horizontalFirst() : verticalFirst()
  let fewest = countCrossedBlocks(best, start, end, obstacles)
  for (const draw of [isWide ? verticalFirst : horizontalFirst, straight]) {
    if (fewest === 0) break
    const route = draw()
    const count = countCrossedBlocks(route, start, end, obstacles, fewest)
    if (count >= fewest) continue
    best = route
    fewest = count
  }
  return best
}

/** Returns how many blocks the route crosses. Stops counting at `limit`. */
function countCrossedBlocks(
  route: FlatXyRoute,
  start: BlockItem,
  end: BlockItem,
  obstacles: SpatialBoxIndex<BlockItem>,
  limit = Number.POSITIVE_INFINITY,
): number {
  const crossesBlock = (at: number, block: BlockItem) =>
    segmentHitsBox(route[at]!, route[at + 1]!, route[at + 2]!, route[at + 3]!, block)
  let count = 0
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x1, y1, x2, y2] = [route[at]!, route[at + 1]!, route[at + 2]!, route[at + 3]!]
    const near = obstacles.boxesTouching(
      Math.min(x1, x2),
      Math.min(y1, y2),
      Math.max(x1, x2),
      Math.max(y1, y2),
    )
    for (const block of near) {
      if (block === start || block === end || !crossesBlock(at, block) || (at > 0 && crossesBlock(0, block)))
        continue
      count++
      if (count >= limit) return count
    }
  }
  return count
}

/** Whether a line crosses a block. A line that only runs along a side doesn't. */
export function segmentHitsBox(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  { x, y, bw, bh }: EdgeObstacleBox,
): boolean {
  const halfW = bw / 2 - 1
  const halfH = bh / 2 - 1
  if ((x1 < x - halfW && x2 < x - halfW) || (x1 > x + halfW && x2 > x + halfW)) return false
  if ((y1 < y - halfH && y2 < y - halfH) || (y1 > y + halfH && y2 > y + halfH)) return false
  const [dx, dy] = [x2 - x1, y2 - y1]
  // If the line is farther from the center than all corners, the whole box is on one side of the line.
  return Math.abs(dx * (y - y1) - dy * (x - x1)) <= Math.abs(dx) * halfH + Math.abs(dy) * halfW
}

/** `startTrim` and `endTrim` shorten the path at both ends, to leave space for the markers. */
export function routePathData(route: FlatXyRoute, startTrim: number, endTrim: number): EdgePath {
  const last = route.length - 4
  const sx = route[0]!
  const sy = route[1]!
  const ex = route[last + 2]!
  const ey = route[last + 3]!
  const firstLength = lengthAt(route, 0)
  const lastLength = lengthAt(route, last)
  // The directions of the first segment (`ux`, `uy`) and the last segment (`vx`, `vy`), as unit vectors. They are 0 if
  // the segment has no length.
  const ux = (route[2]! - sx) / (firstLength || 1)
  const uy = (route[3]! - sy) / (firstLength || 1)
  const vx = (ex - route[last]!) / (lastLength || 1)
  const vy = (ey - route[last + 1]!) / (lastLength || 1)
  const scale = last === 0 && startTrim + endTrim > firstLength ? firstLength / (startTrim + endTrim) : 1
  const atStart = Math.min(startTrim * scale, firstLength)
  const atEnd = Math.min(endTrim * scale, lastLength)
  let d = formatSvgNumbers`M${sx + atStart * ux},${sy + atStart * uy}`
  let inX = ux
  let inY = uy
  let before = firstLength - atStart
  for (let at = 2; at <= last; at += 2) {
    const x = route[at]!
    const y = route[at + 1]!
    const outLength = lengthAt(route, at)
    const outX = (route[at + 2]! - x) / (outLength || 1)
    const outY = (route[at + 3]! - y) / (outLength || 1)
    // Two corners share the segment between them, so each can use half of its length.
    const after = at === last ? outLength - atEnd : outLength / 2
    const radius = Math.max(0, Math.min(CORNER_RADIUS, before, after))
    d += formatSvgNumbers`L${x - radius * inX},${y - radius * inY}Q${x},${y} ${x + radius * outX},${y + radius * outY}`
    inX = outX
    inY = outY
    before = outLength / 2
  }
  d += formatSvgNumbers`L${ex - atEnd * vx},${ey - atEnd * vy}`
  return { d, sx, sy, sdx: -ux, sdy: -uy, ex, ey, edx: vx, edy: vy }
}

const lengthAt = (route: FlatXyRoute, at: number) =>
  Math.sqrt((route[at + 2]! - route[at]!) ** 2 + (route[at + 3]! - route[at + 1]!) ** 2)

function directionOf(dx: number, dy: number): [x: number, y: number, length: number] {
  const length = Math.hypot(dx, dy)
  return length === 0 ? [0, 0, 0] : [dx / length, dy / length, length]
}

export function loopPathData(
  block: BlockItem,
  loopNumber: number,
  startTrim: number,
  endTrim: number,
): EdgePath {
  const { x, y, radius, start, end } = loopArc(block, loopNumber)
  const at = (angle: number) => [x + radius * Math.cos(angle), y + radius * Math.sin(angle)] as const
  const [from, to] = [start + startTrim / radius, end - endTrim / radius]
  const fullCircle = 2 * Math.PI
  const sweep = (((to - from) % fullCircle) + fullCircle) % fullCircle || fullCircle
  const [[fromX, fromY], [toX, toY]] = [at(from), at(to)]
  const [[sx, sy], [ex, ey]] = [at(start), at(end)]
  const [sdx, sdy, atStart] = directionOf(sx - fromX, sy - fromY)
  const [edx, edy, atEnd] = directionOf(ex - toX, ey - toY)
  return {
    d: formatSvgNumbers`M${fromX},${fromY}A${radius},${radius} 0 ${sweep > Math.PI ? 1 : 0} 1 ${toX},${toY}`,
    ...{ sx, sy, ex, ey },
    ...(atStart > 0 ? { sdx, sdy } : { sdx: Math.sin(start), sdy: -Math.cos(start) }),
    ...(atEnd > 0 ? { edx, edy } : { edx: -Math.sin(end), edy: Math.cos(end) }),
  }
}
