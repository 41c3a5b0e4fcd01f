// The model of an agent flow: tools, tasks, decisions and other vertices, the flows around them, and diagnostics.
import { KivaError } from '../../contract/diagramError.ts'
import { configValueToText, createRecordWithoutPrototype, isPlainObject } from '../../reading/config.ts'
import { normalizeLabelType } from '../../reading/labelType.ts'
import { locateSourcePosition } from '../../reading/positions.ts'
import { isAgentflowShapeName } from '../../shapes/shapeNames.ts'
import {
  FlowModel,
  type FlowModelOptions,
  type FlowNode,
  type FlowSubgraph,
  type LabelText,
  type SubgraphMembersOrDirection,
} from '../flowchart/flowDiagramModel.ts'
import {
  ElementSourcePositions,
  type SourceMapping,
  type SourceOffsetRange,
  type SourceSpan,
} from './elementSourcePositions.ts'
import { type AgentflowNodeKind, agentflowShapeForType, vertexKind } from './kinds.ts'
import { parseAgentflowMetadata } from './parseAgentflowMetadata.ts'

export interface AgentflowDiagnostic {
  /** Code of the problem, such as "SHAPE_REMOVED". */
  id: string
  severity: 'error' | 'warning'
  message: string
  nodeId?: string
  /**
   * Span of the first mapping of `nodeId`; missing if the id has none.
   */
  position?: SourceSpan
}

interface AgentflowOptions extends FlowModelOptions {
  /** The parsed text (`source`), and the number of lines before it in the original text (`lineOffset`). */
  source: string
  lineOffset: number
}

type Metadata = Record<string, unknown>

/** Metadata keys that the diagram interprets itself. All other keys are custom metadata. */
const RESERVED_KEYS = new Set([
  ...['shape', 'view', 'icon', 'img', 'form', 'pos', 'w', 'h', 'class', 'style', 'labelType'],
])

/** The content of an agent flow, without its appearance. */
export interface AgentflowSummary {
  vertices: {
    id: string
    label?: string
    shape?: string
    vertexKind: AgentflowNodeKind
    metadata?: Metadata
  }[]
  edges: {
    start: string
    end: string
    id?: string
    label?: string
    type?: string
    stroke?: string
    edgeSemantic?: string
    length?: number
    /**
     * Holds all keys, reserved ones included; the other elements show only their custom metadata.
     */
    metadata?: Metadata
  }[]
  subGraphs: {
    id: string
    nodes: string[]
    type: 'flow'
    title: string
    direction?: string
    metadata?: Metadata
  }[]
  connectors: { id: string; title?: string; metadata?: Metadata }[]
  diagnostics: AgentflowDiagnostic[]
  direction?: string
}

/**
 * Flows, connectors, links and vertices are looked up by id, and the add methods decide which of
 * them an id means. Connectors are kept in `nodes` as well, so code that goes through `nodes` has
 * to check `isConnector`.
 */
export class AgentflowModel extends FlowModel {
  readonly type = 'agentflow'
  /** The connectors by id. `nodes` contains them, too. */
  readonly connectors = new Map<string, FlowNode>()
  /** Ids of nodes that don't belong to any group, even if they are declared inside one. */
  readonly globalNodes = new Set<string>()
  readonly diagnostics: AgentflowDiagnostic[] = []
  private readonly emittedKeys = new Set<string>()
  readonly sourcePositions: ElementSourcePositions
  /**
   * Kept to turn the offset of bad metadata into a line and column for the error.
   */
  private readonly sourceText: string

  constructor(options: AgentflowOptions) {
    // The fields above are created only after this returns, so nothing that the base constructor
    // runs may use `globalNodes` or `connectors`.
    super(options)
    this.sourceText = options.source
    this.sourcePositions = new ElementSourcePositions(options.source, options.lineOffset)
  }

  get mappings(): SourceMapping[] {
    return this.sourcePositions.mappings
  }

  // ---- Vertices

  addVertex(id: string, label?: LabelText, shape?: string, props?: Record<string, string>): void {
    if (!this.canBeVertex(id)) return
    const node = this.findOrCreateVertex(id, label)
    // A later declaration with a shape replaces the earlier shape; one without leaves it alone.
    // Props are merged key by key.
    if (shape) node.type = shape
    if (props) node.props = { ...node.props, ...props }
  }

  addStyles(id: string, styles: readonly string[]): void {
    if (!this.canBeVertex(id)) return
    const node = this.findOrCreateVertex(id, undefined)
    for (const style of styles) node.styles.push(style)
  }

  /** Adds metadata to the group, connector, link or vertex with this id. */
  addMetadata(id: string, metadataText: string, range: SourceOffsetRange): void {
    if (!id.trim()) return
    // Parsed before the owner is looked up, so invalid YAML fails for groups and links as well as
    // for vertices.
    const metadata = this.parseMetadata(id, metadataText, range)
    // `shape` keeps the word as written for the check in `parseShapeName`, while the stored
    // metadata gets the translated name: "decision" is stored as "diamond".
    const { shape } = metadata
    if (typeof shape === 'string') metadata.shape = agentflowShapeForType(shape)
    // Groups come before connectors, and both before links and vertices. Connectors must be caught
    // here: they are in `nodes`, too, and would otherwise be treated as vertices and get a shape.
    const owner = this.subgraph(id) ?? this.connectors.get(id)
    if (owner) {
      owner.metadata = Object.assign(owner.metadata ?? createRecordWithoutPrototype(), metadata)
      return
    }
    const edge = this.edge(id)
    if (edge) {
      // Compared with undefined so that `animate: false` counts, too.
      if (metadata.animate !== undefined) edge.animate = metadata.animate
      if (metadata.animation !== undefined) edge.animation = metadata.animation
      if (metadata.curve !== undefined) edge.interpolate = configValueToText(metadata.curve)
      edge.metadata = Object.assign(edge.metadata ?? createRecordWithoutPrototype(), metadata)
      return
    }
    if (!this.canBeVertex(id)) return
    const node = this.findOrCreateVertex(id, undefined)
    // An unknown shape throws here, before the metadata is merged.
    if (shape) node.type = this.parseShapeName(shape, range)
    node.metadata = Object.assign(node.metadata ?? createRecordWithoutPrototype(), metadata)
    // An empty label keeps the text, and `labelType` is read only together with a label.
    if (metadata.label) {
      node.text = configValueToText(metadata.label)
      node.labelType = normalizeLabelType(metadata.labelType)
    }
  }

  /** The id "connectors" is reserved. */
  private canBeVertex(id: string): boolean {
    // Because of the last test, styles or metadata for a link's id don't create a vertex with the
    // same id.
    return id.trim() !== '' && id !== 'connectors' && !this.edge(id)
  }

  private parseMetadata(id: string, metadataText: string, range: SourceOffsetRange): Metadata {
    try {
      const data = parseAgentflowMetadata(metadataText)
      // Data that isn't a plain object counts as no metadata; only a failing parser leads to an
      // error.
      return isPlainObject(data) ? data : createRecordWithoutPrototype()
    } catch (error) {
      const reason = error instanceof Error ? error.message : configValueToText(error)
      const { line, column } = this.startLineAndColumn(range)
      const message = `Metadata of "${id}" is not valid YAML. ${reason} (${line}:${column})`
      throw new KivaError(message, 'syntax', { type: this.type, line, column })
    }
  }

  private parseShapeName(metadataShape: unknown, range: SourceOffsetRange): string {
    const shapeError = (name: string, hint = '') => {
      const { line, column } = this.startLineAndColumn(range)
      return new KivaError(`No such shape: ${name}.${hint}`, 'semantic', { type: this.type, line, column })
    }
    if (typeof metadataShape !== 'string') throw shapeError(JSON.stringify(metadataShape))
    // Tested before the translation because translated names may have capitals: "task" becomes
    // "roundedRect", but "roundedRect" itself is refused in metadata.
    if (metadataShape !== metadataShape.toLowerCase() || metadataShape.includes('_'))
      throw shapeError(metadataShape, ' Shape names should be lowercase.')
    const shape = agentflowShapeForType(metadataShape)
    if (!isAgentflowShapeName(shape)) throw shapeError(shape)
    return shape
  }

  private startLineAndColumn({ start }: SourceOffsetRange): { line: number; column: number } {
    return locateSourcePosition(this.sourceText, start)
  }

  // ---- Flows, connectors and global nodes

  /** Adds a flow. Without a title, a new flow gets its id as title, and an existing flow keeps its title. */
  override addSubGraph(
    idText: LabelText | undefined,
    items: readonly SubgraphMembersOrDirection[],
    title: LabelText | undefined,
  ): string {
    // A new flow with the id "a" and no title is passed on with a copy of the id as title. For an
    // existing flow the missing title stays missing, so that `updateRedeclaredSubgraph` keeps the
    // old one.
    const isNamed = !idText || title?.text || this.subgraph(idText.text.trim())
    return super.addSubGraph(idText, items, isNamed ? title : { ...idText })
  }

  protected override updateRedeclaredSubgraph(
    group: FlowSubgraph,
    title: string,
    dir: string | undefined,
  ): void {
    // An empty title or a missing direction leaves the earlier value, so a flow can be opened
    // again just by its id.
    if (title) group.title = title
    if (dir !== undefined) group.dir = dir
  }

  protected override canJoinSubgraph(id: string): boolean {
    // Keeps global nodes out of groups declared after them; `addGlobal` takes them out of earlier
    // ones.
    return super.canJoinSubgraph(id) && !this.globalNodes.has(id)
  }

  /** Removes nodes from their groups. Groups that are declared later can't contain them either. */
  addGlobal(itemsOutsideSubgraphs: readonly SubgraphMembersOrDirection[]): void {
    const ids = itemsOutsideSubgraphs.flatMap(item => {
      if (typeof item === 'string') return [item.trim()]
      // An item is an id, a direction or a list of ids; directions are skipped.
      return 'dir' in item ? [] : item.map(id => id.trim())
    })
    let hasMoved = false
    for (const id of ids) {
      if (!id) continue
      this.globalNodes.add(id)
      // `delete` tells whether the id was a member. If none was, the groups need no filtering,
      // which relies on `members` knowing every id in a group's `nodes`.
      if (this.members.delete(id)) hasMoved = true
    }
    if (!hasMoved) return
    for (const group of this.subgraphs) group.nodes = group.nodes.filter(id => !this.globalNodes.has(id))
  }

  /** Returns the connector's id. If a connector with this id already exists, only its title is updated. */
  addConnector(idToken: LabelText, title: LabelText | undefined): string {
    const id = idToken.text.trim()
    if (!id) return ''
    const text = title?.text.trim() ?? ''
    const existing = this.connectors.get(id)
    if (existing) {
      if (text) existing.text = text
      return id
    }
    const connector: FlowNode = {
      id,
      text: text || id,
      labelType: 'text',
      styles: [],
      classes: [],
      isConnector: true,
    }
    this.connectors.set(id, connector)
    // Both maps hold the same object, so a title updated through `connectors` also changes in
    // `nodes`. A vertex stored under this id is replaced.
    this.nodes.set(id, connector)
    return id
  }

  // ---- Diagnostics and summary

  /** Adds a diagnostic. Ignores duplicates, because the same problems are found again whenever the diagram is drawn. */
  emit(code: string, severity: AgentflowDiagnostic['severity'], message: string, nodeId: string): void {
    // The separator keeps the parts apart, so that different ids and messages can't run together
    // into the same key.
    const key = `${code}\0${nodeId}\0${message}`
    if (this.emittedKeys.has(key)) return
    this.emittedKeys.add(key)
    const position = this.sourcePositions.sourceSpanOf(nodeId)
    this.diagnostics.push({ id: code, severity, message, nodeId, ...(position && { position }) })
  }

  /**
   * Flows, connectors and vertices go to separate lists, with empty optional fields mostly left
   * out. Lists are new except `diagnostics`, which is the model's own: problems that
   * `agentflowGraphOf` finds are in it only once that has run, and then also in summaries made
   * earlier.
   */
  semanticModel(): AgentflowSummary {
    const nodes = [...this.nodes.values()].filter(({ id }) => !this.subgraph(id))
    return {
      vertices: nodes
        .filter(({ isConnector }) => !isConnector)
        .map(node => ({
          id: node.id,
          ...(node.text && { label: node.text }),
          ...(node.type && { shape: agentflowShapeForType(node.type) }),
          vertexKind: vertexKind(node),
          ...customNodeMetadata(node.metadata),
        })),
      edges: this.edges.map(({ start, end, id, text, type, stroke, edgeSemantic, length, metadata }) => ({
        start,
        end,
        id,
        ...(text && { label: text }),
        type,
        stroke,
        ...(edgeSemantic && { edgeSemantic }),
        ...(length !== undefined && { length }),
        ...(metadata && Object.keys(metadata).length > 0 && { metadata: { ...metadata } }),
      })),
      subGraphs: this.subgraphs.map(({ id, nodes: members, title, dir, metadata }) => ({
        id,
        nodes: [...members],
        type: 'flow',
        title,
        ...(dir !== undefined && { direction: dir }),
        ...customNodeMetadata(metadata),
      })),
      connectors: nodes
        .filter(({ isConnector }) => isConnector)
        .map(({ id, text, metadata }) => ({
          id,
          ...(text !== id && { title: text }),
          ...customNodeMetadata(metadata),
        })),
      diagnostics: this.diagnostics,
      ...(this.direction !== undefined && { direction: this.direction }),
    }
  }
}

/**
 * Returns an object to spread, without `metadata` if nothing custom is left. `{ shape: "hex",
 * owner: "ops" }` gives `{ metadata: { owner: "ops" } }`, and `{ shape: "hex" }` gives `{}`.
 */
function customNodeMetadata(metadata: Metadata | undefined): { metadata?: Metadata } {
  const customEntries = Object.entries(metadata ?? {}).filter(([key]) => !RESERVED_KEYS.has(key))
  return customEntries.length > 0 ? { metadata: Object.fromEntries(customEntries) } : {}
}
