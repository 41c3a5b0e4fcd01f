// Groups inside lanes: places them around their members, and routes the edges that end at them.

import type { LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { nodeSideOfPoint } from '../../layout/cluster/layoutGeometry.ts'
import type { Rect } from '../../layout/routes.ts'
import { createSpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import type { SwimlaneGraph } from './swimlaneGraph.ts'

/** Limits searches through the outer groups. They would never end if two groups contain each other. */
const MAX_PARENTS = 10_000
/** Minimum length of an edge, so that its arrowhead is recognizable. */
const MIN_EDGE_LENGTH = 16

export function placeNestedGroups({ nodes, items }: SwimlaneGraph): void {
  const depthOf = (index: number) => {
    let depth = 0
    for (let at = nodes[index]!.parent; at >= 0 && depth < MAX_PARENTS; at = nodes[at]!.parent) depth++
    return depth
  }
  const isNested = (index: number) => index >= 0 && nodes[index]!.parent >= 0
  const bounds = new Map<number, [left: number, top: number, right: number, bottom: number]>()
  const extendParentBounds = ({ x, y, w, h, parent }: LayoutNode) => {
    if (!isNested(parent)) return
    const [left, top, right, bottom] = bounds.get(parent) ?? [Infinity, Infinity, -Infinity, -Infinity]
    bounds.set(parent, [
      Math.min(left, x - w / 2),
      Math.min(top, y - h / 2),
      Math.max(right, x + w / 2),
      Math.max(bottom, y + h / 2),
    ])
  }
  for (const { node } of items) extendParentBounds(nodes[node]!)
  const itemNodes = new Set(items.map(({ node }) => node))
  const groups = nodes.flatMap((node, index) =>
    node.isGroup && isNested(index) && !itemNodes.has(index) ? [{ node, index, depth: depthOf(index) }] : [],
  )
  for (const { node, index } of groups.sort((a, b) => b.depth - a.depth || a.index - b.index)) {
    const content = bounds.get(index)
    if (!content) continue
    const [left, top, right, bottom] = content
    node.w = Math.max(right - left + 2 * node.padX, node.minW)
    node.x = (left + right) / 2
    node.h = bottom - top + node.padTop + node.padBottom
    node.y = (top - node.padTop + bottom + node.padBottom) / 2
    extendParentBounds(node)
  }
}

/**
 * Returns the lanes and groups in which a child group overlaps its neighbor, or leaves no space for an edge between
 * them. Also returns all groups around these, and everything in `splitGroups`.
 */
export function findGroupsWithTooLittleSpace({
  nodes,
  links,
  splitGroups,
}: SwimlaneGraph): ReadonlySet<number> {
  const crowded = new Set(splitGroups)
  const addWithOuterGroups = (group: number) => {
    for (let at = group; at >= 0 && !crowded.has(at); at = nodes[at]!.parent) crowded.add(at)
  }
  const membersByGroup = new Map<number, { box: LayoutNode; area: Rect }[]>()
  for (const box of nodes) {
    const members = membersByGroup.get(box.parent)
    if (members) members.push({ box, area: rectAroundCenter(box) })
    else if (box.parent >= 0) membersByGroup.set(box.parent, [{ box, area: rectAroundCenter(box) }])
  }
  for (const [parent, boxes] of membersByGroup) {
    const boxIndex = createSpatialBoxIndex(boxes)
    if (boxes.some(({ box, area }) => box.isGroup && box.w > 0 && boxIndex.boxesTouching(...area).length > 1))
      addWithOuterGroups(parent)
  }
  for (const { src, dst, labelW, labelH } of links) {
    const [a, b] = [nodes[src]!, nodes[dst]!]
    if (a === b || a.parent !== b.parent || !(a.isGroup || b.isGroup)) continue
    const isNear =
      Math.abs(a.x - b.x) < (a.w + b.w) / 2 + labelW + MIN_EDGE_LENGTH &&
      Math.abs(a.y - b.y) < (a.h + b.h) / 2 + labelH + MIN_EDGE_LENGTH
    if (isNear) addWithOuterGroups(a.parent)
  }
  return crowded
}

/** Routes each edge that has no route yet as a straight line between the borders of its two boxes. */
export function addMissingStraightRoutes({ nodes, links }: SwimlaneGraph): void {
  for (const link of links) {
    if (link.route.length > 0 || link.src === link.dst) continue
    const [source, target] = [nodes[link.src]!, nodes[link.dst]!]
    const horizontalGap = Math.abs(source.x - target.x) - (source.w + target.w) / 2
    const verticalGap = Math.abs(source.y - target.y) - (source.h + target.h) / 2
    // 1 if the boxes are side by side, 0 if one is above the other. Undefined if they overlap, such as a group and its
    // own member.
    const facingAxis =
      Math.max(horizontalGap, verticalGap) < 0 ? undefined : Number(horizontalGap > verticalGap)
    const [x0, y0] = edgeEndAtBox(source, target, facingAxis)
    const [x1, y1] = edgeEndAtBox(target, source, facingAxis)
    const axis = facingAxis ?? Number(Math.abs(x1 - x0) > Math.abs(y1 - y0))
    link.route = [x0, y0, axis, x1, y1, axis]
    link.labelX = (x0 + x1) / 2
    link.labelY = (y0 + y1) / 2
  }
}

/**
 * Returns where an edge ends at `box`: on the side that faces the other box. On another side, it could run along the
 * border, which would hide half of its arrowhead.
 */
function edgeEndAtBox(box: LayoutNode, other: LayoutNode, facingAxis: number | undefined): [number, number] {
  const point = laneBoundaryPoint(box, other)
  if (facingAxis === undefined || nodeSideOfPoint(point, 0, box) % 2 === facingAxis) return point
  const [divisorX, divisorY] = facingAxis === 1 ? [2, 4] : [4, 2]
  const [directionX, directionY] = [Math.sign(other.x - box.x), Math.sign(other.y - box.y)]
  return [box.x + (directionX * box.w) / divisorX, box.y + (directionY * box.h) / divisorY]
}

/** Adds a point to each route where it crosses the upper border of a group. The titles of groups avoid these points. */
export function addBorderCrossingPoints({ nodes, links }: SwimlaneGraph): void {
  const groups = nodes.filter(({ isGroup, parent }) => isGroup && parent >= 0)
  for (const { x, y, w, h } of groups) {
    const top = y - h / 2
    for (const { route } of links)
      for (let at = route.length - 3; at > 0; at -= 3) {
        const isVertical = Math.abs(route[at]! - route[at - 3]!) < 0.01
        const isCrossing = (route[at + 1]! - top) * (route[at - 2]! - top) < 0
        if (isVertical && isCrossing && Math.abs(route[at]! - x) < w / 2)
          route.splice(at, 0, route[at]!, top, 0)
      }
  }
}

type Point = Pick<LayoutNode, 'x' | 'y'>

/**
 * Returns the point at which a line from the center of the box to `point` crosses the border. If `point` is inside the
 * box, returns the closest point on the border.
 */
export function laneBoundaryPoint(
  box: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>,
  point: Point,
): [number, number] {
  const [halfW, halfH] = [Math.max(box.w / 2, 0.5), Math.max(box.h / 2, 0.5)]
  const [dx, dy] = [point.x - box.x, point.y - box.y]
  if (Math.abs(dx) < halfW && Math.abs(dy) < halfH) {
    if (halfW - Math.abs(dx) < halfH - Math.abs(dy)) return [box.x + (dx < 0 ? -halfW : halfW), point.y]
    return [point.x, box.y + (dy < 0 ? -halfH : halfH)]
  }
  const fraction = Math.min(
    dx === 0 ? Infinity : halfW / Math.abs(dx),
    dy === 0 ? Infinity : halfH / Math.abs(dy),
  )
  return [box.x + dx * fraction, box.y + dy * fraction]
}
