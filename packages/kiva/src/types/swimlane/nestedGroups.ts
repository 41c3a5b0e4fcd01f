// Groups within lanes lie around what they hold, and edges may end on them.
import { rowsOf } from '../../layout/boxRows.ts'
import type { LayoutNode } from '../../layout/cluster/records.ts'
import { boxEdges } from '../../scene/grounds.ts'
import type { LaneGraph } from './laneGraph.ts'

const MOST_PARENTS = 10_000

export function placeNestedGroups({ nodes, items }: LaneGraph): void {
  const depthOf = (index: number) => {
    let depth = 0
    for (let at = nodes[index]!.parent; at >= 0 && depth < MOST_PARENTS; at = nodes[at]!.parent) depth++
    return depth
  }
  const isNested = (index: number) => index >= 0 && nodes[index]!.parent >= 0
  const bounds = new Map<number, [left: number, top: number, right: number, bottom: number]>()
  const include = ({ x, y, w, h, parent }: LayoutNode) => {
    if (!isNested(parent)) return
    const [left, top, right, bottom] = bounds.get(parent) ?? [Infinity, Infinity, -Infinity, -Infinity]
    bounds.set(parent, [
      Math.min(left, x - w / 2),
      Math.min(top, y - h / 2),
      Math.max(right, x + w / 2),
      Math.max(bottom, y + h / 2),
    ])
  }
  for (const { node } of items) include(nodes[node]!)
  const placedAlone = new Set(items.map(({ node }) => node))
  const groups = nodes.flatMap((node, index) =>
    node.isGroup && isNested(index) && !placedAlone.has(index)
      ? [{ node, index, depth: depthOf(index) }]
      : [],
  )
  for (const { node, index } of groups.sort((a, b) => b.depth - a.depth || a.index - b.index)) {
    const inside = bounds.get(index)
    if (!inside) continue
    const [left, top, right, bottom] = inside
    node.w = Math.max(right - left + 2 * node.padX, node.minW)
    node.x = (left + right) / 2
    node.h = bottom - top + node.padTop + node.padBottom
    node.y = (top - node.padTop + bottom + node.padBottom) / 2
    include(node)
  }
}

/** Whether a group seems to hold what stands beside it in its lane. */
export function groupsOverlap({ nodes, items }: LaneGraph): boolean {
  const isInLane = ({ parent }: LayoutNode) => parent >= 0 && nodes[parent]!.parent < 0
  const topOf = (node: LayoutNode) => {
    let top = node
    for (let steps = 0; top.parent >= 0 && !isInLane(top) && steps < MOST_PARENTS; steps++)
      top = nodes[top.parent]!
    return top
  }
  const groups = nodes.filter(node => node.isGroup && node.w > 0 && isInLane(node))
  if (groups.length === 0) return false
  const boxes = groups.concat(items.map(({ node }) => nodes[node]!))
  const rows = rowsOf(boxes.map(box => ({ top: topOf(box), area: boxEdges(box) })))
  return groups.some(group => rows.near(...boxEdges(group)).some(({ top }) => top !== group))
}

/** Straight from border to border. */
export function routeGroupEdges({ nodes, links }: LaneGraph): void {
  for (const link of links) {
    if (link.route.length > 0 || link.src === link.dst) continue
    const [source, target] = [nodes[link.src]!, nodes[link.dst]!]
    const [x0, y0] = laneBoundaryPoint(source, target)
    const [x1, y1] = laneBoundaryPoint(target, source)
    const axis = Math.abs(x1 - x0) > Math.abs(y1 - y0) ? 1 : 0
    link.route = [x0, y0, axis, x1, y1, axis]
    link.labelX = (x0 + x1) / 2
    link.labelY = (y0 + y1) / 2
  }
}

/** The titles of groups keep off the points at which edges pass their upper borders. */
export function markCrossings({ nodes, links }: LaneGraph): void {
  const groups = nodes.filter(({ isGroup, parent }) => isGroup && parent >= 0)
  for (const { x, y, w, h } of groups) {
    const top = y - h / 2
    for (const { route } of links)
      for (let at = route.length - 3; at > 0; at -= 3) {
        const isUpright = Math.abs(route[at]! - route[at - 3]!) < 0.01
        const isCrossing = (route[at + 1]! - top) * (route[at - 2]! - top) < 0
        if (isUpright && isCrossing && Math.abs(route[at]! - x) < w / 2)
          route.splice(at, 0, route[at]!, top, 0)
      }
  }
}

type Point = Pick<LayoutNode, 'x' | 'y'>

/** Where the line from a box's centre to a point leaves the box; from a point inside, the nearest side. */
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
  const share = Math.min(
    dx === 0 ? Infinity : halfW / Math.abs(dx),
    dy === 0 ? Infinity : halfH / Math.abs(dy),
  )
  return [box.x + dx * share, box.y + dy * share]
}
