// Splits nested groups into frames: one for the top level and one for each group. Each frame is then laid out by
// itself.

import type { ClockwiseSideIndex, LayoutDirection, LayoutNode } from './clusterLayoutTypes.ts'
import { normalizeDirection } from './layoutGeometry.ts'

/** The direct members of a group, or of the top level, and the links between them. */
export interface GroupFrame {
  /** Index of the group, -1 for the top level. */
  id: number
  dir: LayoutDirection
  /** Nodes and groups, in the order in which they are laid out. */
  items: number[]
  edges: FrameEdge[]
  /** Links between the group itself and nodes inside it. */
  groupMemberEdges: FrameEdge[]
  ports: BorderPort[]
  /** The same ports, by `borderPortKey`. */
  portOf: Map<number, BorderPort>
  /** The part of each link's route inside this frame. Like `ports`, it is relative to the frame's upper left corner. */
  routes: Map<number, number[]>
  /** Upper left corner of the frame in the drawing. */
  x: number
  y: number
}

/** The part of link `e` in this frame. The items `a` and `b` are the ends of the link, or contain them. */
export interface FrameEdge {
  e: number
  a: number
  b: number
}

/** Where a link crosses the border of its frame. */
export interface BorderPort {
  /** `e` is the index of the link. `inner` is the item of the frame that is the link's end or contains it. */
  e: number
  inner: number
  /** True if the link leaves the frame here, false if it enters. */
  out: boolean
  side: ClockwiseSideIndex
  /** Sort key among the ports on the same side; NaN for none. */
  hint: number
  /** Set by the layout: the position of the port, and the link's route between the port and `inner`. */
  px: number
  py: number
  route: number[]
}

export interface GroupFrameTree {
  /** Outer frames come before inner ones, the top level first. */
  frames: GroupFrame[]
  frameOf: Map<number, GroupFrame>
  /** The number of groups around each node. */
  depth: Int32Array
}

/**
 * Creates the frames, and sets the `seq` of each group to that of its first member. Nodes without a valid parent move
 * to the top level.
 */
export function buildGroupFrameTree(nodes: LayoutNode[], direction: LayoutDirection): GroupFrameTree {
  const children = new Map<number, number[]>([[-1, []]])
  for (const [at, node] of nodes.entries()) {
    if (node.parent === at || !nodes[node.parent]?.isGroup) node.parent = -1
    const siblings = children.get(node.parent)
    if (siblings) siblings.push(at)
    else children.set(node.parent, [at])
  }

  const frames: GroupFrame[] = []
  const depth = new Int32Array(nodes.length).fill(-1)
  const addFrame = (id: number, dir: LayoutDirection) => {
    // Skip members that were moved to the top level to break a cycle.
    const items = (children.get(id) ?? []).filter(item => nodes[item]!.parent === id)
    frames.push({
      id,
      dir,
      items,
      edges: [],
      groupMemberEdges: [],
      ports: [],
      portOf: new Map(),
      routes: new Map(),
      x: 0,
      y: 0,
    })
  }
  const visitItem = (item: number, outer: GroupFrame) => {
    const { parent, isGroup, dir } = nodes[item]!
    depth[item] = parent < 0 ? 0 : depth[parent]! + 1
    if (isGroup) addFrame(item, dir ? normalizeDirection(dir) : outer.dir)
  }
  let visitedFrames = 0
  const visitFrames = () => {
    for (; visitedFrames < frames.length; visitedFrames++) {
      for (const item of frames[visitedFrames]!.items) visitItem(item, frames[visitedFrames]!)
    }
  }
  addFrame(-1, direction)
  visitFrames()
  const top = frames[0]!
  for (const [at, node] of nodes.entries()) {
    if (depth[at]! >= 0) continue
    // The parents of this node form a cycle. Break the cycle here.
    node.parent = -1
    top.items.push(at)
    visitItem(at, top)
    visitFrames()
  }

  const bySeq = (a: number, b: number) => nodes[a]!.seq - nodes[b]!.seq || a - b
  for (let at = frames.length - 1; at >= 0; at--) {
    const { id, items } = frames[at]!
    items.sort(bySeq)
    if (id >= 0 && items.length > 0) nodes[id]!.seq = nodes[items[0]!]!.seq
  }
  return { frames, frameOf: new Map(frames.map(frame => [frame.id, frame])), depth }
}
