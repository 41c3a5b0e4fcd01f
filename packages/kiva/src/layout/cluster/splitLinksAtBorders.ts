// Splits links at the borders of the groups that they cross.

import type { LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import type { BorderPort, GroupFrameTree } from './groupFrames.ts'
import { entrySide, oppositeSide } from './layoutGeometry.ts'

/**
 * Maximum number of group borders that all links together may cross. Further links are drawn between the outer groups
 * instead of the nodes inside them.
 */
const MAX_CROSSED_BORDERS = 40_000

/** Adds the parts of each link to the frames that contain them. Returns how many borders the links cross. */
export function splitLinksAtBorders(
  nodes: readonly LayoutNode[],
  links: LayoutLink[],
  frameTree: GroupFrameTree,
): number {
  const { frameOf, depth } = frameTree
  let borders = 0
  for (const [e, link] of links.entries()) {
    link.route = []
    const { a, b, cost } = liftToSiblings(nodes, depth, link)
    const isGroupMemberLink = a === b
    const isOverBudget = borders + cost > MAX_CROSSED_BORDERS
    if (link.src === link.dst || (isGroupMemberLink && isOverBudget)) continue
    if (isOverBudget) {
      link.src = a
      link.dst = b
    } else borders += cost
    const frame = frameOf.get(isGroupMemberLink ? a : nodes[a]!.parent)!
    const pieces = isGroupMemberLink ? frame.groupMemberEdges : frame.edges
    pieces.push({ e, a, b })
    for (let box = link.src; box !== a; box = nodes[box]!.parent) addPort(nodes, frameTree, e, box, true)
    for (let box = link.dst; box !== b; box = nodes[box]!.parent) addPort(nodes, frameTree, e, box, false)
  }
  return borders
}

/**
 * Finds the two boxes with the same parent that are or contain the ends of a link, and counts the borders in between.
 * If one end contains the other, both boxes are that outer group.
 */
function liftToSiblings(nodes: readonly LayoutNode[], depth: Int32Array, { src, dst }: LayoutLink) {
  let a = src
  let b = dst
  let cost = 0
  for (; depth[a]! > depth[b]!; cost++) a = nodes[a]!.parent
  for (; depth[b]! > depth[a]!; cost++) b = nodes[b]!.parent
  for (; a !== b && nodes[a]!.parent !== nodes[b]!.parent; cost += 2) {
    a = nodes[a]!.parent
    b = nodes[b]!.parent
  }
  return { a, b, cost }
}

function addPort(
  nodes: readonly LayoutNode[],
  { frameOf }: GroupFrameTree,
  e: number,
  inner: number,
  out: boolean,
) {
  const frame = frameOf.get(nodes[inner]!.parent)!
  const entry = entrySide(frame.dir)
  const side = out ? oppositeSide(entry) : entry
  const port: BorderPort = { e, inner, out, side, hint: Number.NaN, px: 0, py: 0, route: [] }
  frame.ports.push(port)
  frame.portOf.set(borderPortKey(e, out), port)
}

export function borderPortKey(linkIndex: number, isOutgoing: boolean): number {
  return 2 * linkIndex + (isOutgoing ? 0 : 1)
}
