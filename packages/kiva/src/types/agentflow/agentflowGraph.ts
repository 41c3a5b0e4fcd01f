// Converts an agent flow into the nodes and edges that are drawn. Problems with shapes and nesting are added to the
// model's diagnostics.
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { FlowSubgraph } from '../flowchart/flowDiagramModel.ts'
import { type FlowGraph, type FlowGraphNode, flowchartToGraph } from '../flowchart/flowGraph.ts'
import {
  AGENTFLOW_GROUP_COLOR_INDEX,
  agentflowShapeForType,
  DEFAULT_AGENTFLOW_SHAPE,
  REMOVED_AGENTFLOW_SHAPES,
  SUPPORTED_AGENTFLOW_SHAPES,
  vertexKind,
} from './kinds.ts'
import type { AgentflowModel } from './model.ts'

/**
 * Holds one graph for each model and lets it go with the model. The key is the model alone, so
 * what the config or the model says after the first call doesn't reach the graph.
 */
const graphByModel = new WeakMap<AgentflowModel, FlowGraph>()

/** Returns the model's graph, which is created only once. Callers must not modify it. */
export function agentflowGraphOf(model: AgentflowModel, config: DiagramConfig): FlowGraph {
  let graph = graphByModel.get(model)
  if (!graph) {
    const curve = readConfigValue(readConfigSection(config, 'flowchart'), 'curve')
    graph = agentflowToGraph(model, typeof curve === 'string' ? curve : undefined)
    graphByModel.set(model, graph)
  }
  return graph
}

/**
 * Builds the graph with the flowchart code, then sets colours, kinds and shapes. Kinds come from
 * the model's vertices, so replacing a shape doesn't change them: a "stadium" is drawn as a
 * rounded rectangle and is a task.
 */
function agentflowToGraph(model: AgentflowModel, curve: string | undefined): FlowGraph {
  const graph = flowchartToGraph(model, curve, {
    groupShape: 'flowGroup',
    shapeOf: ({ type }) =>
      type === undefined || type === 'square' ? 'squareRect' : agentflowShapeForType(type),
    parentsOf: groups => parentsWithoutCycles(model, groups),
    showsHiddenLoops: true,
  })
  for (const node of graph.nodes) {
    if (node.isGroup || node.shape === 'collapsedGroup') node.colorIndex = AGENTFLOW_GROUP_COLOR_INDEX
    else {
      const vertex = model.nodes.get(node.id)
      node.kind = vertex && !vertex.isConnector ? vertexKind(vertex) : 'connector'
    }
    // Groups are left out because "flowGroup" isn't a supported shape and would be replaced with a
    // warning.
    if (!node.isGroup) normalizeShape(node, model)
  }
  return graph
}

/**
 * Returns the parent of each group member. Flows can't contain each other, so a nesting that would close a cycle is
 * ignored.
 */
function parentsWithoutCycles(
  model: AgentflowModel,
  groups: readonly FlowSubgraph[],
): ReadonlyMap<string, string> {
  const parents = new Map<string, string>()
  const indexById = new Map(groups.map(({ id }, index) => [id, index]))
  const containsGroup = (id: string, inner: string) => {
    let ancestor = parents.get(inner)
    // The limit on steps ends the walk even if the chain of parents runs in a circle.
    for (let steps = 0; ancestor !== undefined && steps <= groups.length; steps++) {
      if (ancestor === id) return true
      ancestor = parents.get(ancestor)
    }
    return false
  }
  groups.forEach(({ id, nodes }, index) => {
    for (const member of nodes) {
      const memberIndex = indexById.get(member)
      // With unique ids, a member further down the list hasn't set any parents yet, so it can't
      // contain this group. If A lists B and B lists A, B gets the parent A first; then A, at
      // index 0, is found above B and is refused.
      if (memberIndex !== undefined && memberIndex <= index && containsGroup(member, id)) {
        const message = `Container "${id}" cannot contain "${member}" because "${member}" already contains it. The nesting that would close the loop is dropped.`
        model.emit('CONTAINMENT_VIOLATION', 'warning', message, member)
      } else parents.set(member, id)
    }
  })
  return parents
}

function normalizeShape(node: FlowGraphNode, model: AgentflowModel): void {
  const { shape, id } = node
  if (SUPPORTED_AGENTFLOW_SHAPES.has(shape)) return
  node.shape = DEFAULT_AGENTFLOW_SHAPE
  // Plain vertices arrive as these two, untyped ones as "squareRect" and "round" ones as "rect",
  // so the change is not a problem to report.
  if (shape === 'squareRect' || shape === 'rect') return
  const [code, severity, problem] = REMOVED_AGENTFLOW_SHAPES.has(shape)
    ? (['SHAPE_REMOVED', 'error', 'was removed in v0.8.1'] as const)
    : (['SHAPE_UNSUPPORTED', 'warning', 'is not supported'] as const)
  model.emit(code, severity, `shape "${shape}" ${problem}, using "${DEFAULT_AGENTFLOW_SHAPE}"`, id)
}
