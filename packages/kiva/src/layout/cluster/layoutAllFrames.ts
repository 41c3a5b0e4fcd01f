// One pass of the cluster layout: lays out each frame (the direct members of one group), and then joins all frames.
import { breakCycles } from '../layered/ranks.ts'
import { type ClusterGraph, crossedBorderPort } from './clusterGraph.ts'
import { buildFrameGraph } from './frameGraph.ts'
import type { FrameEdge, GroupFrame } from './groupFrames.ts'
import { layoutFrame } from './layoutFrame.ts'
import { entrySide, oppositeSide, POINT_TOLERANCE } from './layoutGeometry.ts'
import { borderPortKey } from './splitLinksAtBorders.ts'

/**
 * Writes positions, routes and labels, and returns the total size. `assignBorderSides` must have run for every frame.
 */
export function layoutAllFrames(graph: ClusterGraph): { width: number; height: number } {
  const { nodes, frames } = graph
  let size = { width: 0, height: 0 }
  for (let at = frames.length - 1; at >= 0; at--) {
    size = layoutFrame(graph, frames[at]!)
    const group = nodes[frames[at]!.id]
    if (group) {
      group.w = size.width
      group.h = size.height
    }
  }
  for (const { items, x, y } of frames) {
    for (const item of items) {
      const node = nodes[item]!
      node.x += x
      node.y += y
      const inner = graph.frameOf.get(item)
      if (!inner) continue
      inner.x = node.x - node.w / 2
      inner.y = node.y - node.h / 2
    }
  }
  for (const frame of frames)
    for (const edge of [...frame.edges, ...frame.groupMemberEdges]) joinRoute(graph, frame, edge)
  return size
}

/**
 * Decides on which sides links leave and enter the groups among a frame's items. Must be called for outer frames first.
 */
export function assignBorderSides(graph: ClusterGraph, frame: GroupFrame): void {
  for (const { e, inner, out, side } of frame.ports) {
    const port = crossedBorderPort(graph, e, inner, out)
    if (port) port.side = side
  }
  const crossedPorts = frame.edges.map(({ e, a, b }) => ({
    leaving: crossedBorderPort(graph, e, a, true),
    entering: crossedBorderPort(graph, e, b, false),
  }))
  if (!crossedPorts.some(({ leaving, entering }) => leaving || entering)) return
  const { vertices, edges } = buildFrameGraph(graph, frame)
  breakCycles(vertices, edges)
  const entry = entrySide(frame.dir)
  const exit = oppositeSide(entry)
  for (const [at, { leaving, entering }] of crossedPorts.entries()) {
    const { reversed } = edges[at]!
    if (leaving) leaving.side = reversed ? entry : exit
    if (entering) entering.side = reversed ? exit : entry
  }
}

/** Joins the parts of a link's route: those inside the groups around its ends, and the part between these groups. */
function joinRoute({ nodes, links, frameOf }: ClusterGraph, frame: GroupFrame, { e, a, b }: FrameEdge): void {
  const link = links[e]!
  const route: number[] = []
  const add = ({ x, y }: GroupFrame, piece: readonly number[]) => {
    for (let at = 0; at < piece.length; at += 3) {
      const pointX = piece[at]! + x
      const pointY = piece[at + 1]! + y
      const last = route.length - 3
      const repeats =
        last >= 0 &&
        Math.abs(route[last]! - pointX) < POINT_TOLERANCE &&
        Math.abs(route[last + 1]! - pointY) < POINT_TOLERANCE
      if (!repeats) route.push(pointX, pointY, piece[at + 2]!)
    }
  }
  const addPort = (box: number, out: boolean) => {
    const group = frameOf.get(nodes[box]!.parent)!
    add(group, group.portOf.get(borderPortKey(e, out))!.route)
  }
  for (let box = link.src; box !== a; box = nodes[box]!.parent) addPort(box, true)
  add(frame, frame.routes.get(e) ?? [])
  const entered: number[] = []
  for (let box = link.dst; box !== b; box = nodes[box]!.parent) entered.push(box)
  for (let at = entered.length - 1; at >= 0; at--) addPort(entered[at]!, false)
  link.route = route
  if (link.labelW > 0) {
    link.labelX += frame.x
    link.labelY += frame.y
  }
}
