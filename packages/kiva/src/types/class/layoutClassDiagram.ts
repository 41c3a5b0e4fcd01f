// Measures the boxes and labels of a class diagram, and lays them out together with the relations.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { isHorizontalDirection, normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import { readConfigSection, readConfigSize, readConfigValue } from '../../reading/config.ts'
import type { LayoutVariant } from '../../render/narrowestDrawing.ts'
import { createMeasuredEdge, type GraphLayout, type MeasuredGraphEdge } from '../../scene/graphLayout.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { type ClassGraphEdge, classToGraph } from './classDiagramGraph.ts'
import type { ClassDiagramModel } from './classDiagramModel.ts'
import {
  type ClassBoxMetrics,
  type ClassDiagramTextSettings,
  type MeasuredSingleLineText,
  measureClasses,
  measureSingleLineText,
  resolveClassTextSettings,
} from './measureClasses.ts'

/** Distance between lines. */
export const EDGE_SEPARATION = 16

export interface MeasuredClassRelation extends MeasuredGraphEdge {
  edge: ClassGraphEdge
  startCardinality: MeasuredSingleLineText
  endCardinality: MeasuredSingleLineText
}

export interface ClassDiagramLayout extends GraphLayout {
  nodes: ClassBoxMetrics[]
  edges: MeasuredClassRelation[]
  fonts: ClassDiagramTextSettings
  /** Size of the complete layout. */
  width: number
  height: number
  nodeSep: number
}

export function layoutClassDiagram(
  model: ClassDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  { topDown, compact }: LayoutVariant,
): ClassDiagramLayout {
  const section = readConfigSection(config, 'class')
  const fonts = resolveClassTextSettings(options)
  const graph = classToGraph(model, readConfigValue(section, 'hierarchicalNamespaces') !== false)
  const { monospace } = options
  const nodes = measureClasses(graph, model, {
    fonts,
    shouldHideEmptyCompartments: readConfigValue(section, 'hideEmptyMembersBox') === true,
    prefersMonospaceMembers: Array.isArray(monospace) && monospace.includes('members'),
    isCompact: compact,
  })
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const edges = graph.edges.flatMap((edge): MeasuredClassRelation[] => {
    const { source, target, startLabel, endLabel } = edge
    if (source < 0 || target < 0) return []
    const label = layoutLabel(edge.label, true, fonts.measurer, fonts.edgeFontSize, 200)
    const [startCardinality, endCardinality] = [startLabel, endLabel].map(text =>
      measureSingleLineText(text, fonts),
    ) as [MeasuredSingleLineText, MeasuredSingleLineText]
    return [
      {
        ...createMeasuredEdge({ nodes, direction }, source, target, label),
        edge,
        startCardinality,
        endCardinality,
      },
    ]
  })

  const nodeSep = readConfigSize(section, 'nodeSpacing', 40)
  const hasCardinalities = edges.some(
    ({ startCardinality, endCardinality }) => startCardinality.width > 0 || endCardinality.width > 0,
  )
  let rankSep = readConfigSize(section, 'rankSpacing', hasCardinalities ? 72 : 56)
  growForRelationEnds({ nodes, edges, direction }, fonts)
  if (isHorizontalDirection(direction)) rankSep = Math.max(rankSep, maxCardinalitiesLength(edges))
  else {
    rankSep += extraFormulaHeight(edges, fonts)
    reserveCardinalityWidths(nodes, edges, nodeSep)
  }
  for (const { node, w, h, box } of nodes)
    if (node.shape === 'classBox') box.span = Math.max(0, (isHorizontalDirection(direction) ? h : w) - 24)
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    edges.map(({ link }) => link),
    direction,
    { nodeSep, edgeSep: EDGE_SEPARATION, rankSep, portSep: 20, apart: true },
  )
  return { nodes, edges, direction, fonts, nodeSep, ...size }
}

const MAX_GROWN_SIZE = 480

interface SideEnds {
  count: number
  maxCardinalityWidth: number
}

/**
 * Enlarges classes where several relations end on the same side, so that the relations and their cardinalities don't
 * overlap.
 */
function growForRelationEnds(
  { nodes, edges, direction }: Pick<ClassDiagramLayout, 'nodes' | 'edges' | 'direction'>,
  fonts: ClassDiagramTextSettings,
): void {
  const ends = nodes.map((): [out: SideEnds, into: SideEnds] => [
    { count: 0, maxCardinalityWidth: 0 },
    { count: 0, maxCardinalityWidth: 0 },
  ])
  const addEnd = (side: SideEnds, { width }: MeasuredSingleLineText) => {
    side.count++
    side.maxCardinalityWidth = Math.max(side.maxCardinalityWidth, width)
  }
  const pairs = new Set(edges.map(({ link }) => `${link.src} ${link.dst}`))
  for (const { link, loopIndex, startCardinality, endCardinality } of edges) {
    if (loopIndex >= 0) continue
    const { src, dst } = link
    addEnd(ends[src]![0], startCardinality)
    addEnd(ends[dst]![1], endCardinality)
    // Relations in both directions between two classes end on the same side of each class. Which side is still unknown,
    // so count them for both.
    if (!pairs.has(`${dst} ${src}`)) continue
    addEnd(ends[src]![1], startCardinality)
    addEnd(ends[dst]![0], endCardinality)
  }
  const isHorizontalLayout = isHorizontalDirection(direction)
  const minDistance = (cardinalityWidth: number) => {
    if (cardinalityWidth === 0) return 14
    return isHorizontalLayout ? fonts.cardinalityLineHeight + 8 : cardinalityWidth + 24
  }
  const neededLength = ({ count, maxCardinalityWidth }: SideEnds) =>
    count > 1 ? (count - 1) * minDistance(maxCardinalityWidth) + 24 : 0
  const dimension = isHorizontalLayout ? 'h' : 'w'
  nodes.forEach((metrics, index) => {
    if (metrics.node.shape !== 'classBox') return
    const [out, into] = ends[index]!
    const neededSize = Math.min(Math.max(neededLength(out), neededLength(into)), MAX_GROWN_SIZE)
    if (neededSize <= metrics[dimension]) return
    metrics.box[dimension] += neededSize - metrics[dimension]
    metrics[dimension] = neededSize
    // A class without compartments consists only of its title.
    if (isHorizontalLayout && metrics.attributesH === 0) metrics.titleH = neededSize
  })
}

/** Returns the distance between the columns of a horizontal layout that the texts along each relation need. */
function maxCardinalitiesLength(edges: readonly MeasuredClassRelation[]): number {
  return edges.reduce((max, { link, loopIndex, startCardinality, endCardinality }) => {
    const [start, end] = [startCardinality.width, endCardinality.width]
    if (loopIndex >= 0 || start + end === 0) return max
    // A label is in the middle between the columns.
    return Math.max(max, (link.labelW > 0 ? 2 * Math.max(start, end) : start + end) + 18)
  }, 0)
}

/** Reserves space next to the classes of a vertical layout for long cardinalities. */
function reserveCardinalityWidths(
  nodes: readonly ClassBoxMetrics[],
  edges: readonly MeasuredClassRelation[],
  nodeSep: number,
): void {
  for (const { link, loopIndex, startCardinality, endCardinality } of edges)
    for (const [index, { width }] of [
      [link.src, startCardinality],
      [link.dst, endCardinality],
    ] as const) {
      const { w, box } = nodes[index]!
      // Cardinalities of loops are next to the class. All others only have to fit between the lines of two neighbors.
      const neededWidth = loopIndex < 0 ? width + 24 : w + 2 * (width + 12)
      if (width > 0) box.w = Math.max(box.w, neededWidth - nodeSep)
    }
}

/**
 * Returns the additional distance between the rows of a vertical layout. Cardinalities with formulas need it, because
 * they may be higher than a line of text.
 */
function extraFormulaHeight(
  edges: readonly MeasuredClassRelation[],
  { cardinalityLineHeight }: ClassDiagramTextSettings,
): number {
  const extra = ({ math, height }: MeasuredSingleLineText) => (math ? height - cardinalityLineHeight : 0)
  return edges.reduce(
    (max, { startCardinality, endCardinality }) =>
      Math.max(max, extra(startCardinality) + extra(endCardinality)),
    0,
  )
}
