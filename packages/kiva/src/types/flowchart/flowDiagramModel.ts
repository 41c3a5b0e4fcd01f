// The model of a flow diagram: everything that flowcharts, swimlanes and agent flows have in common.
import { KivaError, type KivaErrorCode } from '../../contract/diagramError.ts'
import { decodeAndSanitizeUrl } from '../../drawing/allowedUrls.ts'
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'
import { type LabelType, normalizeLabelType } from '../../reading/labelType.ts'

export interface LabelText {
  text: string
  type: LabelType
}

export interface FlowNode {
  id: string
  text: string
  labelType: LabelType
  /** Name of the shape. Undefined for a vertex without brackets. */
  type?: string
  styles: string[]
  classes: string[]
  /** For the following properties, see `FlowGraphNode`. `form` is the shape of the frame around an icon. */
  icon?: string
  form?: string
  pos?: string
  img?: string
  constraint?: string
  assetWidth?: number
  assetHeight?: number
  link?: string
  linkTarget?: string
  /** The following properties are only used by agent flows. */
  isConnector?: true
  props?: Record<string, string>
  metadata?: Record<string, unknown>
}

export interface FlowEdgeAttributes {
  /** Type of the arrowheads, such as "arrow_point", "double_arrow_circle" or "arrow_open", or "INVALID". */
  type: string
  /** "normal", "thick", "dotted", "invisible" or "INVALID". */
  stroke: string
  /** Minimum number of ranks between both ends. Ranks are the rows or columns of the layout. */
  length?: number
  /** Only in agent flows: the meaning of the link. */
  edgeSemantic?: 'sequence' | 'failure' | 'reference'
}

export interface LinkSpec extends FlowEdgeAttributes {
  text?: LabelText
  /** The id as written, including the "@" at its end. */
  id?: string
}

export interface FlowEdge extends FlowEdgeAttributes {
  id: string
  isUserDefinedId: boolean
  start: string
  end: string
  text: string
  labelType: LabelType
  classes: string[]
  /** Name of the curve, such as "linear" or "step". */
  interpolate?: string
  style?: string[]
  /** Drawings don't show animations. */
  animate?: unknown
  animation?: unknown
  /** Only in agent flows. */
  metadata?: Record<string, unknown>
}

export interface FlowSubgraph {
  id: string
  nodes: string[]
  title: string
  classes: string[]
  dir?: string
  labelType: LabelType
  /** Whether the subgraph contains a vertex with its own id. `nodes` doesn't contain this vertex. */
  containsOwnId?: true
  metadata?: Record<string, unknown>
}

export interface FlowClassDef {
  id: string
  styles: readonly string[]
  /** Copies of the declarations that set the color of text. */
  textStyles: readonly string[]
}

/**
 * Content of a subgraph: the vertices of a statement, the id of a nested subgraph, or the direction of the subgraph.
 */
export type SubgraphMembersOrDirection = string | readonly string[] | { dir: string }

export interface FlowModelOptions {
  /**
   * Whether groups without a direction inherit the diagram's direction. If the diagram has none, they use `direction`.
   */
  inheritDir: boolean
  direction?: string
  maxEdges?: number
}

const MAX_LINK_LENGTH = 10

export function stripDoubleQuotes(maybeQuotedText: string): string {
  const trimmed = maybeQuotedText.trim()
  return trimmed.length > 1 && trimmed.startsWith('"') && trimmed.endsWith('"')
    ? trimmed.slice(1, -1)
    : trimmed
}

export abstract class FlowModel extends BaseDiagramModel {
  abstract readonly type: string
  direction?: string
  readonly nodes = new Map<string, FlowNode>()
  /** `linkStyle` statements refer to edges by their index in this list. */
  readonly edges: FlowEdge[] = []
  /** Inner subgraphs come before the subgraphs that contain them. */
  readonly subgraphs: FlowSubgraph[] = []
  readonly classes = new Map<string, FlowClassDef>()
  readonly tooltips = new Map<string, string>()
  defaultInterpolate?: string
  defaultEdgeStyle?: string[]
  readonly options: FlowModelOptions
  private readonly subgraphLookup = new Map<string, FlowSubgraph>()
  /** Ids that already belong to a subgraph. */
  protected readonly members = new Set<string>()
  private readonly edgeById = new Map<string, FlowEdge>()
  private readonly pairCount = new Map<string, number>()
  private subCount = 0

  constructor(options: FlowModelOptions) {
    super()
    this.options = options
  }

  subgraph(subgraphId: string): FlowSubgraph | undefined {
    return this.subgraphLookup.get(subgraphId)
  }

  edge(edgeId: string): FlowEdge | undefined {
    return this.edgeById.get(edgeId)
  }

  /** Adds styles to a vertex. Creates the vertex if it doesn't exist. */
  abstract addStyles(id: string, styles: readonly string[]): void

  protected createFlowError(message: string, code: KivaErrorCode = 'semantic'): KivaError {
    return new KivaError(message, code, { type: this.type })
  }

  /** Returns the vertex with this id, and sets its text if a label is given. Without any label, the text is the id. */
  protected findOrCreateVertex(id: string, label: LabelText | undefined): FlowNode {
    let node = this.nodes.get(id)
    if (!node) {
      node = { id, text: id, labelType: 'text', styles: [], classes: [] }
      this.nodes.set(id, node)
    }
    if (label) {
      node.labelType = label.type
      node.text = stripDoubleQuotes(label.text)
    }
    return node
  }

  // ---- Links

  addLink(startIds: readonly string[], endIds: readonly string[], spec: LinkSpec): void {
    const id = spec.id?.replace('@', '')
    startIds.forEach((start, s) => {
      endIds.forEach((end, e) => {
        // Ids are unique, so only one of the edges gets the id: from the last start to the first end.
        this.addSingleLink(start, end, spec, s === startIds.length - 1 && e === 0 ? id : undefined)
      })
    })
  }

  private addSingleLink(start: string, end: string, spec: LinkSpec, customId?: string): void {
    const pair = `${start}\0${end}`
    const count = this.pairCount.get(pair) ?? 0
    const isUserDefinedId = customId !== undefined && !this.edgeById.has(customId)
    const { type, stroke, length, edgeSemantic, text } = spec
    const edge: FlowEdge = {
      id: isUserDefinedId ? customId : `L_${start}_${end}_${count === 0 ? 0 : count + 1}`,
      isUserDefinedId,
      start,
      end,
      text: text ? stripDoubleQuotes(text.text) : '',
      labelType: text ? normalizeLabelType(text.type) : 'text',
      classes: [],
      type,
      stroke,
      ...(length !== undefined && { length: Math.min(length, MAX_LINK_LENGTH) }),
      ...(edgeSemantic && { edgeSemantic }),
      ...(this.defaultInterpolate !== undefined && { interpolate: this.defaultInterpolate }),
    }
    const { maxEdges } = this.options
    if (maxEdges !== undefined && this.edges.length >= maxEdges)
      throw this.createFlowError(`Edge limit exceeded. The limit is ${maxEdges}.`, 'limit')
    this.edges.push(edge)
    this.pairCount.set(pair, count + 1)
    if (!this.edgeById.has(edge.id)) this.edgeById.set(edge.id, edge)
  }

  private edgeAt(indexText: string): FlowEdge {
    const edge = this.edges[Number(indexText)]
    if (edge) return edge
    const range = `Valid indices for linkStyle are between 0 and ${this.edges.length - 1}.`
    const help = '(Help: Ensure that the index is within the range of existing edges.)'
    throw this.createFlowError(`The index ${indexText} for linkStyle is out of bounds. ${range} ${help}`)
  }

  updateLink(linkIndices: readonly string[], styles: string[]): void {
    if (linkIndices[0] === 'default') {
      this.defaultEdgeStyle = styles
      return
    }
    for (const index of linkIndices) this.edgeAt(index).style = styles
    // SVG fills a path with black if no fill is set, even if the path is only a line.
    if (styles.length > 0 && !styles.some(style => style.startsWith('fill'))) styles.push('fill:none')
  }

  updateLinkInterpolate(linkIndices: readonly string[], curveInterpolation: string): void {
    for (const index of linkIndices) {
      if (index === 'default') this.defaultInterpolate = curveInterpolation
      else this.edgeAt(index).interpolate = curveInterpolation
    }
  }

  // ---- Classes, tooltips and clicks

  addClass(cssClassesToDefine: string, cssDeclarations: readonly string[]): void {
    const entries = cssDeclarations
      .join(',')
      .replace(/\\,/g, '\0')
      .split(',')
      .map(entry => entry.replaceAll('\0', ','))
    const textEntries = entries
      .filter(entry => entry.includes('color'))
      .map(entry => entry.replace('fill', 'bgFill'))
    for (const id of new Set(cssClassesToDefine.split(','))) {
      const existing = this.classes.get(id)
      // Create new lists instead of changing the existing ones, because thousands of classes may share them.
      const [styles, textStyles] = existing
        ? [existing.styles.concat(entries), existing.textStyles.concat(textEntries)]
        : [entries, textEntries]
      this.classes.set(id, { id, styles, textStyles })
    }
  }

  setClass(commaSeparatedIds: string, addedCssClass: string): void {
    for (const id of commaSeparatedIds.split(','))
      for (const owner of [this.nodes.get(id), this.edgeById.get(id), this.subgraphLookup.get(id)])
        owner?.classes.push(addedCssClass)
  }

  setTooltip(commaSeparatedIds: string, tooltip: string): void {
    for (const id of commaSeparatedIds.split(',')) this.tooltips.set(id, tooltip)
  }

  setLink(commaSeparatedIds: string, url: string, target?: string): void {
    const trimmed = url.trim()
    const link = trimmed ? decodeAndSanitizeUrl(trimmed) : undefined
    for (const id of commaSeparatedIds.split(',')) {
      const node = this.nodes.get(id)
      if (!node) continue
      node.link = link
      node.linkTarget = target
    }
    this.setClass(commaSeparatedIds, 'clickable')
  }

  /** Makes the elements look clickable. Their callbacks are never called. */
  setClickEvent(idsToMarkClickable: string): void {
    this.setClass(idsToMarkClickable, 'clickable')
  }

  // ---- Directions and subgraphs

  setDirection(directionText: string): void {
    const text = directionText.trim()
    if (text.includes('<')) this.direction = 'RL'
    else if (text.includes('^')) this.direction = 'BT'
    else if (text.includes('>')) this.direction = 'LR'
    else this.direction = text.includes('v') || text === 'TD' ? 'TB' : text
  }

  /**
   * Adds a subgraph, and returns its id. If its header is a single text with white space, such as "My group", this is
   * only the title, and an id is generated.
   */
  addSubGraph(
    idText: LabelText | undefined,
    items: readonly SubgraphMembersOrDirection[],
    title: LabelText | undefined,
  ): string {
    const hasOwnId = idText !== undefined && !(idText === title && /\s/.test(idText.text))
    const id = (hasOwnId && idText.text.trim()) || `subGraph${this.subCount}`
    this.subCount++
    const memberIds = new Set<string>()
    const { inheritDir, direction } = this.options
    let dir = inheritDir ? (this.direction ?? direction) : undefined
    for (const item of items) {
      if (typeof item === 'string') memberIds.add(item)
      else if ('dir' in item) dir = item.dir
      else for (const each of item) memberIds.add(each)
    }
    const newMembers = [...memberIds].filter(each => each.trim() && each !== id && this.canJoinSubgraph(each))
    for (const each of newMembers) this.members.add(each)
    const existing = this.subgraphLookup.get(id)
    if (existing) {
      for (const each of newMembers) existing.nodes.push(each)
      if (memberIds.has(id)) existing.containsOwnId = true
      this.updateRedeclaredSubgraph(existing, title?.text.trim() ?? '', dir)
      return id
    }
    const subgraph: FlowSubgraph = {
      id,
      nodes: newMembers,
      title: title?.text.trim() ?? '',
      classes: [],
      ...(dir !== undefined && { dir }),
      labelType: normalizeLabelType(title?.type),
      ...(memberIds.has(id) && { containsOwnId: true }),
    }
    this.subgraphs.push(subgraph)
    this.subgraphLookup.set(id, subgraph)
    return id
  }

  /** If several subgraphs contain a vertex, it only belongs to the subgraph that ends first in the text. */
  protected canJoinSubgraph(vertexId: string): boolean {
    return !this.members.has(vertexId)
  }

  /** Called if a subgraph is declared again. By default, it keeps its title and direction. */
  protected updateRedeclaredSubgraph(
    _subgraph: FlowSubgraph,
    _title: string,
    _dir: string | undefined,
  ): void {}
}
