// A flow diagram between its graph and its drawing: everything measured, laid out by whoever draws it, and put in its
// place under the title.
import type { AccessibleTexts } from '../../contract/definition.ts'
import type { DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { isSideways, normalizeDirection, translateLayout } from '../../layout/cluster/geometry.ts'
import { clearCrossingGroupDirections } from '../../layout/cluster/layoutClusters.ts'
import {
  type Direction,
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
} from '../../layout/cluster/records.ts'
import { shapeSpan } from '../../shapes/shapes.ts'
import { writeCasings } from '../../svg/regions.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { FlowGraph, FlowGraphEdge } from './flowGraph.ts'
import { type MeasuredNode, measureNode, type Room, type StyleReader, styleReader } from './measureNodes.ts'

/** How far the first loop at a node reaches out, and how much farther each one after it. */
export const LOOP_REACH = 26
const NEXT_LOOP = 8
const LOOP_LABEL_GAP = 4
const TITLE_GAP = 12

export interface DrawnEdge {
  edge: FlowGraphEdge
  label: LabelBlock
  link: LayoutLink
  /** Of the loops at one node, counted from 0; -1 for an edge between two. */
  loop: number
}

export interface FlowScene {
  nodes: MeasuredNode[]
  /** Those of `nodes`, for the layout. */
  boxes: LayoutNode[]
  edges: DrawnEdge[]
  direction: Direction
  edgeFontSize: number
  styleOf: StyleReader
  /** Whether edges leave a node at its sides. */
  flowsSideways(index: number): boolean
}

/** Edges whose ends don't show are left out. */
export function measureFlow(graph: FlowGraph, written: string | undefined, room: Room): FlowScene {
  const direction = normalizeDirection(written)
  const styleOf = styleReader()
  const nodes = graph.nodes.map(node =>
    measureNode(node, styleOf(node.cssCompiledStyles, node.cssStyles), room),
  )
  const boxes = nodes.map(({ box }) => box)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  nodes.forEach(({ node, box }, index) => {
    box.parent = indexOf.get(node.parentId ?? '') ?? -1
    box.seq = index
  })
  const joined = graph.edges.flatMap(edge => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    return src === undefined || dst === undefined ? [] : [{ edge, src, dst }]
  })
  clearCrossingGroupDirections(
    boxes,
    joined.map(({ src, dst }) => [src, dst] as const),
  )

  const flowsSideways = (index: number) => isSideways(directionAt(nodes, index, direction))
  nodes.forEach(({ node, shape, w, h, box }, index) => {
    if (node.isGroup) box.span = Number.POSITIVE_INFINITY
    else if (!node.img && !node.icon) box.span = Math.max(0, shapeSpan(shape, w, h, flowsSideways(index)))
  })
  const edgeFontSize = Math.round(0.875 * room.fontSize)
  const edges = joined.map(({ edge, src, dst }): DrawnEdge => {
    const isMarkdown = edge.labelType === 'markdown'
    const label = layoutLabel(edge.label, isMarkdown, room.measurer, edgeFontSize, room.labelWidth)
    const link = newLayoutLink(src, dst)
    link.minlen = edge.minlen ?? 1
    link.labelW = label.width > 0 ? label.width + 12 : 0
    link.labelH = label.width > 0 ? label.height + 4 : 0
    if (src !== dst) return { edge, label, link, loop: -1 }
    const { box } = nodes[src]!
    if (flowsSideways(src)) box.h += 2 * (LOOP_REACH + (label.height > 0 ? label.height + 8 : 0))
    else box.w += 2 * (LOOP_REACH + (label.width > 0 ? label.width + 12 : 0))
    return { edge, label, link, loop: nodes[src]!.loops++ }
  })
  return { nodes, boxes, edges, direction, edgeFontSize, styleOf, flowsSideways }
}

const MOST_PARENTS = 10_000

/** That of the nearest group with a direction of its own, else that of the diagram. */
export function directionAt(nodes: readonly MeasuredNode[], index: number, direction: Direction): Direction {
  let at = nodes[index]!.box.parent
  for (let steps = 0; at >= 0 && steps < MOST_PARENTS; steps++) {
    const { dir, parent } = nodes[at]!.box
    if (dir) return dir
    at = parent
  }
  return direction
}

export interface PlacedTitle {
  svg: string
  /** Of the whole drawing. */
  width: number
  height: number
}

/** Moves what was laid out below the title, in the middle of the drawing. */
export function placeUnderTitle(
  scene: FlowScene,
  size: { width: number; height: number },
  written: string | undefined,
  titleWidth: number,
  { measurer, fontSize }: Room,
  { padding = 8 }: RenderOptions,
): PlacedTitle {
  const { left, width, height } = roomWithLoops(scene, size)
  const title = layoutBoldLabel(written, measurer, fontSize, titleWidth)
  const band = title.height > 0 ? title.height + TITLE_GAP : 0
  const contentWidth = Math.max(width, title.width)
  const links = scene.edges.map(({ link }) => link)
  translateLayout(scene.boxes, links, padding + left + (contentWidth - width) / 2, padding + band)
  const whole = Math.ceil(contentWidth + 2 * padding)
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  return {
    svg: writeLabelText(title, whole / 2, padding + title.height / 2, attrs),
    width: whole,
    height: Math.ceil(height + band + 2 * padding),
  }
}

/** A group's size is the layout's, which leaves no room for loops around it. `left` is what they need there. */
function roomWithLoops(
  { nodes, edges, flowsSideways }: FlowScene,
  size: { width: number; height: number },
): { left: number; width: number; height: number } {
  let [left, right, bottom] = [0, size.width, size.height]
  for (const { link, loop } of edges) {
    const { node, box } = nodes[link.src]!
    if (loop < 0 || !node.isGroup) continue
    const isBelow = flowsSideways(link.src)
    const label = isBelow ? link.labelH : link.labelW
    const out = LOOP_REACH + NEXT_LOOP * loop + (label && label + LOOP_LABEL_GAP)
    if (isBelow) {
      left = Math.max(left, link.labelW / 2 - box.x)
      right = Math.max(right, box.x + link.labelW / 2)
      bottom = Math.max(bottom, box.y + box.h / 2 + out)
    } else right = Math.max(right, box.x + box.w / 2 + out)
  }
  return { left, width: left + right, height: bottom }
}

/** From the back to the front. */
export interface FlowLayers {
  clusters: string
  casings: string
  edges: string
  titles?: string
  labels: string
  nodes: string
}

export function writeFlowDrawing(
  type: string,
  model: AccessibleTexts,
  { svg: title, width, height }: PlacedTitle,
  layers: FlowLayers,
  edgeFontSize: number,
  links: DiagramLink[],
  options: RenderOptions,
): Drawing {
  const layer = (name: string, content = '', attrs = '') =>
    content && `<g class="kiva-${name}"${attrs}>${content}</g>`
  const content = [
    title,
    layer('clusters', layers.clusters),
    writeCasings(layers.casings),
    layer('edges', layers.edges, ' fill="none" stroke="var(--_l)" stroke-linecap="round"'),
    layer('cluster-titles', layers.titles),
    layer('edge-labels', layers.labels, ` font-size="${edgeFontSize}"`),
    `<g class="kiva-nodes">${layers.nodes}</g>`,
  ].join('')
  const svg = writeSvgRoot(type, width, height, options.fontSize ?? 16, options, model, content)
  return { svg, width, height, links }
}
