// Where relations meet the sides of their boxes, and where their cardinalities stand.
import { BoxRows } from '../../layout/boxRows.ts'
import { isSideways } from '../../layout/cluster/geometry.ts'
import type { LayoutLink, Side } from '../../layout/cluster/records.ts'
import { clampToRange } from '../../reading/config.ts'
import { bendBack } from '../../scene/bendBack.ts'
import {
  endsBySide,
  type LinkEnd,
  MOST_MOVE,
  type MovedEnd,
  moveEnd,
  routeOnShapes,
} from '../../scene/ends.ts'
import { loopLabelPlace } from '../../scene/scene.ts'
import { isLeftOrRight } from '../../shapes/entry.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { type ClassScene, EDGE_SEP, type Relation } from './layoutClassDiagram.ts'
import type { SmallText } from './measureClasses.ts'

const SIDE_MARGIN = 24
/** Between a line and the boxes that it passes. */
const LEAST_GAP = 4

/** A line's end on a side of a box. */
interface EdgeEndSlot {
  end: LinkEnd
  cardinality: SmallText
  /** The line goes on to the right, or down: the cardinality stands on that side of it. */
  after: boolean
}

export interface CardinalityLabel {
  text: SmallText
  x: number
  y: number
  /** How far away its place on the other side of the line is. */
  otherX: number
  otherY: number
  /** A line runs through it. */
  isCut: boolean
  /** Index of the box that it stands at. */
  node: number
}

/** Spreads the ends of relations over the sides of their boxes, and gives each cardinality its place. */
export function placeRelationEnds(scene: ClassScene): CardinalityLabel[] {
  const { nodes, edges, fonts } = scene
  const links = edges.map(({ link }) => link)
  const relationOf = new Map(edges.map(relation => [relation.link, relation]))
  const starts = new Map<LayoutLink, EdgeEndSlot>()
  const ends = new Map<LayoutLink, EdgeEndSlot>()
  const sides = endsBySide(nodes, links).map(side => side.map(end => slotOf(end, relationOf.get(end.link)!)))
  for (const slots of sides)
    for (const slot of slots) (slot.end.at === 0 ? starts : ends).set(slot.end.link, slot)
  for (const { link, loop } of edges)
    if (loop < 0 && link.route.length >= 6) link.route = routeOnShapes(link, nodes)
  const moved = sides.flatMap(slots => (slots.length > 1 ? fanOut(slots, scene) : []))
  bendBack(moved, links)
  for (const slots of [starts, ends])
    for (const slot of slots.values()) insertCardinalityStub(slot, fonts.smallLineHeight)
  const taken = new Map<number, number>()
  return edges.flatMap(relation => {
    const { link, loop } = relation
    if (loop >= 0) return placeLoopTexts(relation, scene, taken)
    return placeCardinalities(relation, starts.get(link), ends.get(link))
  })
}

function slotOf(end: LinkEnd, { start, end: target }: Relation): EdgeEndSlot {
  const { link, at, side, toward } = end
  const own = link.route[at + (side & 1)]!
  const after = isLeftOrRight(side) ? toward > own : toward >= own
  return { end, cardinality: at === 0 ? start : target, after }
}

// ---- Ends that share a side

function fanOut(slots: readonly EdgeEndSlot[], { nodes, fonts, nodeSep }: ClassScene): MovedEnd[] {
  const { node, side } = slots[0]!.end
  const { w, h, box } = nodes[node]!
  const isUpright = isLeftOrRight(side)
  const [length, middle] = isUpright ? [h, box.y] : [w, box.x]
  const roomOf = ({ cardinality }: EdgeEndSlot) => {
    if (cardinality.width === 0) return 0
    return isUpright ? fonts.smallLineHeight + 6 : cardinality.width
  }
  const gaps = slots.slice(1).map((slot, index) => {
    const before = slots[index]!
    const rooms = (before.after ? roomOf(before) : 0) + (slot.after ? 0 : roomOf(slot))
    return (isUpright ? 20 : 24) + rooms
  })
  const sum = gaps.reduce((total, gap) => total + gap, 0)
  const scale = Math.min(1, (length - SIDE_MARGIN) / sum)
  if (scale <= 0) return []
  const most = Math.min(MOST_MOVE, (nodeSep + EDGE_SEP) / 2 - LEAST_GAP)
  let place = middle - (sum * scale) / 2
  return slots.map((slot, index) => {
    const moved = moveEnd(slot.end, place, nodes, most)
    place += (gaps[index] ?? 0) * scale
    return moved
  })
}

// ---- Cardinalities

const OUTWARDS: Record<Side, readonly [x: number, y: number]> = {
  0: [0, -1],
  1: [1, 0],
  2: [0, 1],
  3: [-1, 0],
}

/** Beside a cardinality the line runs straight out of the box. */
function insertCardinalityStub({ end: slot, cardinality }: EdgeEndSlot, lineHeight: number): void {
  if (cardinality.width === 0) return
  const { link, at, side } = slot
  const { route } = link
  const isStart = at === 0
  const end = isStart ? 0 : route.length - 3
  const across = 1 - (side & 1)
  const distance = Math.abs(route[end + across]! - route[end + (isStart ? 3 : -3) + across]!)
  const wanted = isLeftOrRight(side) ? cardinality.width + 10 : lineHeight + 6
  const length = Math.min(wanted, 0.7 * distance)
  if (length < 4) return
  const [dx, dy] = OUTWARDS[side]
  const stub = [route[end]! + dx * length, route[end + 1]! + dy * length, route[end + 2]!]
  route.splice(isStart ? 3 : end, 0, ...stub)
}

function placeCardinalities(
  relation: Relation,
  first: EdgeEndSlot | undefined,
  second: EdgeEndSlot | undefined,
): CardinalityLabel[] {
  const { link, start, end } = relation
  const { route, src, dst } = link
  if (route.length < 6) return []
  const last = route.length - 3
  return [
    ...placeCardinality(start, src, route[0]!, route[1]!, first?.end.side ?? 2, first?.after ?? true),
    ...placeCardinality(
      end,
      dst,
      route[last]!,
      route[last + 1]!,
      second?.end.side ?? 0,
      second?.after ?? true,
    ),
  ]
}

/** The texts of several loops at one box stand in a row. `taken` is how long it is already, by box. */
function placeLoopTexts(
  relation: Relation,
  scene: ClassScene,
  taken: Map<number, number>,
): CardinalityLabel[] {
  const { link, start, end } = relation
  const node = scene.nodes[link.src]!
  const { at, footOf, side } = loopPlace(relation, scene)
  const isBelow = side !== 1
  const length = isBelow ? Math.max(start.height, end.height) : Math.max(start.width, end.width)
  const [labelX, labelY] = at(...loopLabelPlace(node, relation, isBelow))
  Object.assign(link, { labelX, labelY })
  const before = taken.get(link.src) ?? 0
  if (start.width > 0 || end.width > 0) taken.set(link.src, before + length + 6)
  const outermost = footOf(node.loops - 1)
  return [
    ...placeCardinality(start, link.src, ...at(before, -outermost), side, false),
    ...placeCardinality(end, link.src, ...at(before, outermost), side, true),
  ]
}

/** A loop stands on the side where other lines don't: on the right, or below where these run from side to side. */
export function loopPlace({ link, loop }: Relation, { nodes, direction }: ClassScene) {
  const { w, h, box, loops } = nodes[link.src]!
  const isBelow = isSideways(direction)
  const room = (isBelow ? w : h) / 2 - 4
  // Beside a loop's mark there is room for the next one, unless there are too many.
  const step = clampToRange((room - 8) / Math.max(1, loops - 1), 6, 12)
  /** How far from the middle of the side a loop begins and ends. */
  const footOf = (index: number) => Math.min(room, 8 + step * index)
  return {
    side: isBelow ? 2 : 1,
    footOf,
    foot: footOf(loop),
    /** `away` from the side, `along` it. */
    at: (away: number, along: number): [x: number, y: number] =>
      isBelow ? [box.x + along, box.y + h / 2 + away] : [box.x + w / 2 + away, box.y + along],
  } as const
}

function placeCardinality(
  text: SmallText,
  node: number,
  x: number,
  y: number,
  side: Side,
  after: boolean,
): CardinalityLabel[] {
  if (text.width === 0) return []
  const { width, height } = text
  const [dx, dy] = OUTWARDS[side]
  const beside = after ? 1 : -1
  const [outX, outY] = isLeftOrRight(side) ? [0, beside * (7 + height / 2)] : [beside * (9 + width / 2), 0]
  const [awayX, awayY] = [dx * (5 + width / 2), dy * (3 + height / 2)]
  const place = {
    x: x + awayX + outX,
    y: y + awayY + outY,
    otherX: -2 * outX,
    otherY: -2 * outY,
    isCut: false,
  }
  return [{ text, node, ...place }]
}

/** A line's route, which it keeps within, and its path, which takes longer to find. */
interface RoutedLine {
  route: readonly number[]
  pathOf(): string
}

type Extent = readonly [left: number, top: number, right: number, bottom: number]

const meet = (a: Extent, b: Extent) => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1]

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

/** What a line keeps within: a slant between its ends, a corner between the points beside it. */
function piecesOf(route: readonly number[]): Extent[] {
  const isStraight = (at: number) => route[at] === route[at + 3] || route[at + 1] === route[at + 4]
  const pieces: Extent[] = []
  for (let at = 0; at + 6 <= route.length; at += 3) {
    const isCorner = at + 9 <= route.length && isStraight(at) && isStraight(at + 3)
    pieces.push(extentOf(route, at, at + (isCorner ? 9 : 6)))
  }
  return pieces
}

/** Cardinalities that a line cuts move to the other side of their own, where that is free. */
export function leaveLines(cardinalities: readonly CardinalityLabel[], lines: readonly RoutedLine[]): void {
  const pieces = lines.flatMap(({ route }, index) => piecesOf(route).map(extent => ({ index, extent })))
  const rows = new BoxRows(pieces, ({ extent }) => extent)
  const drawn = new Map<number, readonly number[]>()
  const drawnLine = (index: number) => {
    const line = drawn.get(index) ?? parsePathData(lines[index]!.pathOf())
    drawn.set(index, line)
    return line
  }
  const areaOf = ({ text, x, y }: CardinalityLabel) =>
    [x - text.width / 2, y - text.height / 3, x + text.width / 2, y + text.height / 3] as const
  const isCut = (label: CardinalityLabel) => {
    const area = areaOf(label)
    return rows
      .near(...area)
      .some(({ index, extent }) => meet(extent, area) && polylineCrossesBox(drawnLine(index), ...area))
  }
  for (const label of cardinalities) {
    if (!isCut(label)) continue
    const moved = { ...label, x: label.x + label.otherX, y: label.y + label.otherY }
    const isTaken = cardinalities.some(other => other !== label && meet(areaOf(other), areaOf(moved)))
    if (isTaken || isCut(moved)) label.isCut = true
    else Object.assign(label, { x: moved.x, y: moved.y })
  }
}
