// The tree of blocks, the edges between them and the styles, as the statements add them.
import { KivaError } from '../../contract/error.ts'
import type { BlockEdge, BlockRecord, BlockStatement, WrittenBlock } from './records.ts'

/**
 * Limits the sum over the whole diagram, because a few characters such as "space:99999" can ask
 * for a huge number of cells.
 */
const MOST_SPACES = 100_000

export interface StyleClass {
  id: string
  styles: string[]
  textStyles: string[]
}

/** Statements still to be read, and the block that they stand in. */
interface Level {
  /**
   * `next` is the index of the first statement not yet read, so a list goes on at the right place
   * after a nested one is done.
   */
  statements: readonly BlockStatement[]
  next: number
  parent: BlockRecord
}

export class BlockModel {
  readonly type = 'block'
  readonly title?: string
  readonly root: BlockRecord = { id: 'root', label: '', type: 'composite', children: [], columns: -1 }
  readonly edges: BlockEdge[] = []
  readonly classes = new Map<string, StyleClass>()
  /** Also those that only a class or a style names so far. */
  readonly byId = new Map<string, BlockRecord>()
  /**
   * Ids that a class or style statement named before any block did. Without this set, addBlock
   * would take the later block for a repetition and never put it into the tree.
   */
  private readonly pending = new Set<string>()
  private readonly edgeCount = new Map<string, number>()
  /**
   * The parser and addBlock both draw from this counter, so their generated ids can't collide with
   * each other.
   */
  private ids = 0
  private colors = 0
  private spaces = 0

  constructor(title?: string) {
    if (title) this.title = title
  }

  get blocks(): readonly BlockRecord[] {
    return this.root.children
  }

  generateId(): string {
    return `id-${++this.ids}`
  }

  /** Without recursion: a text may nest as deep as it is long. */
  setHierarchy(statements: readonly BlockStatement[]): void {
    // The last level is the one being read. A composite puts its content on top, an exhausted list
    // is removed, and the loop ends when the root's list is gone.
    const levels: Level[] = [{ statements, next: 0, parent: this.root }]
    for (let level = levels.at(-1); level; level = levels.at(-1)) {
      const statement = level.statements[level.next++]
      if (!statement) levels.pop()
      else if (statement.kind === 'block') {
        // For a repeated id this is the existing record, so "block:a x end block:a y end" collects
        // x and y in the same block.
        const record = this.addBlock(statement.block, level.parent)
        if (statement.inside) levels.push({ statements: statement.inside, next: 0, parent: record })
      } else this.apply(statement, level.parent)
    }
  }

  private apply(statement: Exclude<BlockStatement, { kind: 'block' }>, parent: BlockRecord): void {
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

  /**
   * Numbers the edges of each pair of blocks separately: "a --> b" written twice gives "1-a-b" and
   * "2-a-b", which keeps the ids distinct.
   */
  private addEdge(edge: BlockEdge): void {
    const count = (this.edgeCount.get(edge.id) ?? 0) + 1
    this.edgeCount.set(edge.id, count)
    this.edges.push({ ...edge, id: `${count}-${edge.id}` })
  }

  /** The block that holds what is written inside this one. */
  private addBlock(written: WrittenBlock, parent: BlockRecord): BlockRecord {
    const id = written.id || this.generateId()
    // A composite without a label stays unnamed, while other blocks show their id.
    const label = written.label || (written.type === 'composite' ? '' : id)
    const known = this.byId.get(id)
    if (known && !this.pending.has(id)) return this.repeat(known, { ...written, id, label })
    const record: BlockRecord = { ...written, id, label, children: [] }
    if (known) {
      // The placeholder made by a style statement is replaced by a full record, so what it has
      // collected must be carried over.
      this.pending.delete(id)
      if (known.classes) record.classes = known.classes
      if (known.styles) record.styles = known.styles
    }
    if (record.type === 'composite') record.colorIndex = this.colors++
    this.byId.set(id, record)
    // A space record isn't placed itself; only the cells made from it become children.
    if (record.type === 'space') this.addSpaces(record, parent)
    else parent.children.push(record)
    return record
  }

  /**
   * A later mention may say more about a block. One that holds others keeps them and its name, and takes what any
   * mention adds: nothing that was written is lost.
   */
  private repeat(known: BlockRecord, written: WrittenBlock & { id: string; label: string }): BlockRecord {
    const { id, label, type, widthInColumns, directions } = written
    // An empty label, or one equal to the id, means that no name has been written so far. After
    // `a["Name"]`, opening "block:a" therefore keeps "Name".
    const isNamed = known.label !== '' && known.label !== id
    if (type === 'composite') {
      known.colorIndex ??= this.colors++
      // This has to run before the type changes below, since it relies on the type from before
      // this mention. The width of a block that is already a composite stays as it is.
      if (known.type !== 'composite' && widthInColumns !== undefined) known.widthInColumns = widthInColumns
      if (label || !isNamed) known.label = label
    } else if (label !== id) known.label = label
    // "na" comes from a mention without brackets and says nothing about the shape. A composite
    // never turns back into a simple block.
    if (type !== 'na' && known.type !== 'composite') known.type = type
    if (directions) known.directions = directions
    return known
  }

  private addSpaces(space: BlockRecord, parent: BlockRecord): void {
    const count = space.width ?? 1
    // Tested before any cell is made. With "space:100000 space" the first statement just fits, and
    // the second finds no space left and throws.
    if (count > MOST_SPACES - this.spaces)
      throw new KivaError(`A block diagram can hold at most ${MOST_SPACES} space blocks.`, 'limit', {
        type: 'block',
      })
    this.spaces += count
    for (let index = 0; index < count; index++) {
      const cell = { ...space, id: `${space.id}-${index}`, children: [] }
      this.byId.set(cell.id, cell)
      parent.children.push(cell)
    }
  }

  // ---- Styles. They may stand before the blocks that they name.

  private named(id: string): BlockRecord {
    let record = this.byId.get(id)
    if (!record) {
      record = { id, label: '', type: 'na', children: [] }
      this.byId.set(id, record)
      this.pending.add(id)
    }
    return record
  }

  private addStyleClass(id: string, css: string): void {
    // A second definition of the same class adds to the first one.
    const styleClass = this.classes.get(id) ?? { id, styles: [], textStyles: [] }
    this.classes.set(id, styleClass)
    for (const piece of css.split(',')) {
      const declaration = piece.replace(';', '').trim()
      if (piece.includes('color'))
        styleClass.textStyles.push(declaration.replace('fill', 'bgFill').replace('color', 'fill'))
      styleClass.styles.push(declaration)
    }
  }

  private setCssClass(ids: string, className: string): void {
    for (const id of ids.split(',')) {
      const record = this.named(id.trim())
      record.classes ??= []
      record.classes.push(className)
    }
  }
}
