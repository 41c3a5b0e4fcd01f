// Converts the model of a flow diagram into the nodes and edges that are drawn. Collapsed groups hide their contents,
// and the style declarations of classes are looked up.
import type { LabelType } from '../../reading/labelType.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { removeOverriddenDeclarations } from '../../svg/shapeAndTextStyles.ts'
import type { FlowEdge, FlowModel, FlowNode, FlowSubgraph } from './flowDiagramModel.ts'

export interface FlowGraph {
  /** Outer groups come first, then inner groups, then vertices. */
  nodes: FlowGraphNode[]
  edges: FlowGraphEdge[]
}

export interface FlowGraphNode {
  id: string
  label: string
  labelType: LabelType
  parentId?: string
  /**
   * `cssStyles` are the declarations of this element only. They override `cssCompiledStyles`, the declarations from its
   * classes.
   */
  cssStyles: readonly string[]
  cssCompiledStyles: readonly string[]
  cssClasses: string
  shape: string
  dir?: string
  isGroup: boolean
  link?: string
  linkTarget?: string
  tooltip?: string
  /**
   * Name of an icon, or URL of an image (`img`). If `pos` is "t", the label is above the picture instead of below it.
   */
  icon?: string
  pos?: string
  img?: string
  assetWidth?: number
  assetHeight?: number
  /** If this is "on", the image keeps its aspect ratio. */
  constraint?: string
  /** Only in agent flows: the kind of a vertex, and the index of a group's series color. */
  kind?: string
  colorIndex?: number
}

export interface FlowGraphEdge {
  id: string
  start: string
  end: string
  label: string
  labelType: LabelType
  /** "normal", "thick", "dotted", "invisible" or "INVALID". */
  thickness: string
  /** Minimum number of ranks between both ends. */
  minlen?: number
  arrowTypeStart: string
  arrowTypeEnd: string
  cssCompiledStyles: readonly string[]
  style: readonly string[]
  curve?: string
}

/** Returns the shape of any vertex, with or without a picture. */
export function assetShapeName({ img, icon, form, type }: FlowNode): string {
  if (img) return 'imageSquare'
  if (icon) {
    if (form === 'circle') return 'iconCircle'
    if (form === 'square') return 'iconSquare'
    return form === 'rounded' ? 'iconRounded' : 'icon'
  }
  if (type === undefined || type === 'square') return 'squareRect'
  return type === 'round' ? 'roundedRect' : type
}

/** How a diagram type converts its groups and vertices into nodes. */
interface GraphConversion {
  groupShape: string
  shapeOf(vertex: FlowNode): string
  /**
   * Maps the ids of members to the ids of their groups. `groups` starts with the outermost groups, and leaves out
   * hidden ones.
   */
  parentsOf(groups: readonly FlowSubgraph[]): ReadonlyMap<string, string>
  /**
   * Whether an edge from a vertex to itself is still drawn if a collapsed group hides the vertex. The edge then
   * connects the group with itself.
   */
  showsHiddenLoops: boolean
}

const FLOWCHART_CONVERSION: GraphConversion = {
  groupShape: 'rect',
  shapeOf: assetShapeName,
  parentsOf: groups => new Map(groups.flatMap(({ id, nodes }) => nodes.map(node => [node, id] as const))),
  showsHiddenLoops: false,
}

/** Limits searches through the outer groups. They would never end if two groups contain each other. */
const MAX_GROUPS_AROUND_NAMESAKE = 20

/** `curve` is the default for edges without a curve of their own. */
export function flowchartToGraph(
  model: FlowModel,
  curve?: string,
  conversion = FLOWCHART_CONVERSION,
): FlowGraph {
  const collapsedGroupOf = findCollapsedGroups(model)
  const groups = model.subgraphs.filter(({ id }) => !collapsedGroupOf.has(id)).reverse()
  const parents = conversion.parentsOf(groups)
  const resolveClassStyles = createClassStyleResolver(model)
  const internString = createStringPool()
  const parentsOfNamesakes = findParentsOfNamesakes(model, groups, parents)
  const groupNodeId = (id: string) => (parentsOfNamesakes.has(id) ? `${id} (group)` : id)
  const parentIdOf = (id: string, namesakeParent?: string) => {
    const parent = parents.get(id)
    return parent === undefined || parent === namesakeParent ? undefined : groupNodeId(parent)
  }
  const resolveEdgeStyle = createEdgeStyleResolver(model)

  const nodes = groups.map((group): FlowGraphNode => {
    const isCollapsed = group.metadata?.view === 'collapsed'
    return {
      id: groupNodeId(group.id),
      label: group.title,
      labelType: group.labelType,
      parentId: parentIdOf(group.id, parentsOfNamesakes.get(group.id)),
      cssStyles: [],
      cssCompiledStyles: resolveClassStyles(group.classes),
      cssClasses: group.classes.join(' '),
      shape: isCollapsed ? 'collapsedGroup' : conversion.groupShape,
      dir: group.dir,
      isGroup: !isCollapsed,
    }
  })
  const groupNodes = new Map(nodes.map(node => [node.id, node]))
  for (const vertex of model.nodes.values()) {
    if (collapsedGroupOf.has(vertex.id)) continue
    const group = groupNodes.get(vertex.id)
    if (group) {
      // An edge to a group also creates a vertex with the group's id. Combine the classes of both, because the vertex
      // lacks those that the group already had.
      const classes = [...new Set([...(model.subgraph(vertex.id)?.classes ?? []), ...vertex.classes])]
      group.cssStyles = vertex.styles
      group.cssCompiledStyles = resolveClassStyles(classes)
      group.cssClasses = classes.join(' ')
      continue
    }
    const { id, text, labelType, styles, classes, type: _, form: __, ...more } = vertex
    nodes.push({
      ...more,
      id,
      label: text,
      labelType,
      parentId: parentsOfNamesakes.get(id) === id ? groupNodeId(id) : parentIdOf(id),
      cssStyles: styles,
      cssCompiledStyles: resolveClassStyles(['default', 'node', ...classes]),
      cssClasses: internString(`default ${classes.join(' ')}`),
      tooltip: model.tooltips.get(id),
      isGroup: false,
      shape: conversion.shapeOf(vertex),
    })
  }

  const edges = model.edges.flatMap((edge): FlowGraphEdge[] => {
    const start = collapsedGroupOf.get(edge.start) ?? edge.start
    const end = collapsedGroupOf.get(edge.end) ?? edge.end
    const isHidden = start !== edge.start || end !== edge.end
    if (start === end && isHidden && !(conversion.showsHiddenLoops && edge.start === edge.end)) return []
    return [
      {
        id: edge.id,
        start,
        end,
        label: edge.text,
        labelType: edge.labelType,
        thickness: edge.stroke,
        minlen: edge.length,
        ...arrowTypes(edge),
        cssCompiledStyles: resolveClassStyles(edge.classes),
        style: resolveEdgeStyle(edge.style),
        curve: edge.interpolate ?? model.defaultInterpolate ?? curve,
      },
    ]
  })
  return { nodes, edges }
}

/**
 * Finds groups that contain a vertex with the same id and its own text, shape or picture, directly or in an inner group.
 * Both are drawn, and links with this id end at the vertex. Without any of these, the id only refers to the group.
 * Returns the id of the innermost group around each of these vertices.
 */
function findParentsOfNamesakes(
  model: FlowModel,
  groups: readonly FlowSubgraph[],
  parents: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  const parentsOfNamesakes = new Map<string, string>()
  for (const { id, containsOwnId, metadata } of groups) {
    const vertex = metadata?.view === 'collapsed' ? undefined : model.nodes.get(id)
    if (!vertex || !(vertex.type || vertex.icon || vertex.img || vertex.text !== id)) continue
    const parent = containsOwnId ? id : parents.get(id)
    let outer = parent
    for (let steps = 0; steps < MAX_GROUPS_AROUND_NAMESAKE && outer !== undefined && outer !== id; steps++)
      outer = parents.get(outer)
    if (parent !== undefined && outer === id) parentsOfNamesakes.set(id, parent)
  }
  return parentsOfNamesakes
}

function arrowTypes({ type, stroke }: FlowEdge): Pick<FlowGraphEdge, 'arrowTypeStart' | 'arrowTypeEnd'> {
  if (stroke === 'invisible' || type === 'arrow_open') return { arrowTypeStart: 'none', arrowTypeEnd: 'none' }
  const single = type.replace('double_', '')
  const isArrow = ['arrow_point', 'arrow_circle', 'arrow_cross'].includes(single)
  if (!isArrow) return { arrowTypeStart: 'none', arrowTypeEnd: 'arrow_point' }
  return { arrowTypeStart: single === type ? 'none' : single, arrowTypeEnd: single }
}

/**
 * Returns a function that combines the declarations of several classes. Many nodes have the same classes, so the
 * results are cached.
 */
function createClassStyleResolver({ classes }: FlowModel): (names: readonly string[]) => readonly string[] {
  const stylesByClass = new Map<string, readonly string[]>()
  const stylesByList = new Map<string, readonly string[]>()
  const stylesOf = (name: string) => {
    let styles = stylesByClass.get(name)
    if (!styles) {
      const styleClass = classes.get(name)
      styles = styleClass
        ? removeOverriddenDeclarations([...styleClass.styles, ...styleClass.textStyles])
        : []
      stylesByClass.set(name, styles)
    }
    return styles
  }
  return names => {
    const key = names.join('\0')
    let styles = stylesByList.get(key)
    if (!styles) {
      styles = names.flatMap(stylesOf)
      stylesByList.set(key, styles)
    }
    return styles
  }
}

/**
 * Returns a function that adds the default declarations to those of an edge. Results are cached, because one
 * `linkStyle` statement may apply to thousands of edges.
 */
function createEdgeStyleResolver({
  defaultEdgeStyle = [],
}: FlowModel): (edgeStyles: readonly string[] | undefined) => readonly string[] {
  const defaults = removeOverriddenDeclarations(defaultEdgeStyle)
  const cache = new Map<readonly string[], readonly string[]>()
  return edgeStyles => {
    if (!edgeStyles) return defaults
    let styles = cache.get(edgeStyles)
    if (!styles) {
      styles = [...defaults, ...edgeStyles]
      cache.set(edgeStyles, styles)
    }
    return styles
  }
}

/**
 * Maps the id of each hidden element to the outermost collapsed group around it, which is shown instead. If collapsed
 * groups contain each other, the one that ends first in the text is shown.
 */
function findCollapsedGroups({ subgraphs }: FlowModel): ReadonlyMap<string, string> {
  const hidden = new Map<string, string>()
  const collapsed = subgraphs.filter(({ metadata }) => metadata?.view === 'collapsed')
  if (collapsed.length === 0) return hidden
  const groups = new Map(subgraphs.map(group => [group.id, group]))
  const visited = new Set<string>()
  for (const { id } of collapsed) {
    if (hidden.has(id)) continue
    visited.add(id)
    const queue = [id]
    for (let current = queue.pop(); current !== undefined; current = queue.pop()) {
      for (const member of groups.get(current)?.nodes ?? []) {
        if (member === id || hidden.has(member)) continue
        hidden.set(member, id)
        if (!visited.has(member)) queue.push(member)
      }
    }
  }
  // A collapsed group can itself be hidden, so replace it by the outermost one. Go backwards: the entry of a hidden
  // group comes after those of its members, but has to be final before they use it.
  for (const [id, groupId] of [...hidden].reverse()) hidden.set(id, hidden.get(groupId) ?? groupId)
  return hidden
}
