// Assigns each node of a Sankey diagram to a column.
import { KivaError } from '../../contract/diagramError.ts'
import type { SankeyFlowNode } from './layoutSankey.ts'
import type { SankeyModel } from './sankeyModel.ts'

export type SankeyAlignment = 'left' | 'right' | 'center' | 'justify'

/** Sets the `layer` of each node, and returns the nodes of each column. */
export function assignColumns(
  model: SankeyModel,
  nodes: readonly SankeyFlowNode[],
  alignment: SankeyAlignment,
): SankeyFlowNode[][] {
  // Throws on a cycle, so both passes below can rely on an order in which every source comes
  // before its targets.
  const sortedNodes = sortTopologically(model, nodes)
  const depths = new Array<number>(nodes.length).fill(0)
  let maxDepth = 0
  for (const node of sortedNodes)
    for (const { flow } of node.outgoing) {
      const target = flow.target.node.index
      // Keeps the longest path. With A→B, A→C and B→C, C first gets 1 from A and then 2 from B.
      const depth = Math.max(depths[target]!, depths[node.index]! + 1)
      depths[target] = depth
      maxDepth = Math.max(maxDepth, depth)
    }
  const distanceToSink = new Array<number>(nodes.length).fill(0)
  // Runs backwards, because the distance of a node is only final once all of its targets have
  // theirs.
  for (const node of sortedNodes.slice().reverse())
    for (const { flow } of node.outgoing)
      distanceToSink[node.index] = Math.max(
        distanceToSink[node.index]!,
        distanceToSink[flow.target.node.index]! + 1,
      )

  const layerOf = ({ index, outgoing, incoming }: SankeyFlowNode) => {
    const depth = depths[index]!
    if (alignment === 'right') return maxDepth - distanceToSink[index]!
    if (alignment === 'justify') return outgoing.length > 0 ? depth : maxDepth
    if (alignment === 'left' || incoming.length > 0 || outgoing.length === 0) return depth
    // Only 'center' gets here, for nodes with outgoing but no incoming flows. They move next to
    // their nearest target: with targets at depths 3 and 5, the node goes to layer 2.
    return outgoing.reduce((min, { flow }) => Math.min(min, depths[flow.target.node.index]! - 1), maxDepth)
  }
  // The nodes of a longest path occupy one column each in every alignment, so no column stays
  // empty unless there are no nodes at all. `addWaypoints` needs this, as it reads the first node
  // of a column.
  const columns = Array.from({ length: maxDepth + 1 }, (): SankeyFlowNode[] => [])
  for (const node of nodes) {
    node.layer = layerOf(node)
    columns[node.layer]!.push(node)
  }
  return columns
}

/**
 * Sorts the nodes so that each flow leads from an earlier to a later node. Throws an error if the flows contain a
 * cycle.
 */
function sortTopologically(model: SankeyModel, nodes: readonly SankeyFlowNode[]): SankeyFlowNode[] {
  // Counts are looked up by `index`, so each node's `index` must equal its position in `nodes`.
  const unsortedSourceCounts = nodes.map(({ incoming }) => incoming.length)
  const sortedNodes = nodes.filter(({ incoming }) => incoming.length === 0)
  // The list is also the queue: the loop reaches nodes that are pushed while it runs.
  for (const node of sortedNodes)
    for (const { flow } of node.outgoing) {
      const target = flow.target.node
      if (--unsortedSourceCounts[target.index]! === 0) sortedNodes.push(target)
    }
  if (sortedNodes.length === nodes.length) return sortedNodes

  // Also true for nodes that merely come after a cycle, so the first match may not be part of one.
  const isUnsorted = (node: SankeyFlowNode) => unsortedSourceCounts[node.index]! > 0
  let node = nodes.find(isUnsorted)!
  const visited = new Set<SankeyFlowNode>()
  // An unsorted node always has an unsorted source, so the walk upstream can't get stuck and must
  // repeat a node, which is then on the cycle. With A→B, B→A and B→C, a start at C visits C, B, A
  // and stops at B.
  while (!visited.has(node)) {
    visited.add(node)
    node = node.incoming.find(({ flow }) => isUnsorted(flow.source.node))!.flow.source.node
  }
  const name = model.nodes[node.index]!.id
  const message = `Sankey diagrams cannot have circular links, and "${name}" is part of one.`
  throw new KivaError(message, 'semantic', { type: 'sankey' })
}
