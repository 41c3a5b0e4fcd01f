// Places the labels of edges, and calculates how much additional space they need.
import { LabelObstacles } from '../../scene/labelObstacles.ts'
import {
  type CutThroughDiagram,
  movePointsPastCuts,
  placeLabelsAndMakeSpace,
} from '../../scene/placeLabelsAndMakeSpace.ts'
import type { LineRoutingResult } from '../../scene/routeAround.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import {
  type BlockLayout,
  blockOutlineRect,
  type EdgeObstacleBox,
  hasFixedSize,
} from './blockDiagramLayout.ts'
import { loopArc, type SelfLoopArc } from './outlineIntersections.ts'
import type { BlockConnection, ConnectedBlockPair, FlatXyRoute } from './routeBlockEdge.ts'

/**
 * Free space between two neighbouring labels in a stack, so a stack of n labels contains n - 1 of
 * these gaps.
 */
const LABEL_GAP = 4
/**
 * Length of line that has to stay visible at each end of a label or a stack of labels.
 */
const END_MARGIN = 8

/**
 * An empty `route` marks a loop from a block to itself. Otherwise it is a flat list x0, y0, x1, y1
 * and so on. The functions below move labels by assigning to these objects in place, so an edge
 * must not be shared between alternative layouts.
 */
export interface RoutedEdge extends Pick<LineRoutingResult, 'route' | 'crossesBoxes'> {
  connection: BlockConnection
  /** Center of the label. */
  lx: number
  ly: number
  /** The segment of the route on which the label is placed. Empty for a loop. */
  leg: FlatXyRoute
}

/**
 * Adds 4 on the left and 4 on the right. Heights are used without padding, so measure widths with
 * this function wherever labels are compared with each other or with boxes.
 */
const paddedWidth = ({ width }: LabelBlock) => width + 8

function labelHitsObstacle(
  x: number,
  y: number,
  { label, start, end }: BlockConnection,
  obstacles: readonly EdgeObstacleBox[],
): boolean {
  // The two blocks that the edge connects don't count, because its label may well be close to
  // them.
  return obstacles.some(other => other !== start && other !== end && labelCovers(x, y, label, other))
}

/**
 * Both are given by their centers, so they overlap if the distance is less than half of the summed
 * sizes on both axes. A label of width 32 counts as 40, and beside a box of width 60 it needs a
 * distance of 50. Merely touching is no hit.
 */
const labelCovers = (x: number, y: number, label: LabelBlock, other: EdgeObstacleBox) =>
  Math.abs(x - other.x) < (paddedWidth(label) + other.bw) / 2 &&
  Math.abs(y - other.y) < (label.height + other.bh) / 2

/** Puts the label in the middle of the longest segment, or next to the loop. */
export function createRoutedEdge(
  connection: BlockConnection,
  { route, crossesBoxes }: Pick<LineRoutingResult, 'route' | 'crossesBoxes'>,
): RoutedEdge {
  return { connection, crossesBoxes, ...initialLabelPosition(connection, route) }
}

/**
 * Returns the route as well, so that callers can assign the whole result to an edge and get a
 * route, segment and label center that fit together.
 */
function initialLabelPosition({ label, start, pairIndex }: BlockConnection, route: FlatXyRoute) {
  // A width of 0 means that there is no label. The empty `leg` keeps such an edge out of the
  // groups for parallel labels.
  if (label.width === 0) return { route, leg: [], lx: 0, ly: 0 }
  if (route.length === 0) {
    // `pairIndex` counts from 0, but `loopArc` is called with a number from 1 here and everywhere
    // else in this module. All calls have to agree, or labels and bounds wouldn't match the loop.
    const { x, y, radius } = loopArc(start, pairIndex + 1)
    return { route, leg: [], lx: x + radius + 6 + label.width / 2, ly: y - radius / 2 }
  }
  const leg = longestSegment(route)
  return { route, leg, lx: (leg[0]! + leg[2]!) / 2, ly: (leg[1]! + leg[3]!) / 2 }
}

/** Moves all labels to free positions. If there isn't enough space, `stretch` inserts it between the blocks. */
export function placeEdgeLabels(
  routed: readonly RoutedEdge[],
  layout: BlockLayout,
  stretch: (cuts: readonly CutThroughDiagram[]) => BlockLayout,
): void {
  // A loop has no route of its own, so its arc is turned into a polyline that can serve as an
  // obstacle like the other lines.
  const lineOf = ({ route, connection: { start, pairIndex } }: RoutedEdge) =>
    route.length > 0 ? route : loopPolyline(loopArc(start, pairIndex + 1))
  // Only loops bring their own list of candidate positions. For other edges the key `spots` is
  // absent, not undefined.
  const labelPosition = (edge: RoutedEdge, line: FlatXyRoute) => {
    const spots = edge.route.length === 0 ? { spots: spotsAroundLoop(edge.connection) } : {}
    return { x: edge.lx, y: edge.ly, line, ...spots }
  }
  const createObstacles = ({ blocks, headings }: BlockLayout, lines: readonly FlatXyRoute[]) =>
    new LabelObstacles([...blocks, ...headings].map(blockOutlineRect), lines)
  const lines = routed.map(lineOf)
  // Edges without a label are dropped here, so positions in `labels` and `routed` differ. `index`
  // keeps the position in `routed`, which is needed to find the line again after a stretch.
  const labels = routed.flatMap((edge, index) => {
    const { label } = edge.connection
    if (label.width === 0) return []
    return [{ edge, index, w: paddedWidth(label), h: label.height, ...labelPosition(edge, lines[index]!) }]
  })
  // A function instead of a list, so that the outlines are computed from the blocks as they are at
  // the time of the call.
  const getSolidBoxes = () => layout.blocks.filter(hasFixedSize).map(blockOutlineRect)
  placeLabelsAndMakeSpace(labels, createObstacles(layout, lines), getSolidBoxes, cuts => {
    // Has to come before the labels are reset, because the position of a loop is derived from its
    // start block, which the stretch may move.
    const stretched = stretch(cuts)
    // The routes are shifted by the same cuts, and each label starts again from the default
    // position on its moved route. Positions from before the stretch would no longer lie on the
    // lines.
    for (const edge of routed)
      Object.assign(edge, initialLabelPosition(edge.connection, movePointsPastCuts(cuts, edge.route)))
    const movedLines = routed.map(lineOf)
    // Updates the existing objects instead of creating new ones, since `placeLabelsAndMakeSpace`
    // and the final loop below work with this same array.
    for (const label of labels) Object.assign(label, labelPosition(label.edge, movedLines[label.index]!))
    return createObstacles(stretched, movedLines)
  })
  // Until here the final centers exist only in `labels`, so they are copied back to the edges.
  for (const { edge, x, y } of labels) {
    edge.lx = x
    edge.ly = y
  }
}

/** Number of line segments that approximate a loop. */
const LOOP_SEGMENTS = 8

function loopPolyline({ x, y, radius, start, end }: SelfLoopArc): FlatXyRoute {
  // Brings the angle into the range from 0 to below a full turn. The remainder has the sign of its
  // left operand in JavaScript, so two turns are added first. From 3π/2 to π/2 the difference is
  // -π, which becomes 3π and then π.
  const sweep = (end - start + 4 * Math.PI) % (2 * Math.PI)
  const line: number[] = []
  // Includes both ends of the arc, so 8 segments give 9 points.
  for (let segment = 0; segment <= LOOP_SEGMENTS; segment++) {
    const angle = start + (sweep * segment) / LOOP_SEGMENTS
    line.push(x + radius * Math.cos(angle), y + radius * Math.sin(angle))
  }
  return line
}

/**
 * Candidate centers for the label of a loop: to the upper left, above, at the lower right, and
 * higher up on the right side. The default position on the right isn't among them, as it is
 * already the label's starting point.
 */
function spotsAroundLoop({ start, label, pairIndex }: BlockConnection): { x: number; y: number }[] {
  const { x, y, radius } = loopArc(start, pairIndex + 1)
  const [distance, h] = [radius + 6 + label.width / 2, label.height]
  const above = y - radius - 2 - h / 2
  return [
    { x: x - distance, y: y - 2 - h / 2 },
    ...[0, -1, 1].map(direction => ({ x: x + (direction * label.width) / 2, y: above })),
    { x: x + 6 + label.width / 2, y: y + radius + 2 + h / 2 },
    // Positions above the labels of other loops.
    ...Array.from({ length: pairIndex }, (_, at) => ({ x: x + distance, y: y - radius / 2 - (at + 1) * h })),
  ]
}

function longestSegment(route: FlatXyRoute): FlatXyRoute {
  // The sum of both distances equals the length of a horizontal or vertical segment, and needs no
  // square root. Slanted segments count as longer than they are.
  const lengthAt = (at: number) =>
    Math.abs(route[at + 2]! - route[at]!) + Math.abs(route[at + 3]! - route[at + 1]!)
  let longest = 0
  // Advances by one point, or two numbers. In the route 0,0, 0,10, 30,10 the segments measure 10
  // and 30, so the result is 0,10, 30,10. Of equally long segments the first is kept.
  for (let at = 2; at + 3 < route.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return route.slice(longest, longest + 4)
}

/**
 * Groups edges with labels by the two blocks that they connect, separately for straight and bent edges. A bent edge
 * that would be alone in its group is left out.
 */
export function groupEdgesByBlockPair(routedEdges: readonly RoutedEdge[]): RoutedEdge[][] {
  const straight = new Map<ConnectedBlockPair, RoutedEdge[]>()
  const bent = new Map<ConnectedBlockPair, RoutedEdge[]>()
  for (const edge of routedEdges) {
    const { pair } = edge.connection
    // Skips loops and edges without a label, so each edge in a group has a segment to move its
    // label along.
    if (edge.leg.length === 0) continue
    const groups = isStraight(edge) ? straight : bent
    const group = groups.get(pair)
    if (group) group.push(edge)
    else groups.set(pair, [edge])
  }
  // A straight edge stays even if it is alone, because `spreadParallelLabels` also reports when a
  // single line is too short for its label.
  return [...straight.values(), ...[...bent.values()].filter(group => group.length > 1)]
}

/**
 * Requires a filled `leg`. In an empty one both values are undefined and would compare as equal.
 */
export const isLabelOnVerticalSegment = ({ leg }: RoutedEdge) => leg[0] === leg[2]
const isStraight = ({ route }: RoutedEdge) => route.length === 4

/** Returns how much longer a straight edge has to be to remain visible on both sides of its label. */
function missingLength(edge: RoutedEdge): number {
  const { leg, connection } = edge
  const isVertical = isLabelOnVerticalSegment(edge)
  // Bent and slanted edges report nothing missing.
  if (!isStraight(edge) || !(isVertical || leg[1] === leg[3])) return 0
  const length = isVertical ? Math.abs(leg[3]! - leg[1]!) : Math.abs(leg[2]! - leg[0]!)
  const extent = isVertical ? connection.label.height : paddedWidth(connection.label)
  // A vertical edge of length 30 with a label of height 20 needs 20 + 16, so 6 are missing.
  return Math.max(0, extent + 2 * END_MARGIN - length)
}

/**
 * Stacks overlapping labels along their lines, without covering the headings of composites. Returns how much space is
 * missing for the labels or the lines.
 */
export function spreadParallelLabels(
  group: readonly RoutedEdge[],
  blocks: readonly EdgeObstacleBox[],
  headings: readonly EdgeObstacleBox[],
): number {
  // The first edge decides the direction for the whole group, which must not be empty.
  const isVertical = isLabelOnVerticalSegment(group[0]!)
  // Offsets into `leg`: 0 and 2 are the x coordinates, 1 and 3 the y coordinates.
  const [along, across] = isVertical ? [1, 0] : [0, 1]
  // Stacking needs segments that all run in the same direction. Otherwise the labels stay where
  // they are.
  if (group.some(({ leg }) => leg[across] !== leg[across + 2])) return 0
  if (!group.some((edge, index) => group.some((other, at) => at > index && overlapArea(edge, other) > 0)))
    return group.reduce((max, edge) => Math.max(max, missingLength(edge)), 0)

  // Becomes the range that all segments share: 0 to 100 and 20 to 120 give 20 to 100. If they
  // share nothing, `high` is below `low`, and the missing space grows by that distance.
  let [low, high] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (const { leg } of group) {
    low = Math.max(low, Math.min(leg[along]!, leg[along + 2]!))
    high = Math.min(high, Math.max(leg[along]!, leg[along + 2]!))
  }
  const extents = group.map(({ connection: { label } }) => (isVertical ? label.height : paddedWidth(label)))
  const neededLength = extents.reduce((sum, extent) => sum + extent, 0) + LABEL_GAP * (group.length - 1)
  // A function because headings can narrow the range further down.
  const availableLength = () => high - low - 2 * END_MARGIN
  if (neededLength > availableLength()) return neededLength - availableLength()

  const stackLabels = () => {
    // Centers the stack in the range. With a range from 0 to 100 and two labels of height 20, 44
    // are needed, so the stack starts at 28 and the centers are 38 and 62.
    let next = (low + high - neededLength) / 2
    return group.map(({ lx, ly }, index) => {
      const center = next + extents[index]! / 2
      next += extents[index]! + LABEL_GAP
      // Changes only the coordinate along the line, so that each label stays on its own edge.
      return isVertical ? ([lx, center] as const) : ([center, ly] as const)
    })
  }
  let positions = stackLabels()
  const isHit = (heading: EdgeObstacleBox) =>
    group.some(({ connection }, index) => labelHitsObstacle(...positions[index]!, connection, [heading]))
  for (const heading of headings) {
    if (!isHit(heading)) continue
    if (!isVertical) return 0
    // Cuts the range off at the heading, on whichever side of the middle it lies. As the range
    // only shrinks, a later restacking can't reach this heading again.
    if (heading.y > (low + high) / 2) high = heading.y - heading.bh / 2
    else low = heading.y + heading.bh / 2
    if (neededLength > availableLength()) return neededLength - availableLength()
    positions = stackLabels()
  }
  if (group.some(({ connection }, index) => labelHitsObstacle(...positions[index]!, connection, blocks)))
    return 0
  // Edges are changed only after all checks have passed, so an early return leaves the whole group
  // untouched.
  group.forEach((edge, index) => {
    const [lx, ly] = positions[index]!
    Object.assign(edge, { lx, ly })
  })
  return 0
}

function overlapArea(a: RoutedEdge, b: RoutedEdge): number {
  const [first, second] = [a.connection.label, b.connection.label]
  // The cap matters if one label lies within the extent of the other. Widths of 40 and 100 at a
  // distance of 10 give 70 - 10 = 60, but no more than 40 can overlap.
  const overlapLength = (distance: number, sizes: number, maxLength: number) =>
    Math.max(0, Math.min(sizes / 2 - Math.abs(distance), maxLength))
  const [widthA, widthB] = [paddedWidth(first), paddedWidth(second)]
  const heights = first.height + second.height
  return (
    overlapLength(a.lx - b.lx, widthA + widthB, Math.min(widthA, widthB)) *
    overlapLength(a.ly - b.ly, heights, Math.min(first.height, second.height))
  )
}

/** Returns the area in which labels overlap each other or are too long for their lines. */
export function labelOverlapArea(routedEdges: readonly RoutedEdge[]): number {
  const labeled = routedEdges.filter(({ connection }) => connection.label.width > 0)
  let area = 0
  for (let a = 0; a < labeled.length; a++) {
    // Multiplied by the label's height to get an area, so that it can be added to the overlaps.
    area += missingLength(labeled[a]!) * labeled[a]!.connection.label.height
    for (let b = a + 1; b < labeled.length; b++) area += overlapArea(labeled[a]!, labeled[b]!)
  }
  return area
}

export interface BlockDrawingBounds {
  left: number
  top: number
  right: number
  bottom: number
}

/** Returns the bounds of the grid, including loops, routes and labels that extend beyond it. */
export function measureEdgeExtents(
  { width, height }: { width: number; height: number },
  routed: readonly RoutedEdge[],
): BlockDrawingBounds {
  // Starts with the grid itself, so the bounds can grow but not shrink. `left` and `top` are 0 or
  // negative.
  const extents = { left: 0, top: 0, right: width, bottom: height }
  const add = (x: number, y: number, w: number, h: number) => {
    extents.left = Math.min(extents.left, x - w / 2)
    extents.top = Math.min(extents.top, y - h / 2)
    extents.right = Math.max(extents.right, x + w / 2)
    extents.bottom = Math.max(extents.bottom, y + h / 2)
  }
  for (const { connection, route, lx, ly } of routed) {
    const { start, pairIndex, label } = connection
    if (route.length === 0) {
      const { x, y, radius } = loopArc(start, pairIndex + 1)
      // Reserves the full circle and 1 more on each side, although the loop is only an arc of it.
      add(x, y, 2 * radius + 2, 2 * radius + 2)
    }
    // Visits only the bends: the first and last points of the route are left out, and a straight
    // route adds nothing.
    for (let at = 2; at + 3 < route.length; at += 2) add(route[at]!, route[at + 1]!, 2, 2)
    if (label.width > 0) add(lx, ly, paddedWidth(label), label.height)
  }
  return extents
}
