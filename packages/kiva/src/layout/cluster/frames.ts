// Takes groups within groups apart: a frame for the top level and for each group, to be laid out by itself.
import { normalizeDirection } from './geometry.ts'
import type { LayoutDirection, LayoutNode, NodeSide } from './records.ts'

/** What lies directly in a group, or at the top level. */
export interface GroupFrame {
  /** Index of the group, -1 for the top level. */
  id: number
  dir: LayoutDirection
  /** Nodes and groups, in the order in which they are laid out. */
  items: number[]
  edges: FrameEdge[]
  /** Links between the group itself and what lies in it. */
  groupMemberEdges: FrameEdge[]
  ports: BorderPort[]
  /** The port of link e by which it leaves at `2 * e`, that by which it enters at `2 * e + 1`. */
  portOf: Map<number, BorderPort>
  /** The part of each link's route that lies here, relative to the frame as are `ports`. */
  routes: Map<number, number[]>
  /** The upper left corner. */
  x: number
  y: number
}

/** Link `e` runs here from item `a` to item `b`, which are or hold its ends. */
export interface FrameEdge {
  e: number
  a: number
  b: number
}

/** Where a link crosses the border of its frame. */
export interface BorderPort {
  /** The link, and the item that is or holds its end. */
  e: number
  inner: number
  /** The link leaves here; otherwise it enters. */
  out: boolean
  side: NodeSide
  /** Its order among those on its side, NaN for none. */
  hint: number
  /** From the layout: its place, and the route between it and `inner`. */
  px: number
  py: number
  route: number[]
}

export interface GroupFrameTree {
  /** Outer frames come before inner ones, the top level first. */
  frames: GroupFrame[]
  frameOf: Map<number, GroupFrame>
  /** How many groups are around each node. */
  depth: Int32Array
}

/** Writes `parent` where it names no group or goes round in a circle, and `seq` of groups. */
export function splitIntoGroupFrames(nodes: LayoutNode[], direction: LayoutDirection): GroupFrameTree {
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
    // A member that was taken out of a circle names another parent by now.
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
    // Its parents go round in a circle, which opens here.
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
