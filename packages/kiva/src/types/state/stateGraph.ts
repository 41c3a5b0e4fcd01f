// The states and transitions that are drawn: every state once, however often the text names it.
import { KivaError } from '../../contract/error.ts'
import { createStringPool } from '../../reading/stringPool.ts'
import { compactLongDeclarationList } from '../../svg/style.ts'
import { docDirection, type StateDocument, type StateNote, type StateStatement } from './stateStatements.ts'

export interface StateGraphNode {
  id: string
  /** Nothing for a state that only a note names. */
  shape?: string
  label: string
  /** The lines below the label. */
  description: readonly string[]
  cssClasses: string
  /** What its style classes declare, and what it declares itself. Nodes share these lists. */
  cssCompiledStyles: readonly string[]
  cssStyles: readonly string[]
  type?: 'group' | 'node'
  isGroup: boolean
  /** Of a group. */
  dir?: string
  parentId?: string
  /** The state that a note belongs to. */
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

/** What style classes and style statements say, by state and by class. */
type StyledStates = ReadonlyMap<string, { classes: readonly string[]; styles: readonly string[] }>
type StyleClasses = ReadonlyMap<string, { styles: readonly string[] }>

interface OpenDocument {
  /** The composite state or region around the document. */
  parent: StateStatement | undefined
  document: StateDocument
  nextIndex: number
  /** Every second level. */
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

/** What the text has said of a state so far. */
interface PartialNode {
  node: StateGraphNode
  /** Those of its node, which grow. */
  lines: string[]
  /** Its label is a description, not its id. */
  isDescribed: boolean
}

/** What the language's own closing tags would be called. */
const IGNORED_IDS = new Set(['', '</join></fork>', '</choice>'])

class StateGraphBuilder {
  private readonly states: StyledStates
  private readonly internString = createStringPool()
  private readonly resolveClassStyles: (cssClasses: string) => readonly string[]
  private readonly partialNodes = new Map<string, PartialNode>()
  private readonly nodes = new Map<string, StateGraphNode>()
  private readonly edges: StateGraphEdge[] = []
  /** Of transitions and notes together. */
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
    // Many declare it below the transitions that lead there.
    const isPseudoState = type === 'fork' || type === 'join' || type === 'choice'
    if (isPseudoState && !partialNode.isDescribed && !node.isGroup) node.shape = type
    if (description) addDescriptions(partialNode, [description].flat())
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

  /** The group around a note and its state isn't drawn, but holds them together. */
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

  /** What is there already keeps its place. */
  private addNode(node: StateGraphNode): void {
    if (IGNORED_IDS.has(node.id)) return
    const existing = this.nodes.get(node.id)
    if (!existing) this.nodes.set(node.id, node)
    else if (existing !== node) Object.assign(existing, node)
  }
}

/** The first description takes the place of the id, the others stand below it. */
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

/** Nodes with the same classes share what these declare. */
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
