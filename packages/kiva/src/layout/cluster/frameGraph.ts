// Converts one frame (the direct members of a group) to the graph that `layoutLayered` works on.
import {
  type LayoutEdge,
  type LayoutVertex,
  makeLayoutEdge,
  newGraphNode,
} from '../layered/layeredLayoutTypes.ts'
import { type ClusterGraph, crossedBorderPort, doesLinkEndAtGroupBorder } from './clusterGraph.ts'
import type { LayoutLink } from './clusterLayoutTypes.ts'
import { flatExitHint } from './flatOrder.ts'
import type { GroupFrame } from './groupFrames.ts'
import { entrySide, isHorizontalDirection, oppositeSide } from './layoutGeometry.ts'

/**
 * `vertices` begins with the frame's items, and `edges` begins with the frame's edges, both in their original order.
 */
interface FrameGraph {
  vertices: LayoutVertex[]
  edges: LayoutEdge[]
  /**
   * For each port of the frame, the index of the edge that leads to it. Ports at the sides of the layout, such as left
   * and right in a vertical one, get -1.
   */
  portEdges: number[]
}

export function buildFrameGraph(graph: ClusterGraph, frame: GroupFrame): FrameGraph {
  const { nodes, links, flatOrder } = graph
  const sideways = isHorizontalDirection(frame.dir)
  const entry = entrySide(frame.dir)
  const exit = oppositeSide(entry)
  const vertexOf = new Map<number, number>()
  const vertices = frame.items.map((item, at) => {
    const node = nodes[item]!
    const vertex = sideways ? newGraphNode(node.h, node.w) : newGraphNode(node.w, node.h)
    if (node.isGroup) {
      vertex.span = Math.min(node.span, vertex.w - 2 * node.padX)
      vertex.w += 2 * node.loopSpace
    } else vertex.span = node.span
    if (flatOrder) vertex.key = flatOrder.positions[item]!
    vertexOf.set(item, at)
    return vertex
  })

  /** If the link continues inside a group, makes the edge end exactly where the link crosses the group's border. */
  const fixEnd = (edge: LayoutEdge, e: number, item: number, out: boolean) => {
    const port = crossedBorderPort(graph, e, item, out)
    if (!port) return
    const { w, h } = nodes[item]!
    const offset = sideways ? port.py - h / 2 : port.px - w / 2
    if (out) {
      edge.tailFixed = true
      edge.tailDx = offset
    } else {
      edge.headFixed = true
      edge.headDx = offset
    }
  }
  const makeRoomForLabel = (edge: LayoutEdge, { labelW, labelH }: LayoutLink) => {
    edge.labelW = sideways ? labelH : labelW
    edge.labelH = sideways ? labelW : labelH
  }
  const connect = (e: number, tail: number, head: number, minlen?: number) => {
    const edge = makeLayoutEdge(tail, head, minlen)
    const { markers } = links[e]!
    if (markers) [edge.tailMarker, edge.headMarker] = markers
    return edge
  }
  const edges = frame.edges.map(({ e, a, b }) => {
    const edge = connect(e, vertexOf.get(a)!, vertexOf.get(b)!, links[e]!.minlen)
    makeRoomForLabel(edge, links[e]!)
    fixEnd(edge, e, a, true)
    fixEnd(edge, e, b, false)
    return edge
  })

  const portEdges = frame.ports.map(port => {
    const { e, inner, out, side, hint } = port
    const at = vertexOf.get(inner)!
    if (side !== entry && side !== exit) {
      vertices[at]!.pin = side === 0 || side === 3 ? -1 : 1
      return -1
    }
    const vertex = newGraphNode(0, 0)
    vertex.kind = side === entry ? 3 : 4
    vertex.hint = hint
    if (flatOrder) {
      vertex.key = flatOrder.positions[out ? links[e]!.dst : links[e]!.src]!
      if (Number.isNaN(hint)) vertex.hint = flatExitHint(flatOrder, links, frame, port)
    }
    const end = vertices.push(vertex) - 1
    const edge = out ? connect(e, at, end) : connect(e, end, at)
    fixEnd(edge, e, inner, out)
    if (doesLinkEndAtGroupBorder(graph, frame, port)) makeRoomForLabel(edge, links[e]!)
    return edges.push(edge) - 1
  })
  return { vertices, edges, portEdges }
}
