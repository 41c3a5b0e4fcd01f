// The nodes and edges that are laid out and drawn, made of a model: collapsed groups stand for what they hold, and
// classes have become styles.
import type { LabelType } from '../../reading/labelType.ts'
import type { FlowchartModel, FlowEdge, FlowNode } from './model.ts'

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

/** `curve` holds for edges without one of their own. */
export function flowchartToGraph(model: FlowchartModel, curve?: string): FlowGraph {
  const collapsedInto = collapsedGroups(model)
  const parents = new Map<string, string>()
  const groups = model.subgraphs.filter(({ id }) => !collapsedInto.has(id)).reverse()
  for (const { id, nodes } of groups) for (const node of nodes) parents.set(node, id)
  const stylesOf = classStyles(model)

  const nodes = groups.map((group): FlowGraphNode => {
    const isCollapsed = group.metadata?.view === 'collapsed'
    return {
      id: group.id,
      label: group.title,
      labelType: group.labelType,
      parentId: parents.get(group.id),
      cssStyles: [],
      cssCompiledStyles: stylesOf(group.classes),
      cssClasses: group.classes.join(' '),
      shape: isCollapsed ? 'collapsedGroup' : 'rect',
      dir: group.dir,
      isGroup: !isCollapsed,
    }
  })
  const groupNodes = new Map(nodes.map(node => [node.id, node]))
  for (const vertex of model.nodes.values()) {
    if (collapsedInto.has(vertex.id)) continue
    const group = groupNodes.get(vertex.id)
    if (group) {
      group.cssStyles = vertex.styles
      group.cssCompiledStyles = stylesOf(vertex.classes)
      group.cssClasses = vertex.classes.join(' ')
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
      cssCompiledStyles: stylesOf(['default', 'node', ...classes]),
      cssClasses: `default ${classes.join(' ')}`,
      tooltip: model.tooltips.get(id),
      isGroup: false,
      shape: assetShapeName(vertex),
    })
  }

  const edges = model.edges.flatMap((edge): FlowGraphEdge[] => {
    const start = collapsedInto.get(edge.start) ?? edge.start
    const end = collapsedInto.get(edge.end) ?? edge.end
    if (start === end && (start !== edge.start || end !== edge.end)) return []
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
        cssCompiledStyles: stylesOf(edge.classes),
        style: [...(model.defaultEdgeStyle ?? []), ...(edge.style ?? [])],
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
function classStyles({ classes }: FlowchartModel): (names: readonly string[]) => readonly string[] {
  const known = new Map<string, readonly string[]>()
  return names => {
    const key = names.join('\0')
    let styles = known.get(key)
    if (!styles) {
      styles = names.flatMap(name => {
        const found = classes.get(name)
        return found ? [...found.styles, ...found.textStyles].map(style => style.trim()) : []
      })
      known.set(key, styles)
    }
    return styles
  }
}

/** What doesn't show, and the collapsed group that shows in its place: the outermost one around it. */
function collapsedGroups({ subgraphs }: FlowchartModel): ReadonlyMap<string, string> {
  const hidden = new Map<string, string>()
  const isCollapsed = new Set(
    subgraphs.filter(({ metadata }) => metadata?.view === 'collapsed').map(({ id }) => id),
  )
  if (isCollapsed.size === 0) return hidden
  const ids = new Set(subgraphs.map(({ id }) => id))
  const parents = new Map<string, string>()
  for (const { id, nodes } of subgraphs) for (const node of nodes) if (ids.has(node)) parents.set(node, id)

  for (const { id, nodes } of subgraphs) {
    let outermost: string | undefined
    const seen = new Set<string>()
    for (let at: string | undefined = id; at !== undefined && !seen.has(at); at = parents.get(at)) {
      seen.add(at)
      if (isCollapsed.has(at)) outermost = at
    }
    if (outermost === undefined) continue
    for (const each of [id, ...nodes]) if (each !== outermost) hidden.set(each, outermost)
  }
  return hidden
}
