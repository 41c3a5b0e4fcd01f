// The states and transitions that are drawn: every state once, however often the text names it.
import { KivaError } from '../../contract/error.ts'
import { sharedTexts } from '../../reading/sharedTexts.ts'
import { shortDeclarations } from '../../svg/style.ts'
import { docDirection, type StateDocument, type StateNote, type StateStatement } from './tree.ts'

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
type StatesTable = ReadonlyMap<string, { classes: readonly string[]; styles: readonly string[] }>
type ClassTable = ReadonlyMap<string, { styles: readonly string[] }>

interface Frame {
  /** The composite state or region around the document. */
  around: StateStatement | undefined
  document: StateDocument
  next: number
  /** Every second level. */
  isAlternate: boolean
}

export function stateToGraph(document: StateDocument, states: StatesTable, classes: ClassTable): StateGraph {
  const builder = new GraphBuilder(states, classes)
  const frames: Frame[] = [{ around: undefined, document, next: 0, isAlternate: true }]
  for (let frame = frames.at(-1); frame; frame = frames.at(-1)) {
    const entry = frame.document[frame.next++]
    if (entry === undefined) frames.pop()
    else if (typeof entry === 'string') continue
    else if (entry.stmt === 'state') {
      builder.visit(entry, frame)
      if (entry.doc)
        frames.push({ around: entry, document: entry.doc, next: 0, isAlternate: !frame.isAlternate })
    } else if (entry.stmt === 'relation') {
      builder.visit(entry.state1, frame)
      builder.visit(entry.state2, frame)
      builder.join(entry.state1.id, entry.state2.id, entry.description ?? '')
    }
  }
  return builder.finish()
}

/** What the text has said of a state so far. */
interface Template {
  node: StateGraphNode
  /** Those of its node, which grow. */
  lines: string[]
  /** Its label is a description, not its id. */
  isDescribed: boolean
}

/** What the language's own closing tags would be called. */
const NO_STATE = new Set(['', '</join></fork>', '</choice>'])

class GraphBuilder {
  private readonly states: StatesTable
  private readonly shared = sharedTexts()
  private readonly compile: (cssClasses: string) => readonly string[]
  private readonly templates = new Map<string, Template>()
  private readonly nodes = new Map<string, StateGraphNode>()
  private readonly edges: StateGraphEdge[] = []
  /** Of transitions and notes together. */
  private count = 0

  constructor(states: StatesTable, classes: ClassTable) {
    this.states = states
    this.compile = classCompiler(classes)
  }

  visit(statement: StateStatement, { around, isAlternate }: Frame): void {
    const { id, type, description, doc, note } = statement
    if (id === 'root') return
    let template = this.templates.get(id)
    if (!template) {
      template = this.createTemplate(statement)
      this.templates.set(id, template)
    }
    const { node } = template
    // Many declare it below the transitions that lead there.
    const isMark = type === 'fork' || type === 'join' || type === 'choice'
    if (isMark && !template.isDescribed && !node.isGroup) node.shape = type
    if (description) describe(template, [description].flat())
    if (doc && !node.isGroup) {
      const classes = `${node.cssClasses} statediagram-cluster ${isAlternate ? 'statediagram-cluster-alt' : ''}`
      Object.assign(node, {
        type: 'group',
        isGroup: true,
        dir: docDirection(doc),
        shape: statement.type === 'divider' ? 'divider' : 'roundedWithTitle',
        ...this.classesOf(classes),
      })
    }
    if (around) node.parentId = around.id
    if (note) this.addNote(node, note)
    this.put(node)
  }

  join(start: string, end: string, label: string): void {
    this.edges.push({ id: `edge${this.count++}`, start, end, label, classes: 'transition' })
  }

  finish(): StateGraph {
    const nodes = [...this.nodes.values()]
    const wrong = nodes.find(({ isGroup, description }) => isGroup && description.length > 0)
    if (wrong) {
      const message = `Group nodes can only have label. Remove the additional description for node [${wrong.id}]`
      throw new KivaError(message, 'semantic', { type: 'state' })
    }
    return { nodes, edges: this.edges }
  }

  private createTemplate({ id, type, start }: StateStatement): Template {
    const record = this.states.get(id)
    const lines: string[] = []
    const shape = type === 'default' ? 'rect' : type
    const pseudoState = start ? 'stateStart' : 'stateEnd'
    const node = {
      id,
      shape: start === undefined ? shape : pseudoState,
      label: type === 'divider' ? '' : id,
      description: lines,
      ...this.classesOf(`${record?.classes.join(' ') ?? ''} statediagram-state`),
      cssStyles: record?.styles ?? [],
      isGroup: false,
    }
    return { node, lines, isDescribed: false }
  }

  private classesOf(written: string): Pick<StateGraphNode, 'cssClasses' | 'cssCompiledStyles'> {
    const cssClasses = this.shared(written)
    return { cssClasses, cssCompiledStyles: this.compile(cssClasses) }
  }

  /** The group around a note and its state isn't drawn, but holds them together. */
  private addNote(
    { id, cssClasses, cssCompiledStyles }: StateGraphNode,
    { position, text }: StateNote,
  ): void {
    const group = `${id}----parent`
    const noteId = `${id}----note-${this.count++}`
    const shared = { label: text, description: [], cssStyles: [], position }
    this.put({
      ...shared,
      id: group,
      shape: 'noteGroup',
      cssClasses,
      cssCompiledStyles,
      type: 'group',
      isGroup: true,
    })
    this.put({
      ...shared,
      ...this.classesOf('statediagram-note'),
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
  private put(node: StateGraphNode): void {
    if (NO_STATE.has(node.id)) return
    const known = this.nodes.get(node.id)
    if (!known) this.nodes.set(node.id, node)
    else if (known !== node) Object.assign(known, node)
  }
}

/** The first description takes the place of the id, the others stand below it. */
function describe(template: Template, added: readonly string[]): void {
  const { node, lines } = template
  for (const text of added) {
    if (template.isDescribed) lines.push(text)
    else node.label = text
    template.isDescribed = true
  }
  if (lines.length > 0) node.shape = 'rectWithTitle'
  else node.shape = node.isGroup ? 'roundedWithTitle' : 'rect'
}

/** Nodes with the same classes share what these declare. */
function classCompiler(classes: ClassTable): (cssClasses: string) => readonly string[] {
  const known = new Map<string, readonly string[]>()
  const declared = new Map([...classes].map(([name, { styles }]) => [name, shortDeclarations(styles)]))
  return cssClasses => {
    let styles = known.get(cssClasses)
    if (!styles) {
      styles = shortDeclarations(cssClasses.split(' ').flatMap(name => declared.get(name) ?? []))
      known.set(cssClasses, styles)
    }
    return styles
  }
}
