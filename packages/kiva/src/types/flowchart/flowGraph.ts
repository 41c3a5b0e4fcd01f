// The nodes and edges that are laid out and drawn, made of a model: collapsed groups stand for what they hold, and
// classes have become styles.
import type { LabelType } from '../../reading/labelType.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { removeOverriddenDeclarations } from '../../svg/style.ts'
import type { FlowEdge, FlowModel, FlowNode, FlowSubgraph } from './flowModel.ts'

export interface FlowGraph {
  /** Outer groups, inner ones, then vertices. */
  nodes: FlowGraphNode[]
  edges: FlowGraphEdge[]
}

export interface FlowGraphNode {
  id: string
  label: string
  labelType: LabelType
  parentId?: string
  /** Declarations for this element, after those of its classes. */
  cssStyles: readonly string[]
  cssCompiledStyles: readonly string[]
  cssClasses: string
  shape: string
  dir?: string
  isGroup: boolean
  link?: string
  linkTarget?: string
  tooltip?: string
  icon?: string
  pos?: string
  img?: string
  assetWidth?: number
  assetHeight?: number
  constraint?: string
  /** In agent flows: what a vertex is, and the place of a group in the series' colours. */
  kind?: string
  colorIndex?: number
}

export interface FlowGraphEdge {
  id: string
  start: string
  end: string
  label: string
  labelType: LabelType
  thickness: string
  minlen?: number
  arrowTypeStart: string
  arrowTypeEnd: string
  cssCompiledStyles: readonly string[]
  style: readonly string[]
  curve?: string
}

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

/** What a diagram type makes of its groups and vertices. */
interface GraphConversion {
  groupShape: string
  shapeOf(vertex: FlowNode): string
  /** Groups that don't show are left out. The outermost come first. */
  parentsOf(groups: readonly FlowSubgraph[]): ReadonlyMap<string, string>
  /** Whether a collapsed group shows the loops of what it hides. */
  showsHiddenLoops: boolean
}

const FLOWCHART_CONVERSION: GraphConversion = {
  groupShape: 'rect',
  shapeOf: assetShapeName,
  parentsOf: groups => new Map(groups.flatMap(({ id, nodes }) => nodes.map(node => [node, id] as const))),
  showsHiddenLoops: false,
}

/** `curve` holds for edges without one of their own. */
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
  const resolveEdgeStyle = createEdgeStyleResolver(model)

  const nodes = groups.map((group): FlowGraphNode => {
    const isCollapsed = group.metadata?.view === 'collapsed'
    return {
      id: group.id,
      label: group.title,
      labelType: group.labelType,
      parentId: parents.get(group.id),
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
      // An edge that names a group makes a vertex, which knows nothing of what the group was given before.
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
      parentId: parents.get(id),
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

function arrowTypes({ type, stroke }: FlowEdge): Pick<FlowGraphEdge, 'arrowTypeStart' | 'arrowTypeEnd'> {
  if (stroke === 'invisible' || type === 'arrow_open') return { arrowTypeStart: 'none', arrowTypeEnd: 'none' }
  const single = type.replace('double_', '')
  const isArrow = ['arrow_point', 'arrow_circle', 'arrow_cross'].includes(single)
  if (!isArrow) return { arrowTypeStart: 'none', arrowTypeEnd: 'arrow_point' }
  return { arrowTypeStart: single === type ? 'none' : single, arrowTypeEnd: single }
}

/** The declarations of a list of classes. Many nodes share one list, so each is put together once. */
function createClassStyleResolver({ classes }: FlowModel): (names: readonly string[]) => readonly string[] {
  const stylesByClass = new Map<string, readonly string[]>()
  const stylesByList = new Map<string, readonly string[]>()
  const stylesOf = (name: string) => {
    let styles = stylesByClass.get(name)
    if (!styles) {
      const found = classes.get(name)
      styles = found ? removeOverriddenDeclarations([...found.styles, ...found.textStyles]) : []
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

/** What `linkStyle` says of an edge. One statement may name thousands of them. */
function createEdgeStyleResolver({
  defaultEdgeStyle = [],
}: FlowModel): (own: readonly string[] | undefined) => readonly string[] {
  const defaults = removeOverriddenDeclarations(defaultEdgeStyle)
  const cache = new Map<readonly string[], readonly string[]>()
  return own => {
    if (!own) return defaults
    let styles = cache.get(own)
    if (!styles) {
      styles = [...defaults, ...own]
      cache.set(own, styles)
    }
    return styles
  }
}

/**
 * What doesn't show, and the collapsed group that shows in its place: the outermost one around it. Groups may hold each
 * other; then the one that closed first shows.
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
  // Whoever hides a group was found after what the group itself hides.
  for (const [id, into] of [...hidden].reverse()) hidden.set(id, hidden.get(into) ?? into)
  return hidden
}
