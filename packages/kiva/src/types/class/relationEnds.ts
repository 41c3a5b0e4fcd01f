// Places the ends of relations on the sides of their boxes, and the cardinalities next to them.
import type { ClockwiseSideIndex, LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection } from '../../layout/cluster/layoutGeometry.ts'
import { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { clampToRange } from '../../reading/config.ts'
import { loopLabelPosition } from '../../scene/graphLayout.ts'
import {
  bendBehindMarkers,
  type LinkEndAtNode,
  linkEndPositionAlongSide,
  linkEndsBySide,
  MAX_LINK_END_SHIFT,
  type MovedLinkEnd,
  moveLinkEnd,
  routeBetweenOutlines,
} from '../../scene/linkEnds.ts'
import { revertConflictingMoves } from '../../scene/revertConflictingMoves.ts'
import { isLeftOrRightSide } from '../../shapes/shapeGeometry.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { type ClassDiagramLayout, EDGE_SEPARATION, type MeasuredClassRelation } from './layoutClassDiagram.ts'
import type { MeasuredSingleLineText } from './measureClasses.ts'
import { RELATION_MARKER_SIZES, relationMarkerKind } from './relationMarkers.ts'

const SIDE_MARGIN = 24
/** Minimum distance between a line and a box that it passes. */
const MIN_LINE_TO_BOX_GAP = 4

/** The end of a relation on one side of a box. */
interface EdgeEndSlot {
  end: LinkEndAtNode
  cardinality: MeasuredSingleLineText
  /** Whether the rest of the line is to the right or below. The cardinality is placed on the same side. */
  after: boolean
}

export interface CardinalityLabel {
  text: MeasuredSingleLineText
  x: number
  y: number
  /** Offset to the alternative position, on the other side of the line. */
  otherX: number
  otherY: number
  /** Whether a line runs through the label, so that it needs a halo. */
  isCrossed: boolean
  /** Index of the box next to the label. */
  node: number
}

/** Distributes the ends of relations over the sides of their boxes, and returns the positions of the cardinalities. */
export function placeRelationEndsAndCardinalities(layout: ClassDiagramLayout): CardinalityLabel[] {
  const { nodes, edges, fonts } = layout
  const links = edges.map(({ link }) => link)
  const relationOf = new Map(edges.map(relation => [relation.link, relation]))
  const starts = new Map<LayoutLink, EdgeEndSlot>()
  const ends = new Map<LayoutLink, EdgeEndSlot>()
  const sides = linkEndsBySide(nodes, links).map(side =>
    side.map(end => createSlot(end, relationOf.get(end.link)!)),
  )
  for (const slots of sides)
    for (const slot of slots) (slot.end.at === 0 ? starts : ends).set(slot.end.link, slot)
  for (const { link, loopIndex } of edges)
    if (loopIndex < 0 && link.route.length >= 6) link.route = routeBetweenOutlines(link, nodes)
  const moved = sides.flatMap(slots => (slots.length > 1 ? spreadSideEnds(slots, layout) : []))
  revertConflictingMoves(moved, links)
  // The layout doesn't need the markers, because `spreadSideEnds` gives each relation its own end.
  for (const { link, edge } of edges)
    link.markers = [relationMarkerKind(edge.arrowTypeStart), relationMarkerKind(edge.arrowTypeEnd)]
  bendBehindMarkers(
    sides.map(slots => slots.map(({ end }) => end)),
    RELATION_MARKER_SIZES,
  )
  for (const slots of [starts, ends])
    for (const slot of slots.values()) insertCardinalityStub(slot, fonts.cardinalityLineHeight)
  const rowLengths = new Map<number, number>()
  return edges.flatMap(relation => {
    const { link, loopIndex } = relation
    if (loopIndex >= 0) return placeLoopLabels(relation, layout, rowLengths)
    return placeCardinalities(relation, starts.get(link), ends.get(link))
  })
}

function createSlot(
  end: LinkEndAtNode,
  { startCardinality, endCardinality }: MeasuredClassRelation,
): EdgeEndSlot {
  const { link, at, side, toward } = end
  const ownPosition = link.route[at + (side & 1)]!
  const after = isLeftOrRightSide(side) ? toward > ownPosition : toward >= ownPosition
  return { end, cardinality: at === 0 ? startCardinality : endCardinality, after }
}

// ---- Ends on the same side of a box

function spreadSideEnds(
  slots: readonly EdgeEndSlot[],
  { nodes, fonts, nodeSep }: ClassDiagramLayout,
): MovedLinkEnd[] {
  const { node, side } = slots[0]!.end
  const { w, h, box } = nodes[node]!
  const isVertical = isLeftOrRightSide(side)
  const [length, middle] = isVertical ? [h, box.y] : [w, box.x]
  const labelLength = ({ cardinality }: EdgeEndSlot) => {
    if (cardinality.width === 0) return 0
    return isVertical ? fonts.cardinalityLineHeight + 6 : cardinality.width
  }
  const gaps = slots.slice(1).map((slot, index) => {
    const before = slots[index]!
    const labelSpace = (before.after ? labelLength(before) : 0) + (slot.after ? 0 : labelLength(slot))
    return (isVertical ? 20 : 24) + labelSpace
  })
  const sum = gaps.reduce((total, gap) => total + gap, 0)
  const scale = Math.min(1, (length - SIDE_MARGIN) / sum)
  if (scale <= 0) return []
  const positions = slots.map(({ end }) => linkEndPositionAlongSide(end))
  // The layout has already placed the ends well apart. Moving them would only bend straight lines.
  if (gaps.every((gap, index) => positions[index + 1]! - positions[index]! >= gap * scale)) return []
  const maxShift = Math.min(MAX_LINK_END_SHIFT, (nodeSep + EDGE_SEPARATION) / 2 - MIN_LINE_TO_BOX_GAP)
  let position = middle - (sum * scale) / 2
  return slots.map((slot, index) => {
    const moved = moveLinkEnd(slot.end, position, nodes, maxShift)
    position += (gaps[index] ?? 0) * scale
    return moved
  })
}

// ---- Cardinalities

const OUTWARD_DIRECTIONS: Record<ClockwiseSideIndex, readonly [x: number, y: number]> = {
  0: [0, -1],
  1: [1, 0],
  2: [0, 1],
  3: [-1, 0],
}

/** Keeps the line straight until it has passed its cardinality. Otherwise, it could run through the text. */
function insertCardinalityStub({ end: linkEnd, cardinality }: EdgeEndSlot, lineHeight: number): void {
  if (cardinality.width === 0) return
  const { link, at, side } = linkEnd
  const { route } = link
  const isStart = at === 0
  const endIndex = isStart ? 0 : route.length - 3
  const across = 1 - (side & 1)
  const distance = Math.abs(route[endIndex + across]! - route[endIndex + (isStart ? 3 : -3) + across]!)
  const preferredLength = isLeftOrRightSide(side) ? cardinality.width + 10 : lineHeight + 6
  const length = Math.min(preferredLength, 0.7 * distance)
  if (length < 4) return
  const [dx, dy] = OUTWARD_DIRECTIONS[side]
  const stub = [route[endIndex]! + dx * length, route[endIndex + 1]! + dy * length, route[endIndex + 2]!]
  route.splice(isStart ? 3 : endIndex, 0, ...stub)
}

function placeCardinalities(
  relation: MeasuredClassRelation,
  first: EdgeEndSlot | undefined,
  second: EdgeEndSlot | undefined,
): CardinalityLabel[] {
  const { link, startCardinality, endCardinality } = relation
  const { route, src, dst } = link
  if (route.length < 6) return []
  const last = route.length - 3
  return [
    ...placeCardinality(
      startCardinality,
      src,
      route[0]!,
      route[1]!,
      first?.end.side ?? 2,
      first?.after ?? true,
    ),
    ...placeCardinality(
      endCardinality,
      dst,
      route[last]!,
      route[last + 1]!,
      second?.end.side ?? 0,
      second?.after ?? true,
    ),
  ]
}

/**
 * Places the texts of a loop, which is a relation of a class with itself. The texts of all loops at a class form a row.
 * `rowLengths` contains the length of each row so far.
 */
function placeLoopLabels(
  relation: MeasuredClassRelation,
  layout: ClassDiagramLayout,
  rowLengths: Map<number, number>,
): CardinalityLabel[] {
  const { link, startCardinality, endCardinality } = relation
  const node = layout.nodes[link.src]!
  const { at, footOf, side } = selfLoopGeometry(relation, layout)
  const isBelow = side !== 1
  const length = isBelow
    ? Math.max(startCardinality.height, endCardinality.height)
    : Math.max(startCardinality.width, endCardinality.width)
  const [labelX, labelY] = at(...loopLabelPosition(node, relation, isBelow))
  Object.assign(link, { labelX, labelY })
  const before = rowLengths.get(link.src) ?? 0
  if (startCardinality.width > 0 || endCardinality.width > 0) rowLengths.set(link.src, before + length + 6)
  const outermost = footOf(node.loops - 1)
  const labels = [
    ...placeCardinality(startCardinality, link.src, ...at(before, -outermost), side, false),
    ...placeCardinality(endCardinality, link.src, ...at(before, outermost), side, true),
  ]
  // On the other side, the loop would run through the text.
  return labels.map(label => ({ ...label, otherX: 0, otherY: 0 }))
}

/**
 * Returns the position of a loop: on the right, or at the bottom if the diagram is horizontal. No other relations end
 * there.
 */
export function selfLoopGeometry(
  { link, loopIndex }: MeasuredClassRelation,
  { nodes, direction }: ClassDiagramLayout,
) {
  const { w, h, box, loops } = nodes[link.src]!
  const isBelow = isHorizontalDirection(direction)
  const maxOffset = (isBelow ? w : h) / 2 - 4
  // Leave enough space for a marker between two loops, unless there are too many.
  const step = clampToRange((maxOffset - 8) / Math.max(1, loops - 1), 6, 12)
  /** Returns how far both ends of the loop with this index are from the middle of the side. */
  const footOf = (index: number) => Math.min(maxOffset, 8 + step * index)
  return {
    side: isBelow ? 2 : 1,
    footOf,
    foot: footOf(loopIndex),
    /** Returns the point that is `away` pixels from the side and `along` pixels from the middle of that side. */
    at: (away: number, along: number): [x: number, y: number] =>
      isBelow ? [box.x + along, box.y + h / 2 + away] : [box.x + w / 2 + away, box.y + along],
  } as const
}

function placeCardinality(
  text: MeasuredSingleLineText,
  node: number,
  x: number,
  y: number,
  side: ClockwiseSideIndex,
  after: boolean,
): CardinalityLabel[] {
  if (text.width === 0) return []
  const { width, height } = text
  const [dx, dy] = OUTWARD_DIRECTIONS[side]
  const sign = after ? 1 : -1
  const [outX, outY] = isLeftOrRightSide(side) ? [0, sign * (7 + height / 2)] : [sign * (9 + width / 2), 0]
  const [awayX, awayY] = [dx * (5 + width / 2), dy * (3 + height / 2)]
  const position = {
    x: x + awayX + outX,
    y: y + awayY + outY,
    otherX: -2 * outX,
    otherY: -2 * outY,
    isCrossed: false,
  }
  return [{ text, node, ...position }]
}

/**
 * The route of a line. `getPath` returns its exact path, which takes longer to create and is only needed if a label is
 * near.
 */
interface RoutedLine {
  route: readonly number[]
  getPath(): string
}

type Extent = readonly [left: number, top: number, right: number, bottom: number]

const extentsOverlap = (a: Extent, b: Extent) => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1]

function extentOf(route: readonly number[], from: number, to: number): Extent {
  let [left, top, right, bottom] = [route[from]!, route[from + 1]!, route[from]!, route[from + 1]!]
  for (let at = from + 3; at < to; at += 3) {
    left = Math.min(left, route[at]!)
    top = Math.min(top, route[at + 1]!)
    right = Math.max(right, route[at]!)
    bottom = Math.max(bottom, route[at + 1]!)
  }
  return [left, top, right, bottom]
}

/**
 * Returns areas that contain the drawn line: one for each diagonal segment, and one for each corner with the segments
 * before and after it.
 */
function routeExtents(route: readonly number[]): Extent[] {
  const isStraight = (at: number) => route[at] === route[at + 3] || route[at + 1] === route[at + 4]
  const extents: Extent[] = []
  for (let at = 0; at + 6 <= route.length; at += 3) {
    const isCorner = at + 9 <= route.length && isStraight(at) && isStraight(at + 3)
    extents.push(extentOf(route, at, at + (isCorner ? 9 : 6)))
  }
  return extents
}

/** Maximum number of adjacent cardinalities that move to make room for one of them. */
const MAX_MOVED_TOGETHER = 20

/**
 * If a cardinality is crossed by a line or overlaps another cardinality, moves it to the other side of its own relation,
 * provided that there is space.
 */
export function separateCardinalities(
  cardinalities: readonly CardinalityLabel[],
  lines: readonly RoutedLine[],
): void {
  const extents = lines.flatMap(({ route }, index) => routeExtents(route).map(extent => ({ index, extent })))
  const extentIndex = new SpatialBoxIndex(extents, ({ extent }) => extent)
  const polylines = new Map<number, readonly number[]>()
  const polylineOf = (index: number) => {
    const line = polylines.get(index) ?? parsePathData(lines[index]!.getPath())
    polylines.set(index, line)
    return line
  }
  /** Leaves out the empty space above and below the letters. Lines may run there. */
  const areaOf = ({ text, x, y }: CardinalityLabel) =>
    [x - text.width / 2, y - text.height / 3, x + text.width / 2, y + text.height / 3] as const
  const isCrossedByLine = (label: CardinalityLabel) => {
    const area = areaOf(label)
    return extentIndex
      .boxesTouching(...area)
      .some(
        ({ index, extent }) => extentsOverlap(extent, area) && polylineCrossesBox(polylineOf(index), ...area),
      )
  }
  const onOtherSide = (label: CardinalityLabel) => ({
    ...label,
    x: label.x + label.otherX,
    y: label.y + label.otherY,
  })
  const labelIndex = new SpatialBoxIndex(cardinalities, label => {
    const [a, b] = [areaOf(label), areaOf(onOtherSide(label))]
    return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])]
  })
  const findOverlapping = (label: CardinalityLabel, position = label) => {
    const area = areaOf(position)
    return labelIndex
      .boxesTouching(...area)
      .filter(other => other !== label && extentsOverlap(areaOf(other), area))
  }
  /** If other cardinalities are in the way, moves them first. `tried` contains all that this has been tried for. */
  const moveToOtherSide = (label: CardinalityLabel, tried = new Set<CardinalityLabel>()): boolean => {
    const moved = onOtherSide(label)
    if (tried.size === MAX_MOVED_TOGETHER || tried.has(label) || isCrossedByLine(moved)) return false
    tried.add(label)
    if (!findOverlapping(label, moved).every(other => moveToOtherSide(other, tried))) return false
    const [otherX, otherY] = [-label.otherX, -label.otherY]
    Object.assign(label, { x: moved.x, y: moved.y, otherX, otherY, isCrossed: false })
    return true
  }
  for (const label of cardinalities) {
    const isCrossed = isCrossedByLine(label)
    if (isCrossed || findOverlapping(label).length > 0) label.isCrossed = !moveToOtherSide(label) && isCrossed
  }
}
