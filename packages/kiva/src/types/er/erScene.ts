// An entity relationship diagram between its graph and its layout: everything measured, and joined by its relationships.
import type { RenderOptions } from '../../contract/options.ts'
import { normalizeDirection } from '../../layout/cluster/geometry.ts'
import { newLayoutNode } from '../../layout/cluster/records.ts'
import { SIDE_MARGIN } from '../../scene/ends.ts'
import { flowsSideways, newLabelledLink, type Scene, type SceneLink } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { styleReader } from '../../svg/style.ts'
import { type ErGraphEdge, erToGraph } from './erGraph.ts'
import { createCellLabels, type ErBox, type LoopRoom, measureBox } from './measureEntities.ts'
import type { ErModel } from './model.ts'

export interface Relationship extends SceneLink {
  edge: ErGraphEdge
  /** The length that one between an entity and itself takes of its side, and how far its middle is from the side's. */
  band: number
  bandAt: number
}

export interface ErScene extends Scene {
  nodes: ErBox[]
  edges: Relationship[]
}

const LEAST_BAND = 38
/** Between two marks that say how many there are. */
const MARK = 14

export function measureEr(model: ErModel, options: RenderOptions, topDown: boolean): ErScene {
  const basics = drawingBasics(options)
  const { smallSize } = basics
  const cellLabel = createCellLabels(basics.measurer)
  const graph = erToGraph(model)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  // A parent that isn't among the nodes gives -1, the same value as having none. openCircles then
  // changes this array in place, so it has to run before the boxes copy their parents from it.
  const parents = graph.nodes.map(({ parentId }) => indexOf.get(parentId ?? '') ?? -1)
  openCircles(parents)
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

  const rooms = new Map<number, LoopRoom>()
  const edges: Relationship[] = []
  for (const edge of graph.edges) {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    if (src === undefined || dst === undefined) continue
    const label = cellLabel(edge.label, true, smallSize, 200, 0)
    const link = newLabelledLink(src, dst, label)
    const relationship = { edge, label, link, loop: -1, labelsBefore: 0, band: 0, bandAt: 0 }
    if (src === dst) {
      // The first loop of an entity decides the side, and later ones reuse it, so all its loops
      // share one side. Those of a group are never below.
      const isBelow = rooms.get(src)?.isBelow ?? (!boxes[src]!.isGroup && flowsSideways(flow, src))
      const { length, reach } = rooms.get(src) ?? { length: 0, reach: 0 }
      // Loops line up along their side. Below the entity that adds up label widths, on its flank
      // label heights. A label 20 high needs 26 there, so the band becomes 38.
      const [along, out] = isBelow ? [label.width + 12, label.height] : [label.height + 6, label.width]
      relationship.band = Math.max(LEAST_BAND, along)
      // Bands add up, but labels lie next to each other, so only the one that sticks out furthest
      // counts for the reach.
      rooms.set(src, { isBelow, length: length + relationship.band, reach: Math.max(reach, out) })
    }
    edges.push(relationship)
  }

  const most = mostEnds(edges, boxes.length)
  const styleOf = styleReader()
  const nodes = graph.nodes.map((node, index) => {
    const style = styleOf(node.cssCompiledStyles, node.cssStyles, node.cssClasses)
    // Three ends need two gaps, so 28 plus the margin. A single end sits anywhere and asks for
    // nothing.
    const room = most[index]! > 1 ? SIDE_MARGIN + MARK * (most[index]! - 1) : 0
    // In a sideways flow the ends are on the left and right, so the height must grow rather than
    // the width.
    const ends = flowsSideways(flow, index) ? { w: 0, h: room } : { w: room, h: 0 }
    return measureBox(node, style, boxes[index]!, rooms.get(index), ends, basics, cellLabel, options)
  })
  return { nodes, edges, direction }
}

/** Of each entity, how many relationships may end at one of its sides. Those that lead back can run on either one. */
function mostEnds(edges: readonly Relationship[], count: number): number[] {
  const [leaving, entering] = [new Array<number>(count).fill(0), new Array<number>(count).fill(0)]
  for (const { link } of edges) {
    const { src, dst } = link
    if (src === dst) continue
    leaving[src]!++
    entering[dst]!++
    // An edge from 2 to 0 leads back: it counts as leaving and entering for both entities.
    if (dst > src) continue
    leaving[dst]!++
    entering[src]!++
  }
  return leaving.map((each, index) => Math.max(each, entering[index]!))
}

/** Groups may hold each other. */
function openCircles(parents: number[]): void {
  // Holds the start of the walk that first reached each node, or -1. Later walks stop at marked
  // nodes, so each node is marked once.
  const walkOf = new Int32Array(parents.length).fill(-1)
  parents.forEach((_, start) => {
    let last = start
    let at = start
    for (; at >= 0 && walkOf[at]! < 0; at = parents[at]!) {
      walkOf[at] = start
      last = at
    }
    // Only a node marked by this very walk closes a circle; one from an earlier walk is already
    // settled. With parents 1, 2, 0 the walk from 0 ends at 2, which loses its parent.
    if (at >= 0 && walkOf[at] === start) parents[last] = -1
  })
}
