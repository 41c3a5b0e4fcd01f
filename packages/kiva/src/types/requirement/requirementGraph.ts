// Converts a requirement diagram into the nodes and edges that are drawn.
import { createStringPool } from '../../reading/stringPool.ts'
import type { ParsedRequirement, ParsedRequirementElement, RequirementModel } from './requirementModel.ts'

export interface RequirementNode {
  id: string
  /** Either `requirement` or `element` is set. */
  requirement: ParsedRequirement | undefined
  element: ParsedRequirementElement | undefined
  cssStyles: readonly string[]
  cssClasses: string
}

export interface RequirementEdge {
  id: string
  /** Names of the two ends. Undefined if no requirement or element has that name. */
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
