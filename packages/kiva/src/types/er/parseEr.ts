// From the text of an entity relationship diagram to its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type Cardinality, type ErToken, lexEr, type RelationType } from './lexEr.ts'
import { type ErAttribute, ErModel, type SubgraphMember } from './model.ts'

const EXPECTED_STATEMENT =
  "'EOF', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'SUBGRAPH', 'direction_tb', 'direction_bt', 'direction_rl', 'direction_lr', 'CLASSDEF', 'CLASS', 'STYLE', 'UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE'"
const EXPECTED_NAME = "'UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE'"

const kinds = (...list: ErToken[]): ReadonlySet<ErToken> => new Set(list)
const NAME = kinds('UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE')
/**
 * Two kinds for the same thing: the lexer gives UNICODE_TEXT after "class", but STYLE_TEXT after
 * "style" and "classDef".
 */
const LISTED = kinds('UNICODE_TEXT', 'STYLE_TEXT')
const STYLE_TEXT = kinds('STYLE_TEXT', 'NUM', 'COLON', 'BRKT')
const STATEMENT_END = kinds('EOF', 'NEWLINE', 'SEMI')
const CARDINALITY = kinds('ZERO_OR_ONE', 'ZERO_OR_MORE', 'ONE_OR_MORE', 'ONLY_ONE', 'MD_PARENT')
const RELATION_TYPE = kinds('NON_IDENTIFYING', 'IDENTIFYING')
const LABEL = kinds('UNICODE_TEXT', 'ENTITY_NAME', 'WORD')

export function parseEr(text: string, _config: DiagramConfig, title: string | undefined): ErModel {
  const model = new ErModel()
  if (title) model.title = title
  parseErStatements(text, model)
  return model
}

/**
 * Adds to a model that the caller already has, whereas parseEr starts a new one.
 */
export function parseErStatements(text: string, model: ErModel): void {
  // For a CHAR, an error shows the character itself, which tells a user more than the kind would.
  const nameOf = (kind: ErToken, found: string) => (kind === 'CHAR' ? found : kind)
  new ErParser(new TokenCursor('er', text, lexEr(text), { nameOf }), model).document()
}

/**
 * A group whose "end" hasn't been read yet. It reaches the model only when it is closed.
 */
interface OpenSubgraph {
  id: string
  title: string
  members: SubgraphMember[]
}

/**
 * Drops the first and last character unchecked, so it is only for tokens that carry their quotes.
 */
const unquoted = (text: string) => text.slice(1, -1)

/**
 * Reads statement by statement, choosing by the kind of the current token, and passes the results
 * to the model. The stack of open groups is the only state besides the cursor; its last entry is
 * the innermost group.
 */
class ErParser {
  private readonly cursor: TokenCursor<ErToken>
  private readonly model: ErModel
  private readonly open: OpenSubgraph[] = []

  constructor(cursor: TokenCursor<ErToken>, model: ErModel) {
    this.cursor = cursor
    this.model = model
  }

  document(): void {
    const { cursor, open } = this
    cursor.expect('ER_DIAGRAM')
    while (!cursor.accept('EOF')) this.statement()
    // The text may not end inside a group.
    if (open.length > 0) this.failStatement()
  }

  /**
   * Within a group "end" is a further possibility, so the message lists it. The return type never
   * lets callers use their values as defined after this call.
   */
  private failStatement(): never {
    this.cursor.fail(this.open.length > 0 ? `'END', ${EXPECTED_STATEMENT}` : EXPECTED_STATEMENT)
  }

  private statement(): void {
    const { cursor } = this
    const { kind } = cursor
    if (NAME.has(kind)) {
      // The entities are in the model by now; here their names also become members of the open
      // group, both of them for a relationship.
      for (const name of this.entity()) this.join(name)
      return
    }
    const read = this.statements[kind as keyof typeof this.statements]
    if (!read) this.failStatement()
    read()
  }

  /** What stands in a group belongs to it. */
  private join(member: SubgraphMember): void {
    // Only the innermost group gets the member. Outside of groups nothing happens.
    this.open.at(-1)?.members.push(member)
  }

  private readonly statements = {
    NEWLINE: () => void this.cursor.take(),
    // The keyword and its value are two tokens here, as for acc_descr. The multi-line description
    // has just one, so its handler goes straight to description().
    acc_title: () => {
      this.cursor.take()
      const text = this.cursor.expect('acc_title_value').trim()
      this.model.setAccTitle(text)
      this.join(text)
    },
    acc_descr: () => {
      this.cursor.take()
      this.description()
    },
    acc_descr_multiline_value: () => this.description(),
    SUBGRAPH: () => this.subgraph(),
    END: () => {
      // The group leaves the stack before it is joined, so that it becomes a member of the group
      // around it and not of itself. Members were collected inside first, so inner groups reach
      // the model before outer ones.
      const closed = this.open.pop()
      if (!closed) this.failStatement()
      this.cursor.take()
      this.join(this.model.addSubGraph(closed.id, closed.members, closed.title))
    },
    direction_tb: () => this.direction('TB'),
    direction_bt: () => this.direction('BT'),
    direction_rl: () => this.direction('RL'),
    direction_lr: () => this.direction('LR'),
    CLASSDEF: () => {
      // The keyword is taken even if no group is open, since the argument is evaluated before join
      // looks at the stack.
      this.join(this.cursor.take())
      const names = this.names()
      this.model.addClass(names, this.styles())
    },
    CLASS: () => {
      this.join(this.cursor.take())
      const names = this.names()
      // Two lists follow each other, first the entities, then their classes. The first ends where
      // no comma follows.
      this.model.setClass(names, this.names())
    },
    STYLE: () => {
      this.join(this.cursor.take())
      const names = this.names()
      this.model.addCssStyles(names, this.styles())
    },
  }

  private description(): void {
    const text = this.cursor.take().trim()
    this.model.setAccDescription(text)
    this.join(text)
  }

  private direction(dir: string): void {
    this.cursor.take()
    // Inside a group the direction is a member of that group and leaves the one of the diagram
    // alone.
    if (this.open.length > 0) this.join({ dir })
    else this.model.setDirection(dir)
  }

  private subgraph(): void {
    const { cursor } = this
    cursor.take()
    const id = this.name()
    let title = id
    if (cursor.accept('SQS')) {
      // Several words may stand in the brackets without quotes: "[Sales team]" gives the title
      // "Sales team". Without brackets the id is the title.
      const words = [this.name()]
      while (NAME.has(cursor.kind)) words.push(this.name())
      title = words.join(' ')
      cursor.expect('SQE')
    }
    this.statementEnd()
    this.open.push({ id, title, members: [] })
  }

  // ---- Pieces of statements

  private oneOf(
    allowed: ReadonlySet<ErToken>,
    expected = [...allowed].map(kind => `'${kind}'`).join(', '),
  ): string {
    // Unless a caller passes its own text, the message lists the allowed kinds in the order of the
    // set.
    if (!allowed.has(this.cursor.kind)) this.cursor.fail(expected)
    return this.cursor.take()
  }

  private name(): string {
    // Has to be read before oneOf moves the cursor on to the next token.
    const isQuoted = this.cursor.kind === 'ENTITY_NAME'
    const text = this.oneOf(NAME, EXPECTED_NAME)
    return isQuoted ? unquoted(text) : text
  }

  private names(): string[] {
    const names: string[] = []
    do names.push(this.oneOf(LISTED))
    while (this.cursor.accept('COMMA'))
    return names
  }

  /** To the end of the statement. */
  private styles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      let style = this.oneOf(STYLE_TEXT, "'STYLE_TEXT', 'COLON', 'NUM', 'BRKT'")
      // Puts back together what the lexer split: "fill:#f9f" arrives as four tokens and becomes
      // one style. A comma starts the next one.
      while (STYLE_TEXT.has(cursor.kind)) style += cursor.take()
      styles.push(style)
    } while (cursor.accept('COMMA'))
    this.statementEnd()
    return styles
  }

  /**
   * Leaves EOF unread, because document() waits for it to end its loop.
   */
  private statementEnd(): void {
    // The end of the text also ends the diagram.
    if (this.cursor.kind !== 'EOF') this.oneOf(STATEMENT_END)
  }

  // ---- Entities. Returns the names that the statement holds.

  private entity(): string[] {
    const { cursor, model } = this
    const name = this.name()
    // An entity with an alias can't start a relationship in the same statement: only classes and
    // attributes may follow.
    if (cursor.accept('SQS')) {
      const alias = this.name()
      cursor.expect('SQE')
      this.addEntity(name, alias, this.classes())
      return [name]
    }
    const classes = this.classes()
    if (!CARDINALITY.has(cursor.kind)) {
      this.addEntity(name, '', classes)
      return [name]
    }
    // The cardinality read first is cardB, the one next to the first name. "CUSTOMER ||--o{ ORDER
    // : places" gives ONLY_ONE for cardB, IDENTIFYING, and ZERO_OR_MORE for cardA.
    const cardB = cursor.kind as Cardinality
    cursor.take()
    // The cast is only proven by the next line, which fails for any other kind.
    const relType = cursor.kind as RelationType
    this.oneOf(RELATION_TYPE)
    const cardA = cursor.kind as Cardinality
    this.oneOf(CARDINALITY)
    const other = this.name()
    const otherClasses = this.classes()
    cursor.expect('COLON')
    // The other two kinds of label come from quoted text and still have their quotes.
    const isQuoted = cursor.kind !== 'UNICODE_TEXT'
    const label = this.oneOf(LABEL)
    // The model changes only after the whole statement was read, so one that fails halfway adds
    // nothing.
    model.addEntity(name)
    model.addEntity(other)
    model.addRelationship(name, isQuoted ? unquoted(label) : label, other, { cardA, relType, cardB })
    model.setClass([name], classes)
    model.setClass([other], otherClasses)
    return [name, other]
  }

  private classes(): string[] {
    return this.cursor.accept('STYLE_SEPARATOR') ? this.names() : []
  }

  private addEntity(name: string, alias: string, classes: readonly string[]): void {
    const attributes = this.attributes()
    this.model.addEntity(name, alias)
    if (attributes.length > 0) this.model.addAttributes(name, attributes)
    this.model.setClass([name], classes)
  }

  private attributes(): ErAttribute[] {
    const { cursor } = this
    const attributes: ErAttribute[] = []
    // No block and an empty block both give an empty list. From here on there must be at least one
    // attribute, and a block that is never closed fails in attribute().
    if (!cursor.accept('BLOCK_START') || cursor.accept('BLOCK_STOP')) return attributes
    do attributes.push(this.attribute())
    while (!cursor.accept('BLOCK_STOP'))
    return attributes
  }

  private attribute(): ErAttribute {
    const { cursor } = this
    // In a block the lexer has no kinds for "?" and ",", so both arrive as CHAR.
    const isSign = (sign: string) => cursor.kind === 'CHAR' && cursor.text === sign
    let type = cursor.expect('ATTRIBUTE_WORD')
    if (isSign('?')) type += cursor.take()
    // After "string?" a second "?" isn't possible, so the message mentions it only if none was
    // read.
    const name = cursor.expect('ATTRIBUTE_WORD', type.endsWith('?') ? undefined : "'ATTRIBUTE_WORD', '?'")
    const keys: string[] = []
    if (cursor.kind === 'ATTRIBUTE_KEY') keys.push(cursor.take())
    // A comma counts only after a key, and another key must follow it, as in "PK, FK".
    while (keys.length > 0 && isSign(',')) {
      cursor.take()
      keys.push(cursor.expect('ATTRIBUTE_KEY'))
    }
    const comment = cursor.kind === 'COMMENT' ? unquoted(cursor.take()) : ''
    return { type, name, keys, comment }
  }
}
