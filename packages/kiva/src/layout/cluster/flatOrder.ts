// Orders all boxes at once, as if groups had no borders, so that links between groups count, too. The normal layout
// handles only one group at a time.

import {
  type LayoutEdge,
  type LayoutOptions,
  makeLayoutEdge,
  newGraphNode,
} from '../layered/layeredLayoutTypes.ts'
import { layoutLayered } from '../layered/layoutLayered.ts'
import type { LayoutDirection, LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import type { BorderPort, GroupFrame } from './groupFrames.ts'
import { entrySide, isHorizontalDirection, oppositeSide } from './layoutGeometry.ts'

/**
 * Weight of a link's position just below its group. It only matters between links that have the same position inside
 * the group.
 */
const NEXT_RANK_WEIGHT = 1e-6

export interface NodeOrderIgnoringGroups {
  crossings: number
  /**
   * Position of each node across the layout, which is its x in a layout from top to bottom. Groups have the mean
   * position of their members, or NaN if they are empty.
   */
  positions: Float64Array
  /** The last rank (row of the layout) that each group reaches. */
  bottomRank: Int32Array
  /** The points of each link between two nodes, as `[rank, position, rank, position, …]`. */
  linkPoints: Map<number, number[]>
}

export function findFlatOrder(
  nodes: readonly LayoutNode[],
  links: readonly LayoutLink[],
  direction: LayoutDirection,
  options: LayoutOptions,
): NodeOrderIgnoringGroups {
  const sideways = isHorizontalDirection(direction)
  // Nodes and groups are numbered separately, each in their original order.
  const indexAmongKind = new Int32Array(nodes.length)
  let boxes = 0
  let groups = 0
  for (const [at, node] of nodes.entries()) indexAmongKind[at] = node.isGroup ? groups++ : boxes++
  const groupOf = new Int32Array(boxes)
  const parentGroup = new Int32Array(groups)
  const vertices = nodes.flatMap((node, at) => {
    const outer = node.parent < 0 ? -1 : indexAmongKind[node.parent]!
    if (node.isGroup) parentGroup[indexAmongKind[at]!] = outer
    else groupOf[indexAmongKind[at]!] = outer
    return node.isGroup ? [] : newGraphNode(sideways ? node.h : node.w, sideways ? node.w : node.h)
  })

  const edgeOf = new Map<number, LayoutEdge>()
  for (const [e, link] of links.entries()) {
    if (link.src === link.dst || nodes[link.src]!.isGroup || nodes[link.dst]!.isGroup) continue
    const edge = makeLayoutEdge(indexAmongKind[link.src]!, indexAmongKind[link.dst]!, link.minlen)
    edge.labelW = sideways ? link.labelH : link.labelW
    edge.labelH = sideways ? link.labelW : link.labelH
    edgeOf.set(e, edge)
  }
  const { crossings = 0, declared = 0 } = layoutLayered(vertices, [...edgeOf.values()], {
    ...options,
    orderOnly: true,
    groups: { of: groupOf, parent: parentGroup },
  })

  const keys = new Float64Array(nodes.length)
  const bottomRank = new Int32Array(nodes.length).fill(-1)
  const members = new Int32Array(nodes.length)
  for (const [at, node] of nodes.entries()) {
    if (node.isGroup) continue
    const { x, rank } = vertices[indexAmongKind[at]!]!
    keys[at] = x
    for (let group = node.parent; group >= 0; group = nodes[group]!.parent) {
      keys[group]! += x
      members[group]!++
      bottomRank[group] = Math.max(bottomRank[group]!, rank)
    }
  }
  for (const [at, node] of nodes.entries()) if (node.isGroup) keys[at] = keys[at]! / members[at]!
  return {
    crossings: Math.min(crossings, declared),
    positions: keys,
    bottomRank,
    linkPoints: new Map([...edgeOf].map(([e, edge]) => [e, edge.points])),
  }
}

/**
 * Returns where a link leaves its group, as a sort key for its port. NaN if that is unknown, or if the link doesn't
 * leave in the direction of the layout.
 */
export function flatExitHint(
  { positions, bottomRank, linkPoints }: NodeOrderIgnoringGroups,
  links: readonly LayoutLink[],
  frame: GroupFrame,
  port: BorderPort,
): number {
  const line = linkPoints.get(port.e)
  if (!port.out || port.side !== oppositeSide(entrySide(frame.dir)) || !line) return Number.NaN
  const positionAt = (rank: number) => {
    for (let at = 0; at < line.length; at += 2) if (line[at] === rank) return line[at + 1]!
    return undefined
  }
  const lowest = bottomRank[frame.id]!
  return (
    (positionAt(lowest) ?? positions[links[port.e]!.src]!) + NEXT_RANK_WEIGHT * (positionAt(lowest + 1) ?? 0)
  )
}
