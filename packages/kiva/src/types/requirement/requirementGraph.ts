// The boxes and lines that a requirement diagram is drawn with.
import { sharedTexts } from '../../reading/sharedTexts.ts'
import type { ElementRecord, RequirementModel, RequirementRecord } from './model.ts'

export interface RequirementNode {
  id: string
  /** One of the two. */
  requirement: RequirementRecord | undefined
  element: ElementRecord | undefined
  cssStyles: readonly string[]
  cssClasses: string
}

export interface RequirementEdge {
  id: string
  /** Nothing for a name that nobody has. */
  start: string | undefined
  end: string | undefined
  type: string
  contains: boolean
}

interface RequirementGraph {
  nodes: RequirementNode[]
  edges: RequirementEdge[]
  direction: string
}

export function requirementToGraph(model: RequirementModel): RequirementGraph {
  const shared = sharedTexts()
  const nodeOf = (requirement?: RequirementRecord, element?: ElementRecord): RequirementNode => {
    const { name, cssStyles, classes } = (requirement ?? element)!
    return { id: name, requirement, element, cssStyles, cssClasses: shared(classes.join(' ')) }
  }
  const nodes = [
    ...[...model.requirements.values()].map(requirement => nodeOf(requirement)),
    ...[...model.elements.values()].map(element => nodeOf(undefined, element)),
  ]
  const edges = model.relations.map(({ type, src, dst }, index) => ({
    id: `${src}-${dst}-${index}`,
    start: model.node(src) && src,
    end: model.node(dst) && dst,
    type,
    contains: type === 'contains',
  }))
  return { nodes, edges, direction: model.direction }
}
