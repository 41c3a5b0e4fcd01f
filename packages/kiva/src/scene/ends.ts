// Where links meet their boxes: on the outline that is drawn, and apart from each other.
import { isHorizontalDirection, nodeSideOfPoint } from '../layout/cluster/geometry.ts'
import type { LayoutDirection, LayoutLink, LayoutNode, NodeSide } from '../layout/cluster/records.ts'
import { makeLayoutEdge } from '../layout/layered/records.ts'
import { hasMergedEdges } from '../layout/layered/routes/mergedEdges.ts'
import { isLeftOrRightSide } from '../shapes/shapeEntry.ts'
import { insetPortOnShape } from '../shapes/shapes.ts'
import type { GraphSceneNode } from './scene.ts'

/** One end of a link between two nodes. */
export interface LinkEndAtNode {
  link: LayoutLink
  /** Its point in the link's route. */
  at: number
  node: number
  side: NodeSide
  /** Where along the side the route comes from: x at the top and bottom, y at the left and right. */
  toward: number
}

/** Along its side. */
export const linkEndPositionAlongSide = ({ link, at, side }: LinkEndAtNode) => link.route[at + (side & 1)]!

/** The ends that share a side of a node, each side in the order in which its links come from there. */
export function endsBySide(
  nodes: readonly Pick<GraphSceneNode, 'box'>[],
  links: readonly LayoutLink[],
): LinkEndAtNode[][] {
  const sides = new Map<number, LinkEndAtNode[]>()
  const add = (link: LayoutLink, at: number, neighbour: number, node: number) => {
    const side = nodeSideOfPoint(link.route, at, nodes[node]!.box)
    if (side < 0) return
    const end = { link, at, node, side: side as NodeSide, toward: link.route[neighbour + (side & 1)]! }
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

/** Where a line is when it went sideways for the first time. */
export function linkPositionAfterFirstTurn({ link: { route }, at: end, side }: LinkEndAtNode): number {
  const along = side & 1
  const step = end === 0 ? 3 : -3
  let at = end + step
  while (Math.abs((route[at + along] ?? Number.NaN) - route[end + along]!) < 0.5) at += step
  const isLevel = (point: number) => route[point - step + 1 - along] === route[point + 1 - along]
  while (isLevel(at) && route[at + step] !== undefined && isLevel(at + step)) at += step
  return route[at + along] ?? route[end + along]!
}

export const MIN_FREE_SIDE_LENGTH = 28

/** Ends that share a side stand `most` apart, or closer where the side is short. What runs straight to its bend still does. */
export function spreadLinkEnds(
  nodes: readonly GraphSceneNode[],
  links: readonly LayoutLink[],
  maxGap: number,
): void {
  for (const ends of endsBySide(nodes, links)) {
    const { node, side } = ends[0]!
    const { w, h, box } = nodes[node]!
    // Where a box has a span, the layout gave each its place.
    if (ends.length < 2 || box.span > 0) continue
    const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
    const length = isLeftOrRightSide(side) ? height : width
    const gap = Math.min(maxGap, Math.max(0, (length - MIN_FREE_SIDE_LENGTH) / (ends.length - 1)))
    const middle = isLeftOrRightSide(side) ? box.y : box.x
    // The layout lets them leave in one point, so that only their way tells which comes first.
    const turnPositions = new Map(ends.map(end => [end, linkPositionAfterFirstTurn(end)]))
    ends.sort((a, b) => turnPositions.get(a)! - turnPositions.get(b)!)
    ends.forEach(({ link: { route }, at }, index) => {
      const end = at + (side & 1)
      const step = at === 0 ? 3 : -3
      const position = middle + (index - (ends.length - 1) / 2) * gap
      const leaves = (point: number) => Math.abs((route[point] ?? route[end]!) - route[end]!) >= 0.5
      if (!leaves(end + step) && leaves(end + 2 * step)) moveBend(route, end + step, step, side, position)
      route[end] = position
    })
  }
}

/** Where a line turns and goes on level, the end of its curve moves along, or the line would run back to it. */
function moveBend(route: number[], bend: number, step: 3 | -3, side: NodeSide, position: number): void {
  const across = side & 1 ? -1 : 1
  const [curve, next] = [bend + step, bend + 2 * step]
  const isLevel =
    route[curve + across] === route[bend + across] && route[next + across] === route[bend + across]
  if (isLevel) {
    const moved = position + route[curve]! - route[bend]!
    const isForward = route[next]! > route[curve]!
    route[curve] = isForward ? Math.min(moved, route[next]!) : Math.max(moved, route[next]!)
  }
  route[bend] = position
}

/** Whether lines run so close to each other that they read as one. `markerLength` is how far they run straight at their ends. */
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

/** Boxes that it passes stand farther away, unless the diagram asks for less room. */
export const MAX_LINK_END_SHIFT = 24
/** Between two ranks, where no box is near. */
const MAX_LEAD_LENGTH = 40
/** And as far as the nearest levels, on which lines turn. */
const MAX_TURN_DISTANCE = 100
const MAX_NESTING = 10_000

export interface MovedLinkEndAtNode {
  end: LinkEndAtNode
  /** How many points behind it moved with it, and where they were. */
  movedPointCount: number
  originalPosition: number
}

/** A line that runs straight to its first bend, or to the border of a group, moves with its end. */
export function moveEnd(
  end: LinkEndAtNode,
  position: number,
  nodes: readonly GraphSceneNode[],
  maxShift = MAX_LINK_END_SHIFT,
): MovedLinkEndAtNode {
  const { link, at, side, node } = end
  const { route } = link
  const along = side & 1
  const across = 1 - along
  const step = at === 0 ? 3 : -3
  const neighbour = route[at + step + along]!
  const isOnRun = (point: number) => Math.abs((route[point + along] ?? Number.NaN) - neighbour) < 0.5
  let last = at + step
  let isAtBorder = onEnclosingGroupBorder(node, route[last]!, route[last + 1]!, nodes)
  while (!isAtBorder && isOnRun(last + step)) {
    last += step
    isAtBorder = onEnclosingGroupBorder(node, route[last]!, route[last + 1]!, nodes)
  }
  const turnsAt = (point: number) =>
    Math.abs((route[point + step + across] ?? Number.NaN) - route[point + across]!) < 0.5
  // Beyond the border it may turn at once, and the turn has to stand above or below the border's point.
  if (isAtBorder && isOnRun(last + step) && turnsAt(last + step)) last += step
  // A line that only leaves its rank before it bends may be longer.
  const isFirstBend =
    route[last + step] !== undefined &&
    isOnRun(at) &&
    (last === at + step || Math.abs(route[last + across]! - route[at + across]!) <= MAX_LEAD_LENGTH)
  // A turn only moves along its own level.
  const canMoveFar =
    turnsAt(last) && Math.abs(route[last + across]! - route[at + across]!) <= MAX_TURN_DISTANCE
  if (!(isAtBorder || isFirstBend) || (!canMoveFar && Math.abs(neighbour - position) > maxShift)) last = at
  const from = last !== at || isOnRun(at) ? neighbour : position
  if (last !== at) moveBend(route, last + along, step, side, position)
  for (let point = at; point !== last + step; point += step) route[point + along] = position
  return { end, movedPointCount: (last - at) / step, originalPosition: from }
}

function onEnclosingGroupBorder(
  node: number,
  x: number,
  y: number,
  nodes: readonly GraphSceneNode[],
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

/** The route of a link, from outline to outline. */
export function routeBetweenOutlines(
  { src, dst, route }: LayoutLink,
  nodes: readonly GraphSceneNode[],
): number[] {
  const adjusted = route.slice()
  const moveToOutline = (index: number, { shape = 'rect', w, h, box }: GraphSceneNode) => {
    const isDrawnAsLaidOut = shape === 'rect' && w === box.w && h === box.h
    if (!isDrawnAsLaidOut) insetPortOnShape(adjusted, index, { shape, w, h }, box)
  }
  moveToOutline(0, nodes[src]!)
  moveToOutline(route.length - 3, nodes[dst]!)
  return adjusted
}
