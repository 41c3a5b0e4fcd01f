// The boxes and lines that a class diagram is drawn with: namespaces, classes, notes, free ends, and what joins them.
import {
  type ClassDiagramModel,
  type ClassRecord,
  LINE_TYPE,
  type NamespaceRecord,
  RELATION_TYPE,
  type RelationEnd,
  splitClassName,
} from './model.ts'

/**
 * Nodes are referred to by their position in the graph's node list, through parent, source and
 * target. Removing or reordering nodes after they were added would silently redirect those
 * references.
 */
export interface ClassGraphNode {
  id: string
  label: string
  shape: 'namespace' | 'classBox' | 'note' | 'interface'
  /** Index of the namespace around it, -1 for none. */
  parent: number
  /** Of class boxes. */
  classNode?: ClassRecord
}

/**
 * An edge with an end of -1 stays in the list. layoutClassDiagram drops it before measuring, so
 * other users of the graph have to check both indices as well.
 */
export interface ClassGraphEdge {
  id: string
  /** Indices of nodes, -1 for an end that isn't drawn. */
  source: number
  target: number
  label?: string
  arrowTypeStart: string
  arrowTypeEnd: string
  /** Cardinalities, empty for none. */
  startLabel: string
  endLabel: string
  pattern: 'solid' | 'dashed' | 'dotted'
}

export interface ClassGraph {
  nodes: ClassGraphNode[]
  edges: ClassGraphEdge[]
}

/**
 * relationKindName uses the number of a relation end as an index into this list, so the order has
 * to match the values of RELATION_TYPE.
 */
const RELATION_KINDS = ['aggregation', 'extension', 'composition', 'dependency', 'lollipop']

export function relationKindName(end: RelationEnd): string {
  return end === 'none' ? end : RELATION_KINDS[end]!
}

/** Namespaces stand within each other when `isHierarchical`, else side by side under their whole paths. */
export function classToGraph(model: ClassDiagramModel, isHierarchical: boolean): ClassGraph {
  const nodes: ClassGraphNode[] = []
  const edges: ClassGraphEdge[] = []

  // Namespaces are added before classes, notes and interfaces, because those look up the index of
  // the namespace around them when they are added.
  const namespaceIndex = new Map<string, number>()
  for (const { id, label, explicit } of model.namespaces.values()) {
    // In the flat view, a namespace that only occurs in the path of another gets no box. For
    // "namespace A.B" without a declared A, the drawing has one box titled "A.B".
    if (!isHierarchical && !explicit) continue
    namespaceIndex.set(id, nodes.length)
    nodes.push({ id, label: isHierarchical ? label : id, shape: 'namespace', parent: -1 })
  }
  // Parents need a second pass, because a parent may come later in the map than its child and
  // would have no index yet.
  if (isHierarchical)
    for (const { id, parent } of model.namespaces.values())
      nodes[namespaceIndex.get(id)!]!.parent = namespaceIndex.get(parent ?? '') ?? -1
  // In the flat view, the direct parent of a class may have no box, so the nearest declared
  // namespace takes its place.
  const visible = isHierarchical ? undefined : explicitNamespaces(model.namespaces)
  const namespaceOf = ({ parent = '' }: { parent?: string }) =>
    namespaceIndex.get(visible ? (visible(parent) ?? '') : parent) ?? -1

  const classIndex = new Map<string, number>()
  for (const record of model.classes.values()) {
    const { id, label } = record
    classIndex.set(id, nodes.length)
    nodes.push({ id, label, shape: 'classBox', parent: namespaceOf(record), classNode: record })
  }
  for (const note of model.notes.values()) {
    // The name is split so that a note for "A~T~" finds class A. A note without a known class is
    // still drawn, but without a line.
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
    // An interface stands in the same namespace as its class, or in none if the class is unknown.
    const parent = nodes[classIndex.get(splitClassName(classId).name) ?? -1]?.parent ?? -1
    nodes.push({ id, label, shape: 'interface', parent })
  }

  model.relations.forEach(({ id1, id2, relation, relationTitle1, relationTitle2, title }, index) => {
    const { type1, type2, lineType } = relation
    // A lollipop whose other end is plain stands for a free end, so its id is looked up among the
    // interfaces. With lollipops at both ends, both ids are classes.
    const isFree = (end: RelationEnd, other: RelationEnd) =>
      end === RELATION_TYPE.LOLLIPOP && other === 'none'
    const indexOf = (id: string, free: boolean) => (free ? interfaceIndex : classIndex).get(id) ?? -1
    edges.push({
      id: `id_${id1}_${id2}_${index + 1}`,
      source: indexOf(id1, isFree(type1, type2)),
      target: indexOf(id2, isFree(type2, type1)),
      ...(title !== undefined && { label: title }),
      arrowTypeStart: relationKindName(type1),
      arrowTypeEnd: relationKindName(type2),
      startLabel: relationTitle1 === 'none' ? '' : relationTitle1,
      endLabel: relationTitle2 === 'none' ? '' : relationTitle2,
      pattern: lineType === LINE_TYPE.DOTTED_LINE ? 'dashed' : 'solid',
    })
  })
  return { nodes, edges }
}

/** The nearest namespace that a statement declared, for one that only a path names. Each way up is walked once. */
function explicitNamespaces(
  namespaces: ReadonlyMap<string, NamespaceRecord>,
): (id: string) => string | undefined {
  // An undefined value is a result too, meaning that no declared namespace was found. That is why
  // the loop asks with has() and not with get().
  const known = new Map<string, string | undefined>()
  return start => {
    const passed: string[] = []
    let at: string | undefined = start
    while (at !== undefined && !known.has(at)) {
      const namespace = namespaces.get(at)
      if (!namespace || namespace.explicit) known.set(at, namespace?.id)
      else {
        passed.push(at)
        at = namespace.parent
      }
    }
    const found = at === undefined ? undefined : known.get(at)
    // Everything passed on the way up shares the result. If only A is declared, a start at A.B.C
    // passes A.B.C and A.B, and both are stored with A.
    for (const id of passed) known.set(id, found)
    return found
  }
}
