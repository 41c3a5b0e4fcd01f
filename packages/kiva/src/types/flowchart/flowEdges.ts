// Determines the appearance and the paths of edges in flow diagrams.
import type { RenderOptions } from '../../contract/options.ts'
import type { ClockwiseSideIndex, LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { nodeSideOfPoint } from '../../layout/cluster/layoutGeometry.ts'
import type { GroupBackgroundRegions } from '../../scene/diagramBackgrounds.ts'
import { routeLoopAndPlaceLabel, writeEdges } from '../../scene/graphEdges.ts'
import { routeBetweenOutlines } from '../../scene/linkEnds.ts'
import { createMarkerInsets, markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import type { FlowDiagramLayout, MeasuredFlowEdge } from './measureFlowDiagram.ts'

const THICKNESS_ATTRS = new Map([
  ['thick', ' stroke-width="2.5"'],
  ['dotted', ' stroke-dasharray="3 4"'],
])

/** `pathOf` returns undefined for an edge that only shows its label. */
export function writeFlowEdges(
  edges: readonly MeasuredFlowEdge[],
  pathOf: (measuredEdge: MeasuredFlowEdge) => EdgePath | undefined,
  backgrounds: GroupBackgroundRegions,
  { icons }: RenderOptions,
  edgeSemanticOf?: (measuredEdge: MeasuredFlowEdge) => string,
) {
  const edgeStyleOf = (measuredEdge: MeasuredFlowEdge) => {
    const { id, thickness, arrowTypeStart, arrowTypeEnd } = measuredEdge.edge
    return {
      id,
      path: pathOf(measuredEdge),
      style: measuredEdge.style,
      classNames: edgeSemanticOf && `kiva-edge-${edgeSemanticOf(measuredEdge)}`,
      lineAttrs: THICKNESS_ATTRS.get(thickness),
      isThick: thickness === 'thick',
      writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }: EdgePath, ink: string, stroke?: string) =>
        writeMarker(arrowTypeStart, sx, sy, sdx, sdy, ink, stroke) +
        writeMarker(arrowTypeEnd, ex, ey, edx, edy, ink, stroke),
    }
  }
  return writeEdges(edges, edgeStyleOf, backgrounds, icons)
}

/**
 * Returns a function that creates the path of an edge. Edges on the same side of a node start to bend at the same
 * distance from it. With `groupByDirection`, this only applies to edges that bend in the same direction, because an
 * outgoing edge could otherwise run into an incoming one next to it.
 */
export function createFlowEdgePathGetter(
  layout: FlowDiagramLayout,
  groupByDirection = false,
): (measuredEdge: MeasuredFlowEdge) => EdgePath | undefined {
  const { nodes, edges } = layout
  const insets = createMarkerInsets()
  const endsOf = ({ src, dst, route }: LayoutLink) => {
    const last = route.length - 3
    const start = nodeSideOfPoint(route, 0, nodes[src]!.box)
    const end = nodeSideOfPoint(route, last, nodes[dst]!.box)
    if (!groupByDirection) return [src, start, dst, end] as const
    // Each direction at a node counts as a node of its own.
    return [
      3 * src + bendDirection(route, 0, 3, start),
      start,
      3 * dst + bendDirection(route, last, -3, end),
      end,
    ] as const
  }
  const isRouted = ({ edge, link, loopIndex }: MeasuredFlowEdge) =>
    edge.thickness !== 'invisible' && loopIndex < 0 && link.route.length >= 6
  for (const measuredEdge of edges) {
    if (!isRouted(measuredEdge)) continue
    const { edge, link } = measuredEdge
    const [src, start, dst, end] = endsOf(link)
    insets.add(src, start, edge.arrowTypeStart)
    insets.add(dst, end, edge.arrowTypeEnd)
  }
  return measuredEdge => {
    const { edge, link, loopIndex } = measuredEdge
    const endLength = markerLength(edge.arrowTypeEnd)
    if (loopIndex >= 0)
      return edge.thickness === 'invisible'
        ? undefined
        : routeLoopAndPlaceLabel(layout, measuredEdge, endLength)
    if (!isRouted(measuredEdge)) return undefined
    const [src, start, dst, end] = endsOf(link)
    return buildEdgePath(
      routeBetweenOutlines(link, nodes),
      edge.curve,
      markerLength(edge.arrowTypeStart),
      endLength,
      insets.of(src, start),
      insets.of(dst, end),
    )
  }
}

/**
 * Returns the direction in which the edge first bends along the side of the node: 0 for left or up, 1 for no bend, 2
 * for right or down.
 */
function bendDirection(
  route: readonly number[],
  end: number,
  step: 3 | -3,
  side: ClockwiseSideIndex | -1,
): number {
  const along = side & 1
  for (let at = end + step; at >= 0 && at < route.length; at += step) {
    const distance = route[at + along]! - route[end + along]!
    if (Math.abs(distance) > 0.5) return 1 + Math.sign(distance)
  }
  return 1
}
