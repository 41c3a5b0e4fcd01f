// The boxes and lines that a requirement diagram is drawn with.
import { createStringPool } from '../../reading/stringPool.ts'
import type { ParsedRequirement, ParsedRequirementElement, RequirementModel } from './model.ts'

export interface RequirementNode {
  id: string
  /** One of the two. */
  requirement: ParsedRequirement | undefined
  element: ParsedRequirementElement | undefined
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
  const internString = createStringPool()
  const createNode = (
    requirement?: ParsedRequirement,
    element?: ParsedRequirementElement,
  ): RequirementNode => {
    const { name, cssStyles, classes } = (requirement ?? element)!
    return { id: name, requirement, element, cssStyles, cssClasses: internString(classes.join(' ')) }
  }
  const nodes = [
    ...[...model.requirements.values()].map(requirement => createNode(requirement)),
    ...[...model.elements.values()].map(element => createNode(undefined, element)),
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
