// Measures the boxes of an entity relationship diagram and connects them with links, as input for the layout.
import type { RenderOptions } from '../../contract/options.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import {
  createLabeledLink,
  flowsSideways,
  type GraphLayout,
  type MeasuredGraphEdge,
} from '../../scene/graphLayout.ts'
import { TOTAL_MARGIN_AROUND_LINK_ENDS } from '../../scene/linkEnds.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { createElementStyleResolver } from '../../svg/shapeAndTextStyles.ts'
import { type ErGraphEdge, erToGraph } from './erGraph.ts'
import type { ErModel } from './erModel.ts'
import {
  type MeasuredErNode,
  measureErNode,
  memoizeCellLabelLayout,
  type SelfLoopSpace,
} from './measureEntities.ts'

export interface MeasuredErEdge extends MeasuredGraphEdge {
  edge: ErGraphEdge
  /**
   * Only used for a relationship of an entity with itself: the length that it needs on one side (`band`), and its
   * distance from the middle of that side (`bandAt`).
   */
  band: number
  bandAt: number
}

export interface ErLayout extends GraphLayout {
  nodes: MeasuredErNode[]
  edges: MeasuredErEdge[]
}

const MIN_BAND = 38
/** Distance between two markers on the same side. */
const MARKER_GAP = 14

export function measureErDiagram(model: ErModel, options: RenderOptions, topDown: boolean): ErLayout {
  const settings = resolveDrawingSettings(options)
  const { smallSize } = settings
  const cellLabel = memoizeCellLabelLayout(settings.measurer)
  const graph = erToGraph(model)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  const parents = graph.nodes.map(({ parentId }) => indexOf.get(parentId ?? '') ?? -1)
  breakGroupCycles(parents)
  const boxes = graph.nodes.map(({ isGroup, dir }, index) => {
    const box = newLayoutNode(0, 0)
    box.isGroup = isGroup
    if (dir !== undefined) box.dir = normalizeDirection(dir)
    box.parent = parents[index]!
    box.seq = index
    return box
  })
  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const flow = { nodes: boxes.map(box => ({ box })), direction }

  const loopSpaces = new Map<number, SelfLoopSpace>()
  const edges: MeasuredErEdge[] = []
  for (const edge of graph.edges) {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    if (src === undefined || dst === undefined) continue
    const label = cellLabel(edge.label, true, smallSize, 200, 0)
    const link = createLabeledLink(src, dst, label)
    // `placeLoops` places the loops of this diagram type, so `loopIndex` is -1 even for them.
    const relationship = { edge, label, link, loopIndex: -1, loopLabelOffset: 0, band: 0, bandAt: 0 }
    if (src === dst) {
      const isBelow = loopSpaces.get(src)?.isBelow ?? (!boxes[src]!.isGroup && flowsSideways(flow, src))
      const { length, reach } = loopSpaces.get(src) ?? { length: 0, reach: 0 }
      const [along, out] = isBelow ? [label.width + 12, label.height] : [label.height + 6, label.width]
      relationship.band = Math.max(MIN_BAND, along)
      loopSpaces.set(src, { isBelow, length: length + relationship.band, reach: Math.max(reach, out) })
    }
    edges.push(relationship)
  }

  const maxEnds = maxEndsPerSide(edges, boxes.length)
  const resolveStyle = createElementStyleResolver()
  const nodes = graph.nodes.map((node, index) => {
    const style = resolveStyle(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    const endSpace =
      maxEnds[index]! > 1 ? TOTAL_MARGIN_AROUND_LINK_ENDS + MARKER_GAP * (maxEnds[index]! - 1) : 0
    const minSize = flowsSideways(flow, index) ? { w: 0, h: endSpace } : { w: endSpace, h: 0 }
    return measureErNode(
      node,
      style,
      boxes[index]!,
      loopSpaces.get(index),
      minSize,
      settings,
      cellLabel,
      options,
    )
  })
  return { nodes, edges, direction }
}

/**
 * Returns the maximum number of relationships on one side of each entity. The layout may place a relationship to an
 * earlier entity on either side, so it counts for both.
 */
function maxEndsPerSide(edges: readonly MeasuredErEdge[], count: number): number[] {
  const [leaving, entering] = [new Array<number>(count).fill(0), new Array<number>(count).fill(0)]
  for (const { link } of edges) {
    const { src, dst } = link
    if (src === dst) continue
    leaving[src]!++
    entering[dst]!++
    if (dst > src) continue
    leaving[dst]!++
    entering[src]!++
  }
  return leaving.map((each, index) => Math.max(each, entering[index]!))
}

/** Removes one parent from each cycle of groups that contain each other, so that the layout gets a tree. */
function breakGroupCycles(parents: number[]): void {
  const lastWalk = new Int32Array(parents.length).fill(-1)
  parents.forEach((_, start) => {
    let last = start
    let ancestor = start
    for (; ancestor >= 0 && lastWalk[ancestor]! < 0; ancestor = parents[ancestor]!) {
      lastWalk[ancestor] = start
      last = ancestor
    }
    if (ancestor >= 0 && lastWalk[ancestor] === start) parents[last] = -1
  })
}
