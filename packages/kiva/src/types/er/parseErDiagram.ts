// Parses an entity relationship diagram into its model.
import type { DiagramConfig } from '../../contract/options.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type ErAttribute, ErModel, type ErSubgraphItem } from './erModel.ts'
import { type Cardinality, type ErRelationshipType, type ErToken, lexEr } from './lexEr.ts'

// The following texts are parts of error messages. They don't list exactly the tokens that the parser accepts.
const EXPECTED_STATEMENT =
  "'EOF', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'SUBGRAPH', 'direction_tb', 'direction_bt', 'direction_rl', 'direction_lr', 'CLASSDEF', 'CLASS', 'STYLE', 'UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE'"
const EXPECTED_NAME = "'UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE'"

const tokenSet = (...list: ErToken[]): ReadonlySet<ErToken> => new Set(list)
/**
 * Kinds that can begin an entity or relationship. `parseStatement` tests for them before it looks
 * in the table of keywords. Of these, `ENTITY_NAME` still has its quotes, which `parseName`
 * removes.
 */
const NAME_TOKENS = tokenSet('UNICODE_TEXT', 'NUM', 'ENTITY_NAME', 'DECIMAL_NUM', 'ENTITY_ONE')
const LIST_TOKENS = tokenSet('UNICODE_TEXT', 'STYLE_TEXT')
/**
 * Has no `COMMA`, so a comma ends one style and starts the next. The text `fill:#f9f` arrives as
 * `STYLE_TEXT`, `COLON`, `BRKT` and `STYLE_TEXT`, which `parseStyles` joins again.
 */
const STYLE_TOKENS = tokenSet('STYLE_TEXT', 'NUM', 'COLON', 'BRKT')
const STATEMENT_END_TOKENS = tokenSet('EOF', 'NEWLINE', 'SEMI')
/**
 * Decides whether a name starts a relationship, and also checks the cardinality at the other end.
 * The order matters for messages, because `takeOneOf` lists a set in its insertion order.
 */
const CARDINALITY_TOKENS = tokenSet('ZERO_OR_ONE', 'ZERO_OR_MORE', 'ONE_OR_MORE', 'ONLY_ONE', 'MD_PARENT')
const RELATION_TYPE_TOKENS = tokenSet('NON_IDENTIFYING', 'IDENTIFYING')
const LABEL_TOKENS = tokenSet('UNICODE_TEXT', 'ENTITY_NAME', 'WORD')

export function parseErDiagram(text: string, _config: DiagramConfig, title: string | undefined): ErModel {
  const model = new ErModel()
  if (title) model.title = title
  parseErStatements(text, model)
  return model
}

/**
 * Changes `model` while it reads. If a statement fails, the model keeps what the statements before
 * it have added.
 */
export function parseErStatements(text: string, model: ErModel): void {
  // A `CHAR` token is reported by its character, so `A ?` gives "got '?'" instead of "got 'CHAR'".
  const nameOf = (kind: ErToken, tokenText: string) => (kind === 'CHAR' ? tokenText : kind)
  new ErParser(new TokenCursor('er', text, lexEr(text), { nameOf }), model).parseDocument()
}

/**
 * A subgraph whose `end` hasn't been read yet. The model gets it only when `END` closes it, with
 * the members collected until then.
 */
interface OpenSubgraph {
  id: string
  title: string
  members: ErSubgraphItem[]
}

/**
 * Cuts off the first and last character without looking at them, so callers have to check the
 * token kind first. The text `""` becomes an empty string.
 */
const removeQuotes = (text: string) => text.slice(1, -1)

class ErParser {
  private readonly cursor: TokenCursor<ErToken>
  private readonly model: ErModel
  /**
   * A stack with the innermost subgraph last. Its length also decides whether errors mention 'END'
   * and where a direction belongs.
   */
  private readonly openSubgraphs: OpenSubgraph[] = []

  constructor(cursor: TokenCursor<ErToken>, model: ErModel) {
    this.cursor = cursor
    this.model = model
  }

  parseDocument(): void {
    const { cursor, openSubgraphs } = this
    cursor.expect('ER_DIAGRAM')
    while (!cursor.accept('EOF')) this.parseStatement()
    // A subgraph is still open at the end of the text. `EOF` has been taken by now, so the message
    // says "got '$end'".
    if (openSubgraphs.length > 0) this.failStatement()
  }

  private failStatement(): never {
    this.cursor.fail(this.openSubgraphs.length > 0 ? `'END', ${EXPECTED_STATEMENT}` : EXPECTED_STATEMENT)
  }

  private parseStatement(): void {
    const { cursor } = this
    const { kind } = cursor
    if (NAME_TOKENS.has(kind)) {
      // `A ||--|| B : x` adds both A and B. A name can be added repeatedly, or to several
      // subgraphs. The parser doesn't filter this.
      for (const name of this.parseEntityOrRelationship()) this.addToSubgraph(name)
      return
    }
    // A kind without an entry, such as `COLON`, gives `undefined` here and fails as an unexpected
    // statement.
    const parse = this.statementParsers[kind as keyof typeof this.statementParsers]
    if (!parse) this.failStatement()
    parse()
  }

  /**
   * Adds an item to the current subgraph, if there is one. Everything that is written inside a subgraph becomes a
   * member of it, even a keyword: with a "style" statement, an entity called "style" belongs to the subgraph, too.
   */
  private addToSubgraph(member: ErSubgraphItem): void {
    this.openSubgraphs.at(-1)?.members.push(member)
  }

  /**
   * The parsers are arrow functions because `parseStatement` calls them without an object, and
   * `this` has to remain the parser. They read `cursor` and `model` only when called, which is
   * after the constructor has set them.
   */
  private readonly statementParsers = {
    NEWLINE: () => void this.cursor.take(),
    acc_title: () => {
      this.cursor.take()
      const text = this.cursor.expect('acc_title_value').trim()
      this.model.setAccTitle(text)
      this.addToSubgraph(text)
    },
    acc_descr: () => {
      this.cursor.take()
      this.parseDescription()
    },
    acc_descr_multiline_value: () => this.parseDescription(),
    SUBGRAPH: () => this.parseSubgraph(),
    END: () => {
      // Pops before adding, so that the closed subgraph becomes a member of its parent and not of
      // itself. The `END` token is taken only after the check, so a stray `end` is still the
      // current token when the error is created.
      const closed = this.openSubgraphs.pop()
      if (!closed) this.failStatement()
      this.cursor.take()
      this.addToSubgraph(this.model.addSubGraph(closed.id, closed.members, closed.title))
    },
    direction_tb: () => this.parseDirection('TB'),
    direction_bt: () => this.parseDirection('BT'),
    direction_rl: () => this.parseDirection('RL'),
    direction_lr: () => this.parseDirection('LR'),
    CLASSDEF: () => {
      this.addToSubgraph(this.cursor.take())
      // The names end where no comma follows. In `classDef hot,big fill:#f00`, the styles
      // therefore start after `big`. The names have to be read first, because both calls move the
      // same cursor.
      const names = this.parseNames()
      this.model.addClass(names, this.parseStyles())
    },
    CLASS: () => {
      this.addToSubgraph(this.cursor.take())
      const names = this.parseNames()
      this.model.setClass(names, this.parseNames())
    },
    STYLE: () => {
      this.addToSubgraph(this.cursor.take())
      const names = this.parseNames()
      this.model.addCssStyles(names, this.parseStyles())
    },
  }

  private parseDescription(): void {
    const text = this.cursor.take().trim()
    this.model.setAccDescription(text)
    this.addToSubgraph(text)
  }

  private parseDirection(dir: string): void {
    this.cursor.take()
    // Inside a subgraph, the direction applies to that subgraph and travels as a member object.
    // The direction of the diagram stays as it is.
    if (this.openSubgraphs.length > 0) this.addToSubgraph({ dir })
    else this.model.setDirection(dir)
  }

  private parseSubgraph(): void {
    const { cursor } = this
    cursor.take()
    const id = this.parseName()
    let title = id
    if (cursor.accept('SQS')) {
      // Each word in the brackets is a token of its own. They are joined with single spaces, so
      // `[The outer part]` gives "The outer part" whatever the spacing was. Without brackets, the
      // id is the title.
      const words = [this.parseName()]
      while (NAME_TOKENS.has(cursor.kind)) words.push(this.parseName())
      title = words.join(' ')
      cursor.expect('SQE')
    }
    // If the text ends here, `EOF` stays in place. `parseDocument` then takes it and reports the
    // open subgraph.
    this.endStatement()
    this.openSubgraphs.push({ id, title, members: [] })
  }

  // ---- Parts of statements

  private takeOneOf(
    allowed: ReadonlySet<ErToken>,
    expected = [...allowed].map(kind => `'${kind}'`).join(', '),
  ): string {
    // Fails before taking anything, so the unexpected token is still the current one when the
    // message is created.
    if (!allowed.has(this.cursor.kind)) this.cursor.fail(expected)
    return this.cursor.take()
  }

  private parseName(): string {
    // Has to be read before the token is taken, because the cursor then moves on to the next kind.
    const isQuoted = this.cursor.kind === 'ENTITY_NAME'
    const text = this.takeOneOf(NAME_TOKENS, EXPECTED_NAME)
    return isQuoted ? removeQuotes(text) : text
  }

  private parseNames(): string[] {
    const names: string[] = []
    // A name is required after every comma, so a trailing comma is an error.
    do names.push(this.takeOneOf(LIST_TOKENS))
    while (this.cursor.accept('COMMA'))
    return names
  }

  /** Parses styles up to the end of the statement. */
  private parseStyles(): string[] {
    const { cursor } = this
    const styles: string[] = []
    do {
      let style = this.takeOneOf(STYLE_TOKENS, "'STYLE_TEXT', 'COLON', 'NUM', 'BRKT'")
      // Joins only the texts of the tokens, so spaces between them are lost: `stroke-dasharray:5
      // 5` becomes `stroke-dasharray:55`.
      while (STYLE_TOKENS.has(cursor.kind)) style += cursor.take()
      styles.push(style)
    } while (cursor.accept('COMMA'))
    this.endStatement()
    return styles
  }

  private endStatement(): void {
    // Don't take the token at the end of the text, because it also ends the diagram.
    if (this.cursor.kind !== 'EOF') this.takeOneOf(STATEMENT_END_TOKENS)
  }

  // ---- Entities and relationships

  /** Returns the names of the entities in the statement. */
  private parseEntityOrRelationship(): string[] {
    const { cursor, model } = this
    const name = this.parseName()
    // An entity with an alias can't start a relationship. After the brackets, only classes and a
    // block of attributes may follow.
    if (cursor.accept('SQS')) {
      const alias = this.parseName()
      cursor.expect('SQE')
      this.addEntityWithAttributes(name, alias, this.parseClasses())
      return [name]
    }
    const classes = this.parseClasses()
    if (!CARDINALITY_TOKENS.has(cursor.kind)) {
      this.addEntityWithAttributes(name, '', classes)
      return [name]
    }
    // `cardB` is the symbol next to the first entity, and `cardA` the one next to the second. `A
    // ||--o{ B : x` gives `ONLY_ONE` for `cardB` and `ZERO_OR_MORE` for `cardA`.
    const cardB = cursor.kind as Cardinality
    cursor.take()
    const relType = cursor.kind as ErRelationshipType
    this.takeOneOf(RELATION_TYPE_TOKENS)
    const cardA = cursor.kind as Cardinality
    this.takeOneOf(CARDINALITY_TOKENS)
    const other = this.parseName()
    const otherClasses = this.parseClasses()
    cursor.expect('COLON')
    // The other two label kinds, `ENTITY_NAME` and `WORD`, come with quotes. An unquoted label is
    // a single token, so in `: places order` the word `order` starts a new statement and becomes
    // an entity.
    const isQuoted = cursor.kind !== 'UNICODE_TEXT'
    const label = this.takeOneOf(LABEL_TOKENS)
    // The model changes only after the whole statement has been read, so a faulty relationship
    // leaves no entities behind.
    model.addEntity(name)
    model.addEntity(other)
    model.addRelationship(name, isQuoted ? removeQuotes(label) : label, other, { cardA, relType, cardB })
    model.setClass([name], classes)
    model.setClass([other], otherClasses)
    return [name, other]
  }

  private parseClasses(): string[] {
    return this.cursor.accept('STYLE_SEPARATOR') ? this.parseNames() : []
  }

  private addEntityWithAttributes(name: string, alias: string, classes: readonly string[]): void {
    // Read before the entity is added, so an error in the block leaves this statement out of the
    // model.
    const attributes = this.parseAttributes()
    this.model.addEntity(name, alias)
    if (attributes.length > 0) this.model.addAttributes(name, attributes)
    this.model.setClass([name], classes)
  }

  private parseAttributes(): ErAttribute[] {
    const { cursor } = this
    const attributes: ErAttribute[] = []
    // Covers both a missing block and an empty one, `{ }`. The loop below needs at least one
    // attribute.
    if (!cursor.accept('BLOCK_START') || cursor.accept('BLOCK_STOP')) return attributes
    do attributes.push(this.parseAttribute())
    while (!cursor.accept('BLOCK_STOP'))
    return attributes
  }

  private parseAttribute(): ErAttribute {
    const { cursor } = this
    const isChar = (char: string) => cursor.kind === 'CHAR' && cursor.tokenText === char
    let type = cursor.expect('ATTRIBUTE_WORD')
    if (isChar('?')) type += cursor.take()
    // The message offers '?' only while it could still follow the type, that is, if the type
    // doesn't have one yet.
    const name = cursor.expect('ATTRIBUTE_WORD', type.endsWith('?') ? undefined : "'ATTRIBUTE_WORD', '?'")
    const keys: string[] = []
    if (cursor.kind === 'ATTRIBUTE_KEY') keys.push(cursor.take())
    // A comma is accepted only after a key. `PK, fk` gives two keys in the written order and case.
    while (keys.length > 0 && isChar(',')) {
      cursor.take()
      keys.push(cursor.expect('ATTRIBUTE_KEY'))
    }
    const comment = cursor.kind === 'COMMENT' ? removeQuotes(cursor.take()) : ''
    return { type, name, keys, comment }
  }
}
