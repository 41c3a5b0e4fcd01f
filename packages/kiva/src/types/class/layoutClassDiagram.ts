// From a class diagram to its places: boxes and labels measured, joined, and laid out.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { isSideways, normalizeDirection } from '../../layout/cluster/geometry.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { configSection, configSize, configValue } from '../../reading/config.ts'
import type { DrawingForm } from '../../render/narrowest.ts'
import { joinBoxes, type Scene, type SceneLink } from '../../scene/scene.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { type ClassGraphEdge, classToGraph } from './classGraph.ts'
import {
  type ClassBoxMetrics,
  type ClassFonts,
  classFonts,
  measureGraph,
  measureSmallText,
  type SmallText,
} from './measureClasses.ts'
import type { ClassDiagramModel } from './model.ts'

/** Between lines. */
export const EDGE_SEP = 16

export interface Relation extends SceneLink {
  edge: ClassGraphEdge
  /** Cardinalities. */
  start: SmallText
  end: SmallText
}

export interface ClassScene extends Scene {
  nodes: ClassBoxMetrics[]
  edges: Relation[]
  fonts: ClassFonts
  /** Of the whole layout. */
  width: number
  height: number
  nodeSep: number
}

export function layoutClassDiagram(
  model: ClassDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  { topDown, compact }: DrawingForm,
): ClassScene {
  const section = configSection(config, 'class')
  const fonts = classFonts(options)
  const graph = classToGraph(model, configValue(section, 'hierarchicalNamespaces') !== false)
  const { monospace } = options
  const nodes = measureGraph(graph, model, {
    fonts,
    hidesEmpty: configValue(section, 'hideEmptyMembersBox') === true,
    hasMonoMembers: Array.isArray(monospace) && monospace.includes('members'),
    isCompact: compact,
  })
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const edges = graph.edges.flatMap((edge): Relation[] => {
    const { source, target, startLabel, endLabel } = edge
    if (source < 0 || target < 0) return []
    const label = layoutLabel(edge.label, true, fonts.measurer, fonts.edgeSize, 200)
    const [start, end] = [startLabel, endLabel].map(text => measureSmallText(text, fonts)) as [
      SmallText,
      SmallText,
    ]
    return [{ ...joinBoxes({ nodes, direction }, source, target, label), edge, start, end }]
  })

  const nodeSep = configSize(section, 'nodeSpacing', 40)
  const hasCardinalities = edges.some(({ start, end }) => start.width > 0 || end.width > 0)
  let rankSep = configSize(section, 'rankSpacing', hasCardinalities ? 72 : 56)
  growForEnds({ nodes, edges, direction }, fonts)
  if (!isSideways(direction)) rankSep += formulaRoom(edges, fonts)
  for (const { node, w, h, box } of nodes)
    if (node.shape === 'classBox') box.span = Math.max(0, (isSideways(direction) ? h : w) - 24)
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    edges.map(({ link }) => link),
    direction,
    { nodeSep, edgeSep: EDGE_SEP, rankSep, portSep: 20, apart: true },
  )
  return { nodes, edges, direction, fonts, nodeSep, ...size }
}

const MOST_FOR_ENDS = 480

interface SideEnds {
  count: number
  /** The widest cardinality among them. */
  widest: number
}

/** Lines that leave a class side by side need a place each, and room for their cardinalities. */
function growForEnds(
  { nodes, edges, direction }: Pick<ClassScene, 'nodes' | 'edges' | 'direction'>,
  fonts: ClassFonts,
): void {
  const ends = nodes.map((): [out: SideEnds, into: SideEnds] => [
    { count: 0, widest: 0 },
    { count: 0, widest: 0 },
  ])
  const add = (side: SideEnds, { width }: SmallText) => {
    side.count++
    side.widest = Math.max(side.widest, width)
  }
  const pairs = new Set(edges.map(({ link }) => `${link.src} ${link.dst}`))
  for (const { link, loop, start, end } of edges) {
    if (loop >= 0) continue
    const { src, dst } = link
    add(ends[src]![0], start)
    add(ends[dst]![1], end)
    // What runs back stands on the same side as what it runs back from, whichever that is.
    if (!pairs.has(`${dst} ${src}`)) continue
    add(ends[src]![1], start)
    add(ends[dst]![0], end)
  }
  const isLevel = isSideways(direction)
  const gapOf = (widest: number) => {
    if (widest === 0) return 14
    return isLevel ? fonts.smallLineHeight + 8 : widest + 24
  }
  const demand = ({ count, widest }: SideEnds) => (count > 1 ? (count - 1) * gapOf(widest) + 24 : 0)
  const side = isLevel ? 'h' : 'w'
  nodes.forEach((metrics, index) => {
    if (metrics.node.shape !== 'classBox') return
    const [out, into] = ends[index]!
    const wanted = Math.min(Math.max(demand(out), demand(into)), MOST_FOR_ENDS)
    if (wanted <= metrics[side]) return
    metrics.box[side] += wanted - metrics[side]
    metrics[side] = wanted
    // Without compartments, all of a class is the band of its name.
    if (isLevel && metrics.attributesH === 0) metrics.titleH = wanted
  })
}

/** Cardinalities that are formulas are higher than a line. */
function formulaRoom(edges: readonly Relation[], { smallLineHeight }: ClassFonts): number {
  const extra = ({ math, height }: SmallText) => (math ? height - smallLineHeight : 0)
  return edges.reduce((most, { start, end }) => Math.max(most, extra(start) + extra(end)), 0)
}
