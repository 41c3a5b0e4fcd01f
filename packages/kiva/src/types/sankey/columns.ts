// Which column each node of a flow stands in.
import { KivaError } from '../../contract/error.ts'
import type { FlowNode } from './layoutSankey.ts'
import type { SankeyModel } from './model.ts'

export type SankeyAlignment = 'left' | 'right' | 'center' | 'justify'

/** Sets the layer of each node, and returns the nodes of each. */
export function columnsOf(
  model: SankeyModel,
  nodes: readonly FlowNode[],
  alignment: SankeyAlignment,
): FlowNode[][] {
  // Has to come first: depths are passed on from source to target, and each must be final before
  // it is used.
  const order = flowOrder(model, nodes)
  const depths = new Array<number>(nodes.length).fill(0)
  let deepest = 0
  for (const node of order)
    for (const { flow } of node.outgoing) {
      const target = flow.target.node.index
      const depth = Math.max(depths[target]!, depths[node.index]! + 1)
      depths[target] = depth
      deepest = Math.max(deepest, depth)
    }
  // Counts the links on the longest way to a node without outgoing flows. Such nodes keep 0, which
  // 'right' turns into the last column.
  const toSink = new Array<number>(nodes.length).fill(0)
  for (const node of order.slice().reverse())
    for (const { flow } of node.outgoing)
      toSink[node.index] = Math.max(toSink[node.index]!, toSink[flow.target.node.index]! + 1)

  const layerOf = ({ index, outgoing, incoming }: FlowNode) => {
    const depth = depths[index]!
    if (alignment === 'right') return deepest - toSink[index]!
    // Differs from 'left' only for nodes without outgoing flows, which all go to the last column.
    // A node with no flows at all ends up there too.
    if (alignment === 'justify') return outgoing.length > 0 ? depth : deepest
    if (alignment === 'left' || incoming.length > 0 || outgoing.length === 0) return depth
    // Targets have a depth of at least 1, so the result is never negative.
    return outgoing.reduce((least, { flow }) => Math.min(least, depths[flow.target.node.index]! - 1), deepest)
  }
  const columns = Array.from({ length: deepest + 1 }, (): FlowNode[] => [])
  // Goes through `nodes` rather than `order`, so each column starts out in the order of the model.
  for (const node of nodes) {
    node.layer = layerOf(node)
    columns[node.layer]!.push(node)
  }
  return columns
}

/** Sources before their targets. */
function flowOrder(model: SankeyModel, nodes: readonly FlowNode[]): FlowNode[] {
  // Counts flows, not distinct sources. Two links from A to B make 2 here, and the loop below
  // subtracts both, as A has an end for each.
  const missing = nodes.map(({ incoming }) => incoming.length)
  const order = nodes.filter(({ incoming }) => incoming.length === 0)
  for (const node of order)
    for (const { flow } of node.outgoing) {
      const target = flow.target.node
      if (--missing[target.index]! === 0) order.push(target)
    }
  // Nodes on a cycle, and those that depend on one, never reach 0 and are absent from `order`, so
  // a shorter list means a cycle.
  if (order.length === nodes.length) return order

  const isStuck = (node: FlowNode) => missing[node.index]! > 0
  let node = nodes.find(isStuck)!
  const seen = new Set<FlowNode>()
  // Goes against the flows, because following them could end at a node behind the cycle. A link
  // from a node to itself is found after one step.
  while (!seen.has(node)) {
    seen.add(node)
    node = node.incoming.find(({ flow }) => isStuck(flow.source.node))!.flow.source.node
  }
  const name = model.nodes[node.index]!.id
  const message = `Sankey diagrams cannot have circular links, and "${name}" is part of one.`
  throw new KivaError(message, 'semantic', { type: 'sankey' })
}
