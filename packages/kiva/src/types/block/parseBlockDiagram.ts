// Parses the statements of a block diagram into nested lists.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import type { BlockDeclaration, BlockDiagramStatement } from './blockDiagramElements.ts'
import { BlockModel } from './blockDiagramModel.ts'
import { type BlockDiagramToken, lexBlock } from './lexBlockDiagram.ts'
import {
  edgeStrToEdgeData,
  edgeStrToEdgeStartData,
  edgeStrToPattern,
  edgeStrToThickness,
  typeStr2Type,
} from './parseShapesAndArrowheads.ts'

const EXPECTED_STATEMENT =
  "'NODE_ID', 'COLUMNS', 'SPACE_BLOCK', 'BLOCK_DIAGRAM_KEY', 'id-block', 'classDef', 'class', 'style'"

/** A composite whose "end" hasn't been parsed yet, and the list of statements that contains it. */
interface OpenComposite {
  outerStatements: BlockDiagramStatement[]
  header: BlockDeclaration | undefined
}

/**
 * The model exists before the statements are read, because the reader takes generated ids from it.
 * The tree itself is built only after the whole text has been parsed.
 */
export function parseBlock(diagramText: string, title?: string): BlockModel {
  const model = new BlockModel(title)
  const cursor = new TokenCursor<BlockDiagramToken>('block', diagramText, lexBlock(diagramText))
  model.setHierarchy(new BlockReader(cursor, model).read())
  return model
}

/**
 * `statements` is the list of the innermost open composite, or the top-level list if none is open.
 * The lists around it wait in `openComposites`.
 */
class BlockReader {
  private readonly cursor: TokenCursor<BlockDiagramToken>
  private readonly model: BlockModel
  private statements: BlockDiagramStatement[] = []
  private readonly openComposites: OpenComposite[] = []

  constructor(cursor: TokenCursor<BlockDiagramToken>, model: BlockModel) {
    this.cursor = cursor
    this.model = model
  }

  read(): BlockDiagramStatement[] {
    const { cursor } = this
    cursor.expect('BLOCK_DIAGRAM_KEY')
    while (cursor.kind !== 'EOF') this.readStatement()
    // An open composite is reported before an empty list, so that the message for "block a" names
    // the missing "end".
    if (this.openComposites.length > 0) cursor.fail(`${EXPECTED_STATEMENT}, 'end'`)
    if (this.statements.length === 0) cursor.fail(EXPECTED_STATEMENT)
    return this.statements
  }

  private readStatement(): void {
    const { cursor, statements } = this
    switch (cursor.kind) {
      case 'style': {
        cursor.take()
        const id = cursor.expect('STYLE_ENTITY_IDS').trim()
        statements.push({ kind: 'style', id, styles: cursor.expect('STYLE_DEFINITION_DATA').trim() })
        break
      }
      case 'class': {
        cursor.take()
        const ids = cursor.expect('CLASSENTITY_IDS').trim()
        statements.push({ kind: 'class', ids, className: cursor.expect('STYLECLASS').trim() })
        break
      }
      case 'classDef': {
        cursor.take()
        const id = cursor.expect('CLASSDEF_ID').trim()
        statements.push({ kind: 'classDef', id, css: cursor.expect('CLASSDEF_STYLEOPTS').trim() })
        break
      }
      case 'COLUMNS':
        statements.push({ kind: 'columns', columns: Number(cursor.take()) })
        break
      case 'SPACE_BLOCK': {
        // `width` holds the number of cells, not a width in columns: the model makes three blocks
        // from "space:3".
        const block = { id: this.model.generateId(), type: 'space', width: Number(cursor.take()) }
        statements.push({ kind: 'block', block })
        break
      }
      case 'NODE_ID':
        // Added one by one, since spreading a very long chain into a single call could exceed the
        // engine's limit for arguments.
        for (const statement of this.readNodes()) statements.push(statement)
        break
      case 'BLOCK_DIAGRAM_KEY':
        cursor.take()
        this.openComposite(undefined)
        break
      case 'id-block': {
        cursor.take()
        const [header, ...others] = this.readNodes()
        // Use the header as the name of the composite only if it is a single block. In a chain such as "a --> b", it
        // would be unclear which block is meant.
        this.openComposite(
          header?.kind === 'block' && others.length === 0 ? header.block : { type: 'composite' },
        )
        break
      }
      case 'end':
        this.closeComposite()
        break
      default:
        this.failAtStatement()
    }
  }

  /**
   * With no statement in the current list, neither "end" nor the end of the text would be
   * accepted, so the message names neither.
   */
  private failAtStatement(): never {
    const isInside = this.openComposites.length > 0
    return this.cursor.fail(
      this.statements.length === 0
        ? EXPECTED_STATEMENT
        : `${EXPECTED_STATEMENT}, ${isInside ? "'end'" : "'EOF'"}`,
    )
  }

  /**
   * The composite enters the outer list only when it is closed. Nothing is added to that list in
   * the meantime, so the order of the text is kept.
   */
  private openComposite(header: BlockDeclaration | undefined): void {
    this.openComposites.push({ outerStatements: this.statements, header })
    this.statements = []
  }

  private closeComposite(): void {
    const closed = this.openComposites.at(-1)
    // Covers an "end" with nothing open as well as a composite without content, such as "block
    // end".
    if (!closed || this.statements.length === 0) this.cursor.fail(EXPECTED_STATEMENT)
    this.cursor.take()
    this.openComposites.pop()
    // Ids are given at "end", so an inner composite gets a lower number than the one around it. A
    // number is used up even if the header has its own id.
    const id = this.model.generateId()
    // The type comes last to override that of the header, which is "na" for a plain "block:a".
    const block = { ...(closed.header ?? { id }), type: 'composite' }
    closed.outerStatements.push({ kind: 'block', block, inside: this.statements })
    this.statements = closed.outerStatements
  }

  /** Reads one block, or several blocks and the links between them. */
  private readNodes(): BlockDiagramStatement[] {
    // A block that stands alone gets a width, 1 if no size is written. A chain instead yields its
    // first block, then an edge and a block for each link: "a --> b --> a" gives three blocks and
    // two edges, and the model merges the two mentions of "a".
    const { cursor } = this
    let block = this.readNode()
    const widthInColumns = cursor.kind === 'SIZE' ? Number(cursor.take()) : 1
    if (!this.isLink()) return [{ kind: 'block', block: { ...block, widthInColumns } }]
    const chain: BlockDiagramStatement[] = [{ kind: 'block', block }]
    while (this.isLink()) {
      let label = ''
      if (cursor.accept('START_LINK')) {
        // The quote arrives as LINK_LABEL and its content as STR. As empty strings give no STR, a
        // label between quotes can't be empty.
        cursor.expect('LINK_LABEL')
        label = cursor.expect('STR')
      }
      const link = cursor.expect('LINK')
      const end = this.readNode()
      // Line style and arrowheads come from the LINK token alone, so in a labelled link the part
      // after the label decides. The id may repeat here; the model puts a number before it.
      const edge = {
        id: `${block.id}-${end.id}`,
        type: 'edge' as const,
        start: block.id,
        end: end.id,
        label,
        thickness: edgeStrToThickness(link),
        pattern: edgeStrToPattern(link),
        arrowTypeStart: edgeStrToEdgeStartData(link),
        arrowTypeEnd: edgeStrToEdgeData(link),
        ...(end.directions && { directions: end.directions }),
      }
      chain.push({ kind: 'edge', edge }, { kind: 'block', block: end })
      block = end
    }
    return chain
  }

  private isLink(): boolean {
    return this.cursor.kind === 'LINK' || this.cursor.kind === 'START_LINK'
  }

  private readNode(): BlockDeclaration & { id: string } {
    const { cursor } = this
    const id = cursor.expect('NODE_ID')
    if (cursor.kind === 'NODE_DSTART') {
      const opening = cursor.take()
      const label = cursor.expect('STR')
      // Start and end are looked up as a pair, "([" and "])" as "([])". Pairs that aren't in the
      // table, such as "[" with ")", give "na" instead of an error.
      return { id, label, type: typeStr2Type(opening + cursor.expect('NODE_DEND')) }
    }
    if (!cursor.accept('BLOCK_ARROW_START')) return { id, type: typeStr2Type('') }
    const label = cursor.expect('STR')
    // At least one direction is required, so `a<["b"]>()` is rejected.
    const directions = [cursor.expect('DIR')]
    while (cursor.kind === 'DIR') directions.push(cursor.take())
    return { id, label, type: typeStr2Type(`<[${cursor.expect('BLOCK_ARROW_END')}`), directions }
  }
}
