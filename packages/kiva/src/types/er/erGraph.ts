// Converts an entity relationship diagram into the boxes and lines that are drawn.
import { removeOverriddenDeclarations } from '../../svg/shapeAndTextStyles.ts'
import type { ErAttribute, ErModel } from './erModel.ts'

export interface ErGraphNode {
  id: string
  label: string
  alias: string
  attributes: readonly ErAttribute[]
  isGroup: boolean
  /** Id of the group that contains the node. */
  parentId: string | undefined
  /**
   * Declarations for this element (`cssStyles`) and from its classes (`cssCompiledStyles`). Several nodes may share the
   * same list.
   */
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
  /** Cardinalities, such as "only_one". */
  arrowTypeStart: string
  arrowTypeEnd: string
  pattern: 'solid' | 'dashed'
}

interface ErGraph {
  nodes: ErGraphNode[]
  edges: ErGraphEdge[]
}

/**
 * Returns groups before their members. If an entity has the name of a group, only one of them has relationships: the
 * entity if it has attributes or an alias. Otherwise, the entity isn't drawn.
 */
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
  /** Maps the ids of entities without their own node to their groups, and the ids of other groups to their entities. */
  const replacedEnds = new Map<string, string>()
  entities.forEach(({ id, label, alias, attributes, cssClasses, cssStyles }) => {
    const isGroupName = subgraphLookup.has(label)
    const isOnlyGroup = isGroupName && attributes.length === 0 && !alias
    if (isOnlyGroup) replacedEnds.set(id, label)
    else if (isGroupName) replacedEnds.set(label, id)
    if (!isOnlyGroup)
      nodes.push({
        id,
        label,
        alias,
        attributes,
        isGroup: false,
        parentId: parents.get(label),
        cssStyles,
        cssCompiledStyles: resolveClassStyles(cssClasses),
        cssClasses,
        dir: undefined,
      })
  })
  const edges = relationships.map(
    ({ entityA, roleA, entityB, relSpec }, index): ErGraphEdge => ({
      id: `id_${entityA}_${entityB}_${index}`,
      start: replacedEnds.get(entityA) ?? entityA,
      end: replacedEnds.get(entityB) ?? entityB,
      label: roleA,
      arrowTypeStart: relSpec.cardB.toLowerCase(),
      arrowTypeEnd: relSpec.cardA.toLowerCase(),
      pattern: relSpec.relType === 'IDENTIFYING' ? 'solid' : 'dashed',
    }),
  )
  return { nodes, edges }
}

/**
 * Returns a function that combines the declarations of several CSS classes, separated by spaces. Results are cached,
 * because many nodes have the same classes.
 */
function createClassStyleResolver({ classes }: ErModel): (names: string) => readonly string[] {
  const cache = new Map<string, readonly string[]>()
  return names => {
    let styles = cache.get(names)
    if (!styles) {
      const styleClasses = names.split(' ').flatMap(name => classes.get(name) ?? [])
      styles = removeOverriddenDeclarations(
        styleClasses.flatMap(({ styles, textStyles }) => [...styles, ...textStyles]),
      )
      cache.set(names, styles)
    }
    return styles
  }
}
