// Positions the ends of links at their boxes: on the visible outline, and at a distance from each other. Routes have
// three numbers for each point: x, y and the axis (see `LayoutLink`).

import type {
  ClockwiseSideIndex,
  LayoutDirection,
  LayoutLink,
  LayoutNode,
} from '../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection, nodeSideOfPoint } from '../layout/cluster/layoutGeometry.ts'
import { makeLayoutEdge } from '../layout/layered/layeredLayoutTypes.ts'
import { hasMergedEdges } from '../layout/layered/routes/mergedEdges.ts'
import type { Rect } from '../layout/routes.ts'
import { isLeftOrRightSide } from '../shapes/shapeGeometry.ts'
import { insetPortOnShape } from '../shapes/shapes.ts'
import { edgePathPoints } from '../svg/edgePath.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import type { MeasuredGraphNode } from './graphLayout.ts'

/** Returns the direction away from the node on this side, as x and y. */
function outwardDirection(side: ClockwiseSideIndex): readonly [x: number, y: number] {
  const sign = side === 1 || side === 2 ? 1 : -1
  return isLeftOrRightSide(side) ? [sign, 0] : [0, sign]
}

/** One end of a link between two different nodes. */
export interface LinkEndAtNode {
  link: LayoutLink
  /** Index of the end's x coordinate in `link.route`. */
  at: number
  node: number
  side: ClockwiseSideIndex
  /**
   * Where the line continues: the next point of its route, measured along the side (x for the top and bottom, y for the
   * left and right).
   */
  toward: number
}

/** x for an end at the top or bottom of a node, y for one at the left or right. */
export const linkEndPositionAlongSide = ({ link, at, side }: LinkEndAtNode) => link.route[at + (side & 1)]!

/**
 * Groups the ends of links by the side of the node that they touch. On each side, they are sorted by where their links
 * come from.
 */
export function linkEndsBySide(
  nodes: readonly Pick<MeasuredGraphNode, 'box'>[],
  links: readonly LayoutLink[],
): LinkEndAtNode[][] {
  const sides = new Map<number, LinkEndAtNode[]>()
  const add = (link: LayoutLink, at: number, neighbor: number, node: number) => {
    const side = nodeSideOfPoint(link.route, at, nodes[node]!.box)
    if (side < 0) return
    const end = {
      link,
      at,
      node,
      side: side as ClockwiseSideIndex,
      toward: link.route[neighbor + (side & 1)]!,
    }
    const key = 4 * node + side
    const ends = sides.get(key)
    if (ends) ends.push(end)
    else sides.set(key, [end])
  }
  for (const link of links) {
    if (link.src === link.dst || link.route.length < 6) continue
    const last = link.route.length - 3
    add(link, 0, 3, link.src)
    add(link, last, last - 3, link.dst)
  }
  for (const ends of sides.values()) if (ends.length > 1) ends.sort((a, b) => a.toward - b.toward)
  return [...sides.values()]
}

/** Returns the kind of the marker at this end, as in `LineMarkers`. */
export function markerAt({ link: { markers = [0, 1] }, at }: Pick<LinkEndAtNode, 'link' | 'at'>): number {
  return markers[at === 0 ? 0 : 1]
}

/** Groups ends with the same key. The groups are sorted by their keys, which have to be small integers. */
export function groupEnds(
  ends: readonly LinkEndAtNode[],
  keyOf: (end: LinkEndAtNode) => number,
): LinkEndAtNode[][] {
  const groups: LinkEndAtNode[][] = []
  for (const end of ends) {
    const group = groups[keyOf(end)]
    if (group) group.push(end)
    else groups[keyOf(end)] = [end]
  }
  return groups.filter(Boolean)
}

/** The part of a marker that other lines may not touch. */
export interface MarkerSize {
  width: number
  length: number
  /** By how much the marker shortens its line. */
  inset: number
}

export const LINE_WITHOUT_MARKER: MarkerSize = { width: 0, length: 0, inset: 0 }

/** The sizes of the markers of `writeMarker`. The indices are the numbers that `markerKind` returns. */
export const MARKER_SIZES: readonly MarkerSize[] = [
  LINE_WITHOUT_MARKER,
  { width: 6.75, length: 8, inset: 7 },
  { width: 7, length: 8, inset: 8 },
  { width: 7, length: 8, inset: 4 },
]

/**
 * Distributes the ends on one side of a node, in the given order. Returns the offset of each end from the middle of the
 * side. If `length` is too short for different markers next to each other, ends with the same marker share a point.
 * `markerSizes` contains the size of each kind of marker. Without it, all ends have their own points.
 */
export function distributeEnds(
  ends: readonly LinkEndAtNode[],
  length: number,
  maxGap: number,
  markerSizes?: readonly MarkerSize[],
): { end: LinkEndAtNode; offset: number }[] {
  const gapBetween = (count: number) => Math.min(maxGap, Math.max(0, length / Math.max(1, count - 1)))
  const gap = gapBetween(ends.length)
  const isCovered = (end: LinkEndAtNode, index: number) => {
    const [marker, before] = [markerAt(end), markerAt(ends[index - 1] ?? end)]
    return marker !== before && gap < (markerSizes![marker]!.width + markerSizes![before]!.width) / 2
  }
  if (!markerSizes || !ends.some(isCovered))
    return ends.map((end, index) => ({ end, offset: (index - (ends.length - 1) / 2) * gap }))
  const positions = new Map(ends.map((end, index) => [end, index]))
  const meanPosition = (group: readonly LinkEndAtNode[]) =>
    group.reduce((sum, end) => sum + positions.get(end)!, 0) / group.length
  const groups = groupEnds(ends, markerAt).sort((a, b) => meanPosition(a) - meanPosition(b))
  return groups.flatMap((group, index) => {
    const offset = (index - (groups.length - 1) / 2) * gapBetween(groups.length)
    return group.map(end => ({ end, offset }))
  })
}

/** Distance between a marker and the first bend of a line that runs past it. */
const BEND_MARGIN = 4
/** Two lines that cross so close behind a marker would look tangled. */
const MIN_MARKER_TO_CROSSING_DISTANCE = 12
/** A line may cut off the corners of another line's marker by this much. */
const CORNER_TOLERANCE = 0.5

/**
 * If a line would run through the marker of another line on the same side of a node, or closely past it, makes it run
 * straight until it has passed that marker.
 */
export function bendBehindMarkers(
  endsBySide: readonly (readonly LinkEndAtNode[])[],
  markerSizes: readonly MarkerSize[],
): void {
  for (const side of endsBySide) {
    // The index of a link's last point changes when a bend is added at the other end.
    const ends = side.map(end => ({ ...end, at: end.at === 0 ? 0 : end.link.route.length - 3 }))
    if (ends.every(end => markerAt(end) === markerAt(ends[0]!))) continue
    /** Ends can share a marker, so there are only as many markers as fit on the side. */
    const markers = new Map<string, { kind: number; length: number; area: Rect }>()
    for (const end of ends) {
      const kind = markerAt(end)
      const { width, length } = markerSizes[kind]!
      if (length === 0) continue
      const [outX, outY] = outwardDirection(end.side)
      const reach = length + MIN_MARKER_TO_CROSSING_DISTANCE
      const x = end.link.route[end.at]! + (outX * reach) / 2
      const y = end.link.route[end.at + 1]! + (outY * reach) / 2
      const [alongSide, across] = [width / 2 - CORNER_TOLERANCE, reach / 2 - CORNER_TOLERANCE]
      const [w, h] = end.side & 1 ? [across, alongSide] : [alongSide, across]
      markers.set(`${kind} ${x} ${y}`, { kind, length, area: [x - w, y - h, x + w, y + h] })
    }
    const lengthsToPass = ends.map(end => {
      const { route } = end.link
      const insetAt = (at: number) => markerSizes[markerAt({ link: end.link, at })]!.inset
      const line = edgePathPoints(route, insetAt(0), insetAt(route.length - 3))
      const crossed = [...markers.values()].filter(
        ({ kind, area }) => kind !== markerAt(end) && polylineCrossesBox(line, ...area),
      )
      return Math.max(0, ...crossed.map(({ length }) => length + BEND_MARGIN))
    })
    if (lengthsToPass.every(length => length === 0)) continue
    const turns = ends.map(end => {
      const position = linkEndPositionAlongSide(end)
      return { position, direction: Math.sign(firstBendCoordinateAlongSide(end) - position) }
    })
    // Lines that start behind such a line and turn in the same direction would cross it if they turned earlier.
    const straightLengths = turns.map(({ position, direction }) =>
      Math.max(
        ...turns.map((other, index) =>
          other.direction === direction && (other.position - position) * direction >= 0
            ? lengthsToPass[index]!
            : 0,
        ),
      ),
    )
    ends.forEach((end, index) => {
      bendAfter(end, straightLengths[index]!)
    })
  }
}

/** Makes a line run straight away from its node for this distance before it bends. */
function bendAfter({ link: { route }, at: end, side }: LinkEndAtNode, straightLength: number): void {
  const at = end === 0 ? 0 : route.length - 3
  const [outX, outY] = outwardDirection(side)
  const [x, y, axis] = route.slice(at, at + 3) as [number, number, number]
  const next = at + (at === 0 ? 3 : -3)
  const distanceToNext = (route[next]! - x) * outX + (route[next + 1]! - y) * outY
  // The line must neither run past its next point and back, nor along the side of the other node.
  const room = route.length > 6 ? distanceToNext : distanceToNext / 2
  const distance = Math.min(room, straightLength)
  if (distance > 0) route.splice(at === 0 ? 3 : at, 0, x + outX * distance, y + outY * distance, axis)
}

/** With more lines on one side of a node, comparing them would take too long, and their markers don't fit anyway. */
const MAX_LINES_TO_COMPARE = 100

/**
 * Like `bendBehindMarkers`, for lines without curves. These leave a node at any angle, and so do their markers. If one
 * of them would run through the marker of another, all lines on that side leave the node at a right angle.
 */
export function bendStraightLinesBehindMarkers(
  nodes: readonly MeasuredGraphNode[],
  links: readonly LayoutLink[],
): void {
  for (const ends of linkEndsBySide(nodes, links)) {
    if (ends.length > MAX_LINES_TO_COMPARE || ends.every(end => markerAt(end) === markerAt(ends[0]!)))
      continue
    const lines = ends.map(end => {
      const route = routeBetweenOutlines(end.link, nodes)
      const [at, next] = end.at === 0 ? [0, 3] : [route.length - 3, route.length - 6]
      const [x, y, nextX, nextY] = [route[at]!, route[at + 1]!, route[next]!, route[next + 1]!]
      const distance = Math.hypot(nextX - x, nextY - y) || 1
      const [dx, dy] = [(nextX - x) / distance, (nextY - y) / distance]
      return { x, y, nextX, nextY, dx, dy, kind: markerAt(end), marker: MARKER_SIZES[markerAt(end)]! }
    })
    const isMarkerCrossed = lines.some(({ x, y, dx, dy, kind, marker: { width, length } }) => {
      /** Returns how far a point is from the end of the line, first along the line and then across it. */
      const fromEnd = (toX: number, toY: number) => [
        (toX - x) * dx + (toY - y) * dy,
        (toY - y) * dx - (toX - x) * dy,
      ]
      const crossesMarker = (other: (typeof lines)[number]) => {
        const segment = [...fromEnd(other.x, other.y), ...fromEnd(other.nextX, other.nextY)]
        return polylineCrossesBox(segment, 0, -width / 2, length, width / 2)
      }
      return length > 0 && lines.some(other => other.kind !== kind && crossesMarker(other))
    })
    const maxLength = Math.max(...lines.map(({ marker }) => marker.length))
    if (isMarkerCrossed) for (const end of ends) bendAfter(end, maxLength + BEND_MARGIN)
  }
}

/**
 * Returns where the line runs after its first turn, as a coordinate along the side of the node. `step` is the direction
 * in the route: 3 for forward, -3 for backward.
 */
export function firstBendCoordinateAlongSide(
  { link: { route }, at: end, side }: Pick<LinkEndAtNode, 'link' | 'at' | 'side'>,
  step: 3 | -3 = end === 0 ? 3 : -3,
): number {
  const along = side & 1
  let at = end + step
  while (Math.abs((route[at + along] ?? Number.NaN) - route[end + along]!) < 0.5) at += step
  const runsAlongSide = (point: number) => route[point - step + 1 - along] === route[point + 1 - along]
  while (runsAlongSide(at) && route[at + step] !== undefined && runsAlongSide(at + step)) at += step
  return route[at + along] ?? route[end + along]!
}

export const TOTAL_MARGIN_AROUND_LINK_ENDS = 28

/**
 * Moves the ends on each side of a node apart: by `maxGap`, or by less if the side is short. If a line runs straight to
 * its first bend, the bend moves as well. See `distributeEnds` for `markerSizes`.
 */
export function spreadLinkEnds(
  nodes: readonly MeasuredGraphNode[],
  links: readonly LayoutLink[],
  maxGap: number,
  markerSizes?: readonly MarkerSize[],
): void {
  for (const ends of linkEndsBySide(nodes, links)) {
    const { node, side } = ends[0]!
    const { w, h, box } = nodes[node]!
    // For boxes with a `span`, the layout has already spread the ends.
    if (ends.length < 2 || box.span > 0) continue
    const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
    const length = isLeftOrRightSide(side) ? height : width
    const middle = isLeftOrRightSide(side) ? box.y : box.x
    // The layout lets all of these lines start at the same point, so sort them by where they turn.
    const bendPositions = new Map(ends.map(end => [end, firstBendCoordinateAlongSide(end)]))
    ends.sort((a, b) => bendPositions.get(a)! - bendPositions.get(b)!)
    const distributed = distributeEnds(ends, length - TOTAL_MARGIN_AROUND_LINK_ENDS, maxGap, markerSizes)
    for (const { end: linkEnd, offset } of distributed) {
      const { link, at } = linkEnd
      const { route } = link
      const end = at + (side & 1)
      const step = at === 0 ? 3 : -3
      const position = middle + offset
      const isOffset = (point: number) => Math.abs((route[point] ?? route[end]!) - route[end]!) >= 0.5
      if (!isOffset(end + step) && isOffset(end + 2 * step)) moveBend(route, end + step, step, side, position)
      route[end] = position
    }
  }
}

/**
 * Moves a bend along the side of the node. If the line then runs parallel to the side, the end of the bend's curve
 * moves, too, so that the line doesn't run backward.
 */
function moveBend(
  route: number[],
  bend: number,
  step: 3 | -3,
  side: ClockwiseSideIndex,
  position: number,
): void {
  const across = side & 1 ? -1 : 1
  const [curve, next] = [bend + step, bend + 2 * step]
  const runsAlongSide =
    route[curve + across] === route[bend + across] && route[next + across] === route[bend + across]
  if (runsAlongSide) {
    const moved = position + route[curve]! - route[bend]!
    const isForward = route[next]! > route[curve]!
    route[curve] = isForward ? Math.min(moved, route[next]!) : Math.max(moved, route[next]!)
  }
  route[bend] = position
}

/**
 * Whether two lines run so close to each other that they look like one. `markerLength` is how far lines run straight at
 * their ends.
 */
export function hasMergedLinks(
  links: readonly LayoutLink[],
  direction: LayoutDirection,
  markerLength: number,
): boolean {
  const [across, along] = isHorizontalDirection(direction) ? [1, 0] : [0, 1]
  const edges = links
    .filter(({ src, dst, route }) => src !== dst && route.length >= 6)
    .map(({ src, dst, route }) => {
      const points: number[] = []
      for (let at = 0; at < route.length; at += 3) points.push(route[at + across]!, route[at + along]!)
      const reversed = points.at(-1)! < points[1]!
      const lead = reversed ? -markerLength : markerLength
      points.splice(2, 0, points[0]!, points[1]! + lead)
      points.splice(-2, 0, points.at(-2)!, points.at(-1)! - lead)
      return { ...makeLayoutEdge(src, dst), points, reversed }
    })
  return hasMergedEdges(edges, [...edges.keys()], 0)
}

/** How far a line may be moved with its end. Other boxes are normally farther away than this. */
export const MAX_LINK_END_SHIFT = 24
/**
 * If the straight part before a line's first bend has several points, they move with the line's end only if the part is
 * at most this long. No box is near such a short part.
 */
const MAX_LEAD_LENGTH = 40
/** If a line's first turn is at most this far from the node, it may move as far as the line's end does. */
const MAX_TURN_DISTANCE = 100
/** Prevents an endless loop if groups contain each other. */
const MAX_NESTING = 10_000

export interface MovedLinkEnd {
  end: LinkEndAtNode
  /** The number of points after the end that moved with it, and their original position along the side. */
  movedPointCount: number
  originalPosition: number
}

/**
 * Moves an end along the side of its node. If the line runs straight to its first bend or to the border of a group,
 * that part moves, too.
 */
export function moveLinkEnd(
  end: LinkEndAtNode,
  position: number,
  nodes: readonly MeasuredGraphNode[],
  maxShift = MAX_LINK_END_SHIFT,
): MovedLinkEnd {
  const { link, at, side, node } = end
  const { route } = link
  const along = side & 1
  const across = 1 - along
  const step = at === 0 ? 3 : -3
  const neighbor = route[at + step + along]!
  const isOnRun = (point: number) => Math.abs((route[point + along] ?? Number.NaN) - neighbor) < 0.5
  let last = at + step
  let isAtBorder = onEnclosingGroupBorder(node, route[last]!, route[last + 1]!, nodes)
  while (!isAtBorder && isOnRun(last + step)) {
    last += step
    isAtBorder = onEnclosingGroupBorder(node, route[last]!, route[last + 1]!, nodes)
  }
  const turnsAt = (point: number) =>
    Math.abs((route[point + step + across] ?? Number.NaN) - route[point + across]!) < 0.5
  // The line may turn immediately after the border. Then the turn has to move, too, to stay in line with the point on
  // the border.
  if (isAtBorder && isOnRun(last + step) && turnsAt(last + step)) last += step
  // Usually, only the point next to the end may move. A short straight part before the first bend moves completely.
  const isFirstBend =
    route[last + step] !== undefined &&
    isOnRun(at) &&
    (last === at + step || Math.abs(route[last + across]! - route[at + across]!) <= MAX_LEAD_LENGTH)
  // Moving a turn only changes the length of the stretch after it, so it may move farther than other points.
  const canMoveFar =
    turnsAt(last) && Math.abs(route[last + across]! - route[at + across]!) <= MAX_TURN_DISTANCE
  if (!(isAtBorder || isFirstBend) || (!canMoveFar && Math.abs(neighbor - position) > maxShift)) last = at
  const from = last !== at || isOnRun(at) ? neighbor : position
  if (last !== at) moveBend(route, last + along, step, side, position)
  for (let point = at; point !== last + step; point += step) route[point + along] = position
  return { end, movedPointCount: (last - at) / step, originalPosition: from }
}

function onEnclosingGroupBorder(
  node: number,
  x: number,
  y: number,
  nodes: readonly MeasuredGraphNode[],
): boolean {
  let at = nodes[node]!.box.parent
  for (let steps = 0; at >= 0 && steps < MAX_NESTING; steps++) {
    const { box } = nodes[at]!
    if (isOnBorder(box, x, y)) return true
    at = box.parent
  }
  return false
}

function isOnBorder({ x: cx, y: cy, w, h }: LayoutNode, x: number, y: number): boolean {
  const [right, below] = [Math.abs(x - cx) - w / 2, Math.abs(y - cy) - h / 2]
  return (Math.abs(below) < 0.5 && right <= 0.5) || (Math.abs(right) < 0.5 && below <= 0.5)
}

/** Returns the link's route with both ends moved from the layout's boxes to the visible outlines. */
export function routeBetweenOutlines(
  { src, dst, route }: LayoutLink,
  nodes: readonly MeasuredGraphNode[],
): number[] {
  const adjusted = route.slice()
  const moveToOutline = (index: number, { shape = 'rect', w, h, box }: MeasuredGraphNode) => {
    const fillsLayoutBox = shape === 'rect' && w === box.w && h === box.h
    if (!fillsLayoutBox) insetPortOnShape(adjusted, index, { shape, w, h }, box)
  }
  moveToOutline(0, nodes[src]!)
  moveToOutline(route.length - 3, nodes[dst]!)
  return adjusted
}
