// Creates the graph of states and transitions that is drawn. Each state occurs only once, even if several statements
// mention it.
import { KivaError } from '../../contract/diagramError.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { compactLongDeclarationList } from '../../svg/shapeAndTextStyles.ts'
import {
  docDirection,
  type StateDocument,
  type StateNote,
  type StateStatement,
} from './stateDiagramStatements.ts'

export interface StateGraphNode {
  id: string
  /** Undefined for a state that is only mentioned by a note. */
  shape?: string
  label: string
  /** Lines below the label. */
  description: readonly string[]
  cssClasses: string
  /**
   * `cssCompiledStyles` contains the declarations of the node's style classes, `cssStyles` the node's own declarations.
   * Nodes share these lists, so they must not be modified.
   */
  cssCompiledStyles: readonly string[]
  cssStyles: readonly string[]
  type?: 'group' | 'node'
  isGroup: boolean
  /** Direction of a group's content. */
  dir?: string
  parentId?: string
  /** Id of the state to which a note belongs. */
  noteFor?: string
  position?: string
}

export interface StateGraphEdge {
  id: string
  start: string
  end: string
  label: string
  classes: 'transition' | 'transition note-edge'
  pattern?: 'dashed'
}

export interface StateGraph {
  nodes: StateGraphNode[]
  edges: StateGraphEdge[]
}

/**
 * `StyledStates` maps the id of a state to the style classes and styles that statements assign to it. `StyleClasses`
 * maps the name of a class to its styles.
 */
type StyledStates = ReadonlyMap<string, { classes: readonly string[]; styles: readonly string[] }>
type StyleClasses = ReadonlyMap<string, { styles: readonly string[] }>

interface OpenDocument {
  /** The composite state or region whose statements are in `document`. Undefined for the diagram itself. */
  parent: StateStatement | undefined
  document: StateDocument
  nextIndex: number
  /** True for every second nesting level. Composite states at these levels get the class `statediagram-cluster-alt`. */
  isAlternate: boolean
}

export function stateToGraph(
  document: StateDocument,
  states: StyledStates,
  classes: StyleClasses,
): StateGraph {
  const builder = new StateGraphBuilder(states, classes)
  const openDocuments: OpenDocument[] = [{ parent: undefined, document, nextIndex: 0, isAlternate: true }]
  for (let current = openDocuments.at(-1); current; current = openDocuments.at(-1)) {
    const entry = current.document[current.nextIndex++]
    if (entry === undefined) openDocuments.pop()
    else if (typeof entry === 'string') continue
    else if (entry.stmt === 'state') {
      builder.addState(entry, current)
      if (entry.doc)
        openDocuments.push({
          parent: entry,
          document: entry.doc,
          nextIndex: 0,
          isAlternate: !current.isAlternate,
        })
    } else if (entry.stmt === 'relation') {
      builder.addState(entry.state1, current)
      builder.addState(entry.state2, current)
      builder.addTransition(entry.state1.id, entry.state2.id, entry.description ?? '')
    }
  }
  return builder.build()
}

/** A node that is still being built, because later statements can add to it. */
interface PartialNode {
  node: StateGraphNode
  /** The same list as `node.description`, but writable. */
  lines: string[]
  /** Whether the label is a description instead of the id. */
  isDescribed: boolean
}

/** Ids that don't create a state: the empty id, and texts that look like closing tags. */
const IGNORED_IDS = new Set(['', '</join></fork>', '</choice>'])

class StateGraphBuilder {
  private readonly states: StyledStates
  private readonly internString = createStringPool()
  private readonly resolveClassStyles: (cssClasses: string) => readonly string[]
  private readonly partialNodes = new Map<string, PartialNode>()
  private readonly nodes = new Map<string, StateGraphNode>()
  private readonly edges: StateGraphEdge[] = []
  /** Number of transitions and notes so far. It is part of their ids. */
  private edgeCount = 0

  constructor(states: StyledStates, classes: StyleClasses) {
    this.states = states
    this.resolveClassStyles = createClassStyleResolver(classes)
  }

  addState(statement: StateStatement, { parent: enclosing, isAlternate }: OpenDocument): void {
    const { id, type, description, doc, note } = statement
    if (id === 'root') return
    let partialNode = this.partialNodes.get(id)
    if (!partialNode) {
      partialNode = this.createPartialNode(statement)
      this.partialNodes.set(id, partialNode)
    }
    const { node } = partialNode
    // A fork, join or choice is often declared only after the transitions that lead to it, so change the shape of the
    // existing node.
    const isPseudoState = type === 'fork' || type === 'join' || type === 'choice'
    if (isPseudoState && !partialNode.isDescribed && !node.isGroup) node.shape = type
    if (description) addDescriptions(partialNode, [description].flat())
    // A choice that is declared together with its description is a diamond with that text.
    if (description && type === 'choice' && node.shape === 'rect') node.shape = type
    if (doc && !node.isGroup) {
      const classes = `${node.cssClasses} statediagram-cluster ${isAlternate ? 'statediagram-cluster-alt' : ''}`
      Object.assign(node, {
        type: 'group',
        isGroup: true,
        dir: docDirection(doc),
        shape: statement.type === 'divider' ? 'divider' : 'roundedWithTitle',
        ...this.withClassStyles(classes),
      })
    }
    if (enclosing) node.parentId = enclosing.id
    if (note) this.addNote(node, note)
    this.addNode(node)
  }

  addTransition(start: string, end: string, label: string): void {
    this.edges.push({ id: `edge${this.edgeCount++}`, start, end, label, classes: 'transition' })
  }

  build(): StateGraph {
    const nodes = [...this.nodes.values()]
    const describedGroup = nodes.find(({ isGroup, description }) => isGroup && description.length > 0)
    if (describedGroup) {
      const message = `Group nodes can only have label. Remove the additional description for node [${describedGroup.id}]`
      throw new KivaError(message, 'semantic', { type: 'state' })
    }
    return { nodes, edges: this.edges }
  }

  private createPartialNode({ id, type, start }: StateStatement): PartialNode {
    const record = this.states.get(id)
    const lines: string[] = []
    const shape = type === 'default' ? 'rect' : type
    const pseudoState = start ? 'stateStart' : 'stateEnd'
    const node = {
      id,
      shape: start === undefined ? shape : pseudoState,
      label: type === 'divider' ? '' : id,
      description: lines,
      ...this.withClassStyles(`${record?.classes.join(' ') ?? ''} statediagram-state`),
      cssStyles: record?.styles ?? [],
      isGroup: false,
    }
    return { node, lines, isDescribed: false }
  }

  private withClassStyles(classNames: string): Pick<StateGraphNode, 'cssClasses' | 'cssCompiledStyles'> {
    const cssClasses = this.internString(classNames)
    return { cssClasses, cssCompiledStyles: this.resolveClassStyles(cssClasses) }
  }

  /** Adds a note, and an invisible group that contains it. */
  private addNote(
    { id, cssClasses, cssCompiledStyles }: StateGraphNode,
    { position, text }: StateNote,
  ): void {
    const group = `${id}----parent`
    const noteId = `${id}----note-${this.edgeCount++}`
    const shared = { label: text, description: [], cssStyles: [], position }
    this.addNode({
      ...shared,
      id: group,
      shape: 'noteGroup',
      cssClasses,
      cssCompiledStyles,
      type: 'group',
      isGroup: true,
    })
    this.addNode({
      ...shared,
      ...this.withClassStyles('statediagram-note'),
      id: noteId,
      shape: 'note',
      type: 'node',
      isGroup: false,
      parentId: group,
      noteFor: id,
    })
    const [start, end] = position.toLowerCase() === 'left of' ? [noteId, id] : [id, noteId]
    this.edges.push({
      id: `${start}-${end}`,
      start,
      end,
      label: '',
      classes: 'transition note-edge',
      pattern: 'dashed',
    })
  }

  /** Adds a node. If there already is a node with this id, updates that node, which keeps its place in the order. */
  private addNode(node: StateGraphNode): void {
    if (IGNORED_IDS.has(node.id)) return
    const existing = this.nodes.get(node.id)
    if (!existing) this.nodes.set(node.id, node)
    else if (existing !== node) Object.assign(existing, node)
  }
}

/** The first description replaces the id as label. All others are shown below it. */
function addDescriptions(partialNode: PartialNode, added: readonly string[]): void {
  const { node, lines } = partialNode
  for (const text of added) {
    if (partialNode.isDescribed) lines.push(text)
    else node.label = text
    partialNode.isDescribed = true
  }
  if (lines.length > 0) node.shape = 'rectWithTitle'
  else node.shape = node.isGroup ? 'roundedWithTitle' : 'rect'
}

/**
 * Returns a function that collects the declarations of all given classes. Nodes with the same classes share the result.
 */
function createClassStyleResolver(classes: StyleClasses): (cssClasses: string) => readonly string[] {
  const stylesByClasses = new Map<string, readonly string[]>()
  const declarationsByClass = new Map(
    [...classes].map(([name, { styles }]) => [name, compactLongDeclarationList(styles)]),
  )
  return cssClasses => {
    let styles = stylesByClasses.get(cssClasses)
    if (!styles) {
      styles = compactLongDeclarationList(
        cssClasses.split(' ').flatMap(name => declarationsByClass.get(name) ?? []),
      )
      stylesByClasses.set(cssClasses, styles)
    }
    return styles
  }
}
