// The model of a block diagram, built from its statements: nested blocks, the edges between them, and styles.
import { KivaError } from '../../contract/diagramError.ts'
import type {
  BlockDeclaration,
  BlockDiagramEdge,
  BlockDiagramNode,
  BlockDiagramStatement,
} from './blockDiagramElements.ts'

const MAX_SPACES = 100_000

export interface BlockStyleClass {
  id: string
  styles: string[]
  /** The declarations of colors, with `color` as `fill`. The drawing doesn't use them. */
  textStyles: string[]
}

/** A list of statements that is still being applied, and the block that contains them. */
interface OpenStatementList {
  statements: readonly BlockDiagramStatement[]
  nextIndex: number
  parent: BlockDiagramNode
}

export class BlockModel {
  readonly type = 'block'
  readonly title?: string
  readonly root: BlockDiagramNode = { id: 'root', label: '', type: 'composite', children: [], columns: -1 }
  readonly edges: BlockDiagramEdge[] = []
  readonly classes = new Map<string, BlockStyleClass>()
  /** Also contains blocks that so far are only mentioned in class or style statements. */
  readonly byId = new Map<string, BlockDiagramNode>()
  /** Ids of the blocks that so far are only mentioned in class or style statements. */
  private readonly pending = new Set<string>()
  /** Number of edges from one block to another, by "start-end". Makes the ids of parallel edges unique. */
  private readonly edgeCount = new Map<string, number>()
  /** Number of generated ids, colored composites and spaces so far. */
  private ids = 0
  private colors = 0
  private spaces = 0

  constructor(title?: string) {
    if (title) this.title = title
  }

  get blocks(): readonly BlockDiagramNode[] {
    return this.root.children
  }

  generateId(): string {
    return `id-${++this.ids}`
  }

  /**
   * Applies all statements to the model. Doesn't use recursion, because a text may contain thousands of nested blocks.
   */
  setHierarchy(nestedStatements: readonly BlockDiagramStatement[]): void {
    const levels: OpenStatementList[] = [{ statements: nestedStatements, nextIndex: 0, parent: this.root }]
    for (let level = levels.at(-1); level; level = levels.at(-1)) {
      const statement = level.statements[level.nextIndex++]
      if (!statement) levels.pop()
      else if (statement.kind === 'block') {
        const record = this.addBlock(statement.block, level.parent)
        if (statement.inside) levels.push({ statements: statement.inside, nextIndex: 0, parent: record })
      } else this.applyStatement(statement, level.parent)
    }
  }

  private applyStatement(
    statement: Exclude<BlockDiagramStatement, { kind: 'block' }>,
    parent: BlockDiagramNode,
  ): void {
    switch (statement.kind) {
      case 'columns':
        parent.columns = statement.columns
        break
      case 'edge':
        this.addEdge(statement.edge)
        break
      case 'classDef':
        this.addStyleClass(statement.id, statement.css)
        break
      case 'class':
        this.setCssClass(statement.ids, statement.className)
        break
      case 'style':
        if (statement.styles) this.named(statement.id).styles = statement.styles.split(',')
    }
  }

  private addEdge(edge: BlockDiagramEdge): void {
    const count = (this.edgeCount.get(edge.id) ?? 0) + 1
    this.edgeCount.set(edge.id, count)
    this.edges.push({ ...edge, id: `${count}-${edge.id}` })
  }

  /** Adds or updates a block. Returns the record to which the blocks inside it are added. */
  private addBlock(declaration: BlockDeclaration, parent: BlockDiagramNode): BlockDiagramNode {
    const id = declaration.id || this.generateId()
    const label = declaration.label || (declaration.type === 'composite' ? '' : id)
    const existing = this.byId.get(id)
    if (existing && !this.pending.has(id)) return this.updateBlock(existing, { ...declaration, id, label })
    const record: BlockDiagramNode = { ...declaration, id, label, children: [] }
    if (existing) {
      this.pending.delete(id)
      if (existing.classes) record.classes = existing.classes
      if (existing.styles) record.styles = existing.styles
    }
    if (record.type === 'composite') record.colorIndex = this.colors++
    this.byId.set(id, record)
    if (record.type === 'space') this.addSpacerBlocks(record, parent)
    else parent.children.push(record)
    return record
  }

  /**
   * Updates a block that is mentioned again, without losing anything in the text. A composite keeps its children and
   * its name, and later mentions only add to it.
   */
  private updateBlock(
    existing: BlockDiagramNode,
    declaration: BlockDeclaration & { id: string; label: string },
  ): BlockDiagramNode {
    const { id, label, type, widthInColumns, directions } = declaration
    const isNamed = existing.label !== '' && existing.label !== id
    if (type === 'composite') {
      existing.colorIndex ??= this.colors++
      if (existing.type !== 'composite' && widthInColumns !== undefined)
        existing.widthInColumns = widthInColumns
      if (label || !isNamed) existing.label = label
    } else if (label !== id) existing.label = label
    if (type !== 'na' && existing.type !== 'composite') existing.type = type
    if (directions) existing.directions = directions
    return existing
  }

  private addSpacerBlocks(spacer: BlockDiagramNode, parent: BlockDiagramNode): void {
    const count = spacer.width ?? 1
    if (count > MAX_SPACES - this.spaces)
      throw new KivaError(`A block diagram can hold at most ${MAX_SPACES} space blocks.`, 'limit', {
        type: 'block',
      })
    this.spaces += count
    for (let index = 0; index < count; index++) {
      const cell = { ...spacer, id: `${spacer.id}-${index}`, children: [] }
      this.byId.set(cell.id, cell)
      parent.children.push(cell)
    }
  }

  // ---- Styles. They may be declared before the blocks that they refer to.

  /** Returns the block with this id. Creates an empty one if the block hasn't been declared yet. */
  private named(existingOrNewId: string): BlockDiagramNode {
    let record = this.byId.get(existingOrNewId)
    if (!record) {
      record = { id: existingOrNewId, label: '', type: 'na', children: [] }
      this.byId.set(existingOrNewId, record)
      this.pending.add(existingOrNewId)
    }
    return record
  }

  private addStyleClass(className: string, css: string): void {
    const styleClass = this.classes.get(className) ?? { id: className, styles: [], textStyles: [] }
    this.classes.set(className, styleClass)
    for (const piece of css.split(',')) {
      const declaration = piece.replace(';', '').trim()
      if (piece.includes('color'))
        styleClass.textStyles.push(declaration.replace('fill', 'bgFill').replace('color', 'fill'))
      styleClass.styles.push(declaration)
    }
  }

  private setCssClass(commaSeparatedIds: string, className: string): void {
    for (const id of commaSeparatedIds.split(',')) {
      const record = this.named(id.trim())
      record.classes ??= []
      record.classes.push(className)
    }
  }
}
