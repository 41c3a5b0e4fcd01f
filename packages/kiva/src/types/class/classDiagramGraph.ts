// Converts a class diagram into the nodes and edges that are drawn. Nodes are namespaces, classes, notes, and the
// interfaces at lollipop ends.
import {
  CLASS_RELATION_LINE_TYPES,
  CLASS_RELATION_TYPES,
  type ClassDiagramModel,
  type RelationEndSymbol,
  splitClassName,
  type UmlClass,
  type UmlNamespace,
} from './classDiagramModel.ts'

export interface ClassGraphNode {
  id: string
  label: string
  shape: 'namespace' | 'classBox' | 'note' | 'interface'
  /** Index of the namespace that contains the node, or -1. */
  parent: number
  /** The class in the model. Only set for class boxes. */
  classNode?: UmlClass
}

export interface ClassGraphEdge {
  id: string
  /** Indexes of nodes, or -1 for an end without a node. */
  source: number
  target: number
  label?: string
  /** Names of the symbols at both ends, from `relationKindName`. */
  arrowTypeStart: string
  arrowTypeEnd: string
  /** Cardinalities. Empty if the relation has none. */
  startLabel: string
  endLabel: string
  pattern: 'solid' | 'dashed' | 'dotted'
}

export interface ClassGraph {
  nodes: ClassGraphNode[]
  edges: ClassGraphEdge[]
}

/** Names for the numbers in `CLASS_RELATION_TYPES`. */
const RELATION_KINDS = ['aggregation', 'extension', 'composition', 'dependency', 'lollipop']

export function relationKindName(end: RelationEndSymbol): string {
  return end === 'none' ? end : RELATION_KINDS[end]!
}

/**
 * If `isHierarchical` is true, namespaces are nested. Otherwise, they are drawn next to each other and labeled with
 * their full paths.
 */
export function classToGraph(model: ClassDiagramModel, isHierarchical: boolean): ClassGraph {
  const nodes: ClassGraphNode[] = []
  const edges: ClassGraphEdge[] = []

  const namespaceIndex = new Map<string, number>()
  for (const { id, label, explicit } of model.namespaces.values()) {
    if (!isHierarchical && !explicit) continue
    namespaceIndex.set(id, nodes.length)
    nodes.push({ id, label: isHierarchical ? label : id, shape: 'namespace', parent: -1 })
  }
  if (isHierarchical)
    for (const { id, parent } of model.namespaces.values())
      nodes[namespaceIndex.get(id)!]!.parent = namespaceIndex.get(parent ?? '') ?? -1
  const findExplicit = isHierarchical ? undefined : createExplicitNamespaceFinder(model.namespaces)
  const namespaceOf = ({ parent = '' }: { parent?: string }) =>
    namespaceIndex.get(findExplicit ? (findExplicit(parent) ?? '') : parent) ?? -1

  const classIndex = new Map<string, number>()
  for (const umlClass of model.classes.values()) {
    const { id, label } = umlClass
    classIndex.set(id, nodes.length)
    nodes.push({ id, label, shape: 'classBox', parent: namespaceOf(umlClass), classNode: umlClass })
  }
  for (const note of model.notes.values()) {
    const target = classIndex.get(splitClassName(note.class ?? '').name)
    if (target !== undefined)
      edges.push({
        id: `edgeNote${note.index}`,
        source: nodes.length,
        target,
        arrowTypeStart: 'none',
        arrowTypeEnd: 'none',
        startLabel: '',
        endLabel: '',
        pattern: 'dotted',
      })
    nodes.push({ id: note.id, label: note.text, shape: 'note', parent: namespaceOf(note) })
  }
  const interfaceIndex = new Map<string, number>()
  for (const { id, label, classId } of model.interfaces) {
    interfaceIndex.set(id, nodes.length)
    const parent = nodes[classIndex.get(splitClassName(classId).name) ?? -1]?.parent ?? -1
    nodes.push({ id, label, shape: 'interface', parent })
  }

  model.relations.forEach(({ id1, id2, relation, relationTitle1, relationTitle2, title }, index) => {
    const { type1, type2, lineType } = relation
    const isInterfaceEnd = (end: RelationEndSymbol, other: RelationEndSymbol) =>
      end === CLASS_RELATION_TYPES.LOLLIPOP && other === 'none'
    const indexOf = (id: string, isInterface: boolean) =>
      (isInterface ? interfaceIndex : classIndex).get(id) ?? -1
    edges.push({
      id: `id_${id1}_${id2}_${index + 1}`,
      source: indexOf(id1, isInterfaceEnd(type1, type2)),
      target: indexOf(id2, isInterfaceEnd(type2, type1)),
      ...(title !== undefined && { label: title }),
      arrowTypeStart: relationKindName(type1),
      arrowTypeEnd: relationKindName(type2),
      startLabel: relationTitle1 === 'none' ? '' : relationTitle1,
      endLabel: relationTitle2 === 'none' ? '' : relationTitle2,
      pattern: lineType === CLASS_RELATION_LINE_TYPES.DOTTED_LINE ? 'dashed' : 'solid',
    })
  })
  return { nodes, edges }
}

/**
 * Returns a function that finds the nearest namespace with a statement of its own: the given one, or one around it. In
 * "A.B", "A" has no statement of its own.
 */
function createExplicitNamespaceFinder(
  namespaces: ReadonlyMap<string, UmlNamespace>,
): (id: string) => string | undefined {
  const cache = new Map<string, string | undefined>()
  return start => {
    const visited: string[] = []
    let ancestor: string | undefined = start
    while (ancestor !== undefined && !cache.has(ancestor)) {
      const namespace = namespaces.get(ancestor)
      if (!namespace || namespace.explicit) cache.set(ancestor, namespace?.id)
      else {
        visited.push(ancestor)
        ancestor = namespace.parent
      }
    }
    const namespaceId = ancestor === undefined ? undefined : cache.get(ancestor)
    for (const id of visited) cache.set(id, namespaceId)
    return namespaceId
  }
}
