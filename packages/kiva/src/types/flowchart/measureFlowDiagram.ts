// Measures the nodes of a flow diagram and connects them with links, as input for the layout.
import type { LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { clearCrossingGroupDirections } from '../../layout/cluster/layoutClusters.ts'
import { normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import {
  createMeasuredEdge,
  flowsSideways,
  type GraphLayout,
  type MeasuredGraphEdge,
} from '../../scene/graphLayout.ts'
import { connectableSideLength } from '../../shapes/shapes.ts'
import { markerKind } from '../../svg/edgeMarkersAndLabels.ts'
import { createElementStyleResolver, fontStyleBits, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { FlowGraph, FlowGraphEdge } from './flowGraph.ts'
import { type FlowNodeMeasureOptions, type MeasuredFlowNode, measureNode } from './measureNodes.ts'

export interface MeasuredFlowEdge extends MeasuredGraphEdge {
  edge: FlowGraphEdge
  style: SplitStyle
}

export interface FlowDiagramLayout extends GraphLayout {
  nodes: MeasuredFlowNode[]
  /** The `box` of each node, as a separate list for the layout. */
  boxes: LayoutNode[]
  edges: MeasuredFlowEdge[]
  edgeFontSize: number
}

/**
 * Whether most edges are stepped, with only horizontal and vertical segments. The layout then reserves separate levels
 * for the segments that run across the flow.
 */
export const hasMostlySteppedEdges = (edges: readonly MeasuredFlowEdge[]) =>
  2 * edges.filter(({ edge }) => edge.curve?.startsWith('step')).length > edges.length

/** Measures the nodes and connects them with edges. Leaves out edges to nodes that aren't drawn. */
export function measureFlowDiagram(
  graph: FlowGraph,
  directionText: string | undefined,
  measureOptions: FlowNodeMeasureOptions,
): FlowDiagramLayout {
  const direction = normalizeDirection(directionText)
  const resolveStyle = createElementStyleResolver()
  const nodes = graph.nodes.map(node =>
    measureNode(node, resolveStyle(node.cssCompiledStyles, node.cssStyles, node.cssClasses), measureOptions),
  )
  const boxes = nodes.map(({ box }) => box)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  nodes.forEach(({ node, box }, index) => {
    box.parent = indexOf.get(node.parentId ?? '') ?? -1
    box.seq = index
  })
  const connectedEdges = graph.edges.flatMap(edge => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    return src === undefined || dst === undefined ? [] : [{ edge, src, dst }]
  })
  clearCrossingGroupDirections(
    boxes,
    connectedEdges.map(({ src, dst }) => [src, dst] as const),
  )

  nodes.forEach((measured, index) => {
    const { node, shape, box } = measured
    if (node.isGroup) box.span = Number.POSITIVE_INFINITY
    else if (!node.img && !node.icon) {
      const isHorizontal = flowsSideways({ nodes, direction }, index)
      // Turn the bar of a fork across the direction of the flow, so that its long sides have space for all edges.
      if (isHorizontal && shape === 'fork') swapDimensions(measured)
      box.span = Math.max(0, connectableSideLength(shape, measured.w, measured.h, isHorizontal))
    }
  })
  const edgeFontSize = Math.round(0.875 * measureOptions.fontSize)
  const edges = connectedEdges.map(({ edge, src, dst }): MeasuredFlowEdge => {
    const isMarkdown = edge.labelType === 'markdown'
    const style = resolveStyle(edge.cssCompiledStyles, edge.style)
    const { fontSize = edgeFontSize } = style
    const bits = fontStyleBits(style)
    const label = layoutLabel(
      edge.label,
      isMarkdown,
      measureOptions.measurer,
      fontSize,
      measureOptions.labelWidth,
      bits,
    )
    const measuredEdge = createMeasuredEdge({ nodes, direction }, src, dst, label)
    measuredEdge.link.minlen = edge.minlen ?? 1
    measuredEdge.link.markers = [markerKind(edge.arrowTypeStart), markerKind(edge.arrowTypeEnd)]
    return { ...measuredEdge, edge, style }
  })
  return { nodes, boxes, edges, direction, edgeFontSize }
}

function swapDimensions(node: MeasuredFlowNode): void {
  const { w, h, box } = node
  Object.assign(node, { w: h, h: w })
  Object.assign(box, { w: h, h: w })
}
