// How the edges of a flow diagram look, and the paths that they follow.
import type { RenderOptions } from '../../contract/options.ts'
import { nodeSideOfPoint } from '../../layout/cluster/geometry.ts'
import type { LayoutLink, Side } from '../../layout/cluster/records.ts'
import { loopPath, writeEdges } from '../../scene/edges.ts'
import { routeOnShapes } from '../../scene/ends.ts'
import type { Grounds } from '../../scene/grounds.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import { createMarkerInsets, markerLength, writeMarker } from '../../svg/edges.ts'
import type { DrawnEdge, FlowScene } from './flowScene.ts'

const THICKNESS = new Map([
  ['thick', ' stroke-width="2.5"'],
  ['dotted', ' stroke-dasharray="3 4"'],
])

/** `pathOf` gives nothing for an edge that shows its label alone. */
export function writeFlowEdges(
  edges: readonly DrawnEdge[],
  pathOf: (drawn: DrawnEdge) => EdgeEnds | undefined,
  grounds: Grounds,
  { icons }: RenderOptions,
  meaningOf?: (drawn: DrawnEdge) => string,
) {
  const lookOf = (drawn: DrawnEdge) => {
    const { id, thickness, arrowTypeStart, arrowTypeEnd } = drawn.edge
    return {
      id,
      path: pathOf(drawn),
      style: drawn.style,
      kind: meaningOf && `kiva-edge-${meaningOf(drawn)}`,
      line: THICKNESS.get(thickness),
      isThick: thickness === 'thick',
      writeMarks: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }: EdgeEnds, ink: string, stroke?: string) =>
        writeMarker(arrowTypeStart, sx, sy, sdx, sdy, ink, stroke) +
        writeMarker(arrowTypeEnd, ex, ey, edx, edy, ink, stroke),
    }
  }
  return writeEdges(edges, lookOf, grounds, icons)
}

/**
 * All edges at one side of a node begin their bends at one distance. With `byWay`, only those do that bend the same way:
 * one that leaves would run into one that arrives beside it.
 */
export function flowchartPaths(scene: FlowScene, byWay = false): (drawn: DrawnEdge) => EdgeEnds | undefined {
  const { nodes, edges } = scene
  const insets = createMarkerInsets()
  const endsOf = ({ src, dst, route }: LayoutLink) => {
    const last = route.length - 3
    const start = nodeSideOfPoint(route, 0, nodes[src]!.box)
    const end = nodeSideOfPoint(route, last, nodes[dst]!.box)
    if (!byWay) return [src, start, dst, end] as const
    return [3 * src + wayOf(route, 0, 3, start), start, 3 * dst + wayOf(route, last, -3, end), end] as const
  }
  const isRouted = ({ edge, link, loop }: DrawnEdge) =>
    edge.thickness !== 'invisible' && loop < 0 && link.route.length >= 6
  for (const drawn of edges) {
    if (!isRouted(drawn)) continue
    const { edge, link } = drawn
    const [src, start, dst, end] = endsOf(link)
    insets.add(src, start, edge.arrowTypeStart)
    insets.add(dst, end, edge.arrowTypeEnd)
  }
  return drawn => {
    const { edge, link, loop } = drawn
    const endLength = markerLength(edge.arrowTypeEnd)
    if (loop >= 0) return edge.thickness === 'invisible' ? undefined : loopPath(scene, drawn, endLength)
    if (!isRouted(drawn)) return undefined
    const [src, start, dst, end] = endsOf(link)
    return buildEdgePath(
      routeOnShapes(link, nodes),
      edge.curve,
      markerLength(edge.arrowTypeStart),
      endLength,
      insets.of(src, start),
      insets.of(dst, end),
    )
  }
}

/** Where a line first bends to, seen along the side that it ends at: 0 back, 1 nowhere, 2 ahead. */
function wayOf(route: readonly number[], end: number, step: 3 | -3, side: Side | -1): number {
  const along = side & 1
  for (let at = end + step; at >= 0 && at < route.length; at += step) {
    const way = route[at + along]! - route[end + along]!
    if (Math.abs(way) > 0.5) return 1 + Math.sign(way)
  }
  return 1
}
