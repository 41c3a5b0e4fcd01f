// A flow diagram between its graph and its layout: everything measured, and joined by its edges.
import { normalizeDirection } from '../../layout/cluster/geometry.ts'
import { clearCrossingGroupDirections } from '../../layout/cluster/layoutClusters.ts'
import type { LayoutNode } from '../../layout/cluster/records.ts'
import { flowsSideways, joinBoxes, type Scene, type SceneLink } from '../../scene/scene.ts'
import { shapeSpan } from '../../shapes/shapes.ts'
import { type SplitStyle, styleBitsOf, styleReader } from '../../svg/style.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { FlowGraph, FlowGraphEdge } from './flowGraph.ts'
import { type MeasuredNode, measureNode, type Room } from './measureNodes.ts'

export interface DrawnEdge extends SceneLink {
  edge: FlowGraphEdge
  style: SplitStyle
}

export interface FlowScene extends Scene {
  nodes: MeasuredNode[]
  /** Those of `nodes`, for the layout. */
  boxes: LayoutNode[]
  edges: DrawnEdge[]
  edgeFontSize: number
}

/** Whether most edges run in steps, and need levels of their own to do so. */
export const isStepped = (edges: readonly DrawnEdge[]) =>
  2 * edges.filter(({ edge }) => edge.curve?.startsWith('step')).length > edges.length

/** Edges whose ends don't show are left out. */
export function measureFlow(graph: FlowGraph, written: string | undefined, room: Room): FlowScene {
  const direction = normalizeDirection(written)
  const styleOf = styleReader()
  const nodes = graph.nodes.map(node =>
    measureNode(node, styleOf(node.cssCompiledStyles, node.cssStyles, node.cssClasses), room),
  )
  // These are the same objects that the nodes hold, so a `parent`, `seq` or `span` written below
  // shows in both lists.
  const boxes = nodes.map(({ box }) => box)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  nodes.forEach(({ node, box }, index) => {
    // Parents are stored as indices into `boxes`. A parent that isn't in the graph gives -1, the
    // same as having none.
    box.parent = indexOf.get(node.parentId ?? '') ?? -1
    box.seq = index
  })
  const joined = graph.edges.flatMap(edge => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    // 0 is a valid index, so a missing end is recognized by `undefined` and not by being falsy.
    return src === undefined || dst === undefined ? [] : [{ edge, src, dst }]
  })
  clearCrossingGroupDirections(
    boxes,
    joined.map(({ src, dst }) => [src, dst] as const),
  )

  nodes.forEach((measured, index) => {
    const { node, shape, box } = measured
    // No finite number of edges can be too wide for a group. Pictures and icons skip both branches
    // and keep the span they were measured with.
    if (node.isGroup) box.span = Number.POSITIVE_INFINITY
    else if (!node.img && !node.icon) {
      const isSideways = flowsSideways({ nodes, direction }, index)
      // A bar lies across the flow, so that its long sides have room for all edges.
      if (isSideways && shape === 'fork') turn(measured)
      // Has to come after `turn`, because it reads the sides that `turn` swaps.
      box.span = Math.max(0, shapeSpan(shape, measured.w, measured.h, isSideways))
    }
  })
  // Text of 16 gives edge labels of 14. A font size in the edge's own style takes precedence over
  // this one.
  const edgeFontSize = Math.round(0.875 * room.fontSize)
  const edges = joined.map(({ edge, src, dst }): DrawnEdge => {
    const isMarkdown = edge.labelType === 'markdown'
    const style = styleOf(edge.cssCompiledStyles, edge.style)
    const { fontSize = edgeFontSize } = style
    const bits = styleBitsOf(style)
    const label = layoutLabel(edge.label, isMarkdown, room.measurer, fontSize, room.labelWidth, bits)
    const drawn = joinBoxes({ nodes, direction }, src, dst, label)
    drawn.link.minlen = edge.minlen ?? 1
    drawn.link.pointsBack = edge.arrowTypeStart !== 'none'
    return { ...drawn, edge, style }
  })
  return { nodes, boxes, edges, direction, edgeFontSize }
}

/**
 * Swaps the sides in the node and in its box, which store them separately. Both are written from
 * the node's old values, read before the first assignment: 70 by 10 becomes 10 by 70 in both
 * places.
 */
function turn(node: MeasuredNode): void {
  const { w, h, box } = node
  Object.assign(node, { w: h, h: w })
  Object.assign(box, { w: h, h: w })
}
