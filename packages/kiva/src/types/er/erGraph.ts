// The boxes and lines that an entity relationship diagram is drawn with.
import { removeOverriddenDeclarations } from '../../svg/style.ts'
import type { ErAttribute, ErModel } from './model.ts'

export interface ErGraphNode {
  id: string
  label: string
  alias: string
  attributes: readonly ErAttribute[]
  isGroup: boolean
  /** The group around it. */
  parentId: string | undefined
  /** Nodes share these lists. */
  cssStyles: readonly string[]
  cssCompiledStyles: readonly string[]
  cssClasses: string
  dir: string | undefined
}

export interface ErGraphEdge {
  id: string
  start: string
  end: string
  label: string
  arrowTypeStart: string
  arrowTypeEnd: string
  pattern: 'solid' | 'dashed'
}

interface ErGraph {
  nodes: ErGraphNode[]
  edges: ErGraphEdge[]
}

/** Groups come before what they hold. An entity named like a group is that group. */
export function erToGraph(model: ErModel): ErGraph {
  const { subgraphs, subgraphLookup, entities, relationships } = model
  const parents = new Map(subgraphs.flatMap(({ id, nodes }) => nodes.map(node => [node, id] as const)))
  const parentOf = (id: string) => {
    const parentId = parents.get(id)
    return parentId === id ? undefined : parentId
  }
  const resolveClassStyles = createClassStyleResolver(model)

  const nodes = [...subgraphs].reverse().map(
    ({ id, title, classes, cssStyles, dir }): ErGraphNode => ({
      id,
      label: title,
      alias: '',
      attributes: [],
      isGroup: true,
      parentId: parentOf(id),
      cssStyles,
      cssCompiledStyles: resolveClassStyles(classes.join(' ')),
      cssClasses: classes.join(' '),
      dir,
    }),
  )
  const groupIdByEntityId = new Map<string, string>()
  entities.forEach(({ id, label, alias, attributes, cssClasses, cssStyles }) => {
    if (subgraphLookup.has(label)) groupIdByEntityId.set(id, label)
    else
      nodes.push({
        id,
        label,
        alias,
        attributes,
        isGroup: false,
        parentId: parentOf(label),
        cssStyles,
        cssCompiledStyles: resolveClassStyles(cssClasses),
        cssClasses,
        dir: undefined,
      })
  })
  const edges = relationships.map(
    ({ entityA, roleA, entityB, relSpec }, index): ErGraphEdge => ({
      id: `id_${entityA}_${entityB}_${index}`,
      start: groupIdByEntityId.get(entityA) ?? entityA,
      end: groupIdByEntityId.get(entityB) ?? entityB,
      label: roleA,
      arrowTypeStart: relSpec.cardB.toLowerCase(),
      arrowTypeEnd: relSpec.cardA.toLowerCase(),
      pattern: relSpec.relType === 'IDENTIFYING' ? 'solid' : 'dashed',
    }),
  )
  return { nodes, edges }
}

/** The declarations of classes that are separated by blanks. Many nodes share one list, so each is put together once. */
function createClassStyleResolver({ classes }: ErModel): (names: string) => readonly string[] {
  const cache = new Map<string, readonly string[]>()
  return names => {
    let styles = cache.get(names)
    if (!styles) {
      const found = names.split(' ').flatMap(name => classes.get(name) ?? [])
      styles = removeOverriddenDeclarations(
        found.flatMap(({ styles, textStyles }) => [...styles, ...textStyles]),
      )
      cache.set(names, styles)
    }
    return styles
  }
}
