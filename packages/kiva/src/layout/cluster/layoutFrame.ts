// Lays out one frame (the direct members of a group) in the direction of the group.
import type { LayoutEdge } from '../layered/layeredLayoutTypes.ts'
import type { ClusterGraph } from './clusterGraph.ts'
import { crossedBorderPort, doesLinkEndAtGroupBorder } from './clusterGraph.ts'
import type { ClockwiseSideIndex, LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import { buildFrameGraph } from './frameGraph.ts'
import { layoutFrameCached } from './frameLayoutCache.ts'
import type { BorderPort, GroupFrame } from './groupFrames.ts'
import { isHorizontalDirection } from './layoutGeometry.ts'

/**
 * Writes all positions in the frame, relative to its upper left corner, and returns its size. The groups inside must
 * already be laid out.
 */
export function layoutFrame(graph: ClusterGraph, frame: GroupFrame): { width: number; height: number } {
  const { nodes, links, options, cache } = graph
  const built = buildFrameGraph(graph, frame)
  const { size, vertices, edges } = layoutFrameCached(cache, frame.id, built.vertices, built.edges, options)
  const sideways = isHorizontalDirection(frame.dir)
  const group = nodes[frame.id] ?? { padX: 0, padTop: 0, padBottom: 0, minW: 0 }
  const contentWidth = sideways ? size.height : size.width
  const width = Math.max(contentWidth + 2 * group.padX, group.minW)
  const height = (sideways ? size.width : size.height) + group.padTop + group.padBottom

  const left = (width - contentWidth) / 2
  const backwards = frame.dir === 'BT' || frame.dir === 'RL'
  const axis = sideways ? 1 : 0
  const alongFlow = (along: number) => (backwards ? size.height - along : along)
  const placeX = (across: number, along: number) => left + (sideways ? alongFlow(along) : across)
  const placeY = (across: number, along: number) => group.padTop + (sideways ? across : alongFlow(along))
  const routeOf = (points: readonly number[]) => {
    const route: number[] = []
    for (let at = 0; at < points.length; at += 2) {
      const across = points[at]!
      const along = points[at + 1]!
      route.push(placeX(across, along), placeY(across, along), axis)
    }
    return route
  }

  for (const [at, item] of frame.items.entries()) {
    const node = nodes[item]!
    const { x, y } = vertices[at]!
    node.x = placeX(x, y)
    node.y = placeY(x, y)
  }
  const placeLabel = (link: LayoutLink, { labelX, labelY }: LayoutEdge) => {
    if (link.labelW <= 0) return
    link.labelX = placeX(labelX, labelY)
    link.labelY = placeY(labelX, labelY)
  }
  for (const [at, { e }] of frame.edges.entries()) {
    frame.routes.set(e, routeOf(edges[at]!.points))
    placeLabel(links[e]!, edges[at]!)
  }
  for (const [at, port] of frame.ports.entries()) {
    const edge = edges[built.portEdges[at]!]
    if (edge) {
      port.route = routeOf(edge.points)
      if (doesLinkEndAtGroupBorder(graph, frame, port)) placeLabel(links[port.e]!, edge)
      const end = port.out ? port.route.length - 3 : 0
      setBorderPoint(port, port.route[end]!, port.route[end + 1]!, width, height)
      if (port.out) port.route.push(port.px, port.py, axis)
      else port.route.unshift(port.px, port.py, axis)
    } else routeSidePort(graph, port, width, height)
  }
  return { width, height }
}

/**
 * Routes a link that leaves or enters at a side of the layout, such as the left or right of a vertical one. The route
 * runs straight from the item to the border.
 */
function routeSidePort(graph: ClusterGraph, port: BorderPort, width: number, height: number): void {
  const node = graph.nodes[port.inner]!
  const innerPort = crossedBorderPort(graph, port.e, port.inner, port.out)
  const [x, y] = innerPort
    ? [node.x + innerPort.px - node.w / 2, node.y + innerPort.py - node.h / 2]
    : middleOfSide(node, port.side)
  setBorderPoint(port, x, y, width, height)
  const axis = port.side === 0 || port.side === 2 ? 0 : 1
  port.route = port.out ? [x, y, axis, port.px, port.py, axis] : [port.px, port.py, axis, x, y, axis]
}

function middleOfSide({ x, y, w, h }: LayoutNode, side: ClockwiseSideIndex): [x: number, y: number] {
  if (side === 0) return [x, y - h / 2]
  if (side === 2) return [x, y + h / 2]
  return [side === 1 ? x + w / 2 : x - w / 2, y]
}

/** Places a port on its side of the border, in line with the given point. */
function setBorderPoint(port: BorderPort, x: number, y: number, width: number, height: number): void {
  const { side } = port
  port.px = side === 0 || side === 2 ? x : side === 1 ? width : 0
  port.py = side === 1 || side === 3 ? y : side === 2 ? height : 0
}
