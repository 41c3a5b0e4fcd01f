// The nodes and edges of an agent flow as they are drawn. On the way, what can't be drawn as written is told to the
// model.
import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { type FlowGraph, type FlowGraphNode, flowchartToGraph } from '../flowchart/flowGraph.ts'
import type { FlowSubgraph } from '../flowchart/flowModel.ts'
import {
  agentflowShapeForType,
  DEFAULT_SHAPE,
  GROUP_SLOT,
  REMOVED_SHAPES,
  SHAPES,
  vertexKind,
} from './kinds.ts'
import type { AgentflowModel } from './model.ts'

const graphs = new WeakMap<AgentflowModel, FlowGraph>()

/** Made once for each model: nobody may change it. */
export function agentflowGraphOf(model: AgentflowModel, config: DiagramConfig): FlowGraph {
  let graph = graphs.get(model)
  if (!graph) {
    const curve = configValue(configSection(config, 'flowchart'), 'curve')
    graph = agentflowToGraph(model, typeof curve === 'string' ? curve : undefined)
    graphs.set(model, graph)
  }
  return graph
}

function agentflowToGraph(model: AgentflowModel, curve: string | undefined): FlowGraph {
  const graph = flowchartToGraph(model, curve, {
    groupShape: 'flowGroup',
    shapeOf: ({ type }) =>
      type === undefined || type === 'square' ? 'squareRect' : agentflowShapeForType(type),
    parentsOf: groups => parentsWithoutLoops(model, groups),
    showsHiddenLoops: true,
  })
  for (const node of graph.nodes) {
    if (node.isGroup || node.shape === 'collapsedGroup') node.colorIndex = GROUP_SLOT
    else {
      const vertex = model.nodes.get(node.id)
      node.kind = vertex && !vertex.isConnector ? vertexKind(vertex) : 'connector'
    }
    if (!node.isGroup) normalizeShape(node, model)
  }
  return graph
}

/** Flows may list each other. The nesting that would close the circle is dropped. */
function parentsWithoutLoops(
  model: AgentflowModel,
  groups: readonly FlowSubgraph[],
): ReadonlyMap<string, string> {
  const parents = new Map<string, string>()
  const places = new Map(groups.map(({ id }, place) => [id, place]))
  const isAround = (id: string, inner: string) => {
    let at = parents.get(inner)
    for (let steps = 0; at !== undefined && steps <= groups.length; steps++) {
      if (at === id) return true
      at = parents.get(at)
    }
    return false
  }
  groups.forEach(({ id, nodes }, place) => {
    for (const member of nodes) {
      const memberPlace = places.get(member)
      if (memberPlace !== undefined && memberPlace <= place && isAround(member, id)) {
        const message = `Container "${id}" cannot contain "${member}" because "${member}" already contains it. The nesting that would close the loop is dropped.`
        model.emit('CONTAINMENT_VIOLATION', 'warning', message, member)
      } else parents.set(member, id)
    }
  })
  return parents
}

function normalizeShape(node: FlowGraphNode, model: AgentflowModel): void {
  const { shape, id } = node
  if (SHAPES.has(shape)) return
  node.shape = DEFAULT_SHAPE
  if (shape === 'squareRect' || shape === 'rect') return
  const [code, severity, problem] = REMOVED_SHAPES.has(shape)
    ? (['SHAPE_REMOVED', 'error', 'was removed in v0.8.1'] as const)
    : (['SHAPE_UNSUPPORTED', 'warning', 'is not supported'] as const)
  model.emit(code, severity, `shape "${shape}" ${problem}, using "${DEFAULT_SHAPE}"`, id)
}
