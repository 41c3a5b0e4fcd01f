// Parses the statements of a use case diagram.
import { buildUsecaseModel } from './buildUsecaseModel.ts'
import { parseJsonObjectRoot } from './jsonTable.ts'
import { ARROW_TOKENS, type UsecaseTokenType, type UsecaseTokenTypes } from './tokens.ts'
import { type TextSpan, usecaseLineColumn } from './usecaseErrorPositions.ts'
import type { UsecaseModel } from './usecaseModel.ts'
import { UsecaseSyntaxParser } from './usecaseSyntaxParser.ts'
import {
  type MetadataProperty,
  type NodeMention,
  type NodeRef,
  newParsedUsecase,
  type RelationshipRef,
  type UsecaseBoundaryDecl,
  type UsecaseElementDecl,
  type UsecaseEndpoint,
  type UsecaseJsonDecl,
  type UsecaseStatement,
} from './usecaseSyntaxTree.ts'

/**
 * The order of this list shows up in error messages, because expectedStatementStarts numbers its
 * entries in this order. These eleven keywords come first, so the first metadata sequence is
 * number 12.
 */
const KEYWORD_STARTS: readonly UsecaseTokenType[] = [
  ...([
    'ACC_TITLE_LINE',
    'ACC_DESCR_LINE',
    'ACC_DESCR_BLOCK',
    'DIRECTION',
    'ACTOR',
    'SYSTEM_BOUNDARY',
  ] as const),
  ...(['NOTE', 'JSON_DECLARATION_START', 'CLASS_DEF', 'CLASS', 'STYLE'] as const),
]
const NAME_STARTS: readonly UsecaseTokenType[] = ['IDENTIFIER', 'PLAIN_STRING', 'MARKDOWN_STRING']
/**
 * Decides whether the loop in `parse` goes on. A token outside this set ends the loop and, unless
 * it is EOF, is reported as redundant input.
 */
const STATEMENT_STARTS: UsecaseTokenTypes = new Set(['NEWLINE', 'COMMENT', ...KEYWORD_STARTS, ...NAME_STARTS])
/**
 * A narrower set for the content of a system boundary. SYSTEM_BOUNDARY is absent, so a nested
 * boundary ends the loop over the children and then fails where END is expected.
 */
const BOUNDARY_STARTS: UsecaseTokenTypes = new Set(['NEWLINE', 'COMMENT', 'ACTOR', ...NAME_STARTS])
/**
 * IDENTIFIER is included because an id can stand before the arrow, as `e1` does in `p e1@--> q`.
 * So `a b` is also taken for the start of a relationship and fails further on, at the missing
 * arrow.
 */
const RELATIONSHIP_STARTS: UsecaseTokenTypes = new Set(['IDENTIFIER', ...ARROW_TOKENS])
const TOKENS_AFTER_NODE_NAME: readonly UsecaseTokenType[] = [
  ...(['STEREOTYPE_START', 'CLASS_SEPARATOR', 'IDENTIFIER'] as const),
  ...ARROW_TOKENS,
  ...(['NEWLINE', 'EOF'] as const),
]
const TOKENS_AFTER_METADATA_START: readonly UsecaseTokenType[] = [
  'NEWLINE',
  'IDENTIFIER',
  'PLAIN_STRING',
  'RBRACE',
]
const STATEMENT_END: UsecaseTokenTypes = new Set(['NEWLINE', 'EOF'])
const DIRECTIONS: UsecaseTokenTypes = new Set(['TD', 'TB', 'BT', 'LR', 'RL'])

/** Keywords of a similar diagram language. They are rejected, because they would otherwise become use cases. */
const UNSUPPORTED_KEYWORDS = new Set(['allowmixing', 'newpage', 'package', 'rectangle', 'skinparam'])

/**
 * Returns the token sequences that can start a statement, as error messages list them. The sequences with metadata are
 * listed twice on purpose.
 */
function expectedStatementStarts(): string[] {
  // Three names times four following tokens give 12 sequences.
  const metadata = NAME_STARTS.flatMap(name =>
    TOKENS_AFTER_METADATA_START.map(next => `${name}, METADATA_START, ${next}`),
  )
  const nodes = NAME_STARTS.flatMap(name => {
    // A label in parentheses or brackets can follow an identifier, but not a quoted name, which is
    // its own label.
    const labels = name === 'IDENTIFIER' ? ['LPAREN', 'LBRACKET'] : []
    return [...labels, ...TOKENS_AFTER_NODE_NAME].map(next => `${name}, ${next}`)
  })
  return [...KEYWORD_STARTS, ...metadata, ...nodes, ...metadata]
}

/**
 * Each call creates a new parser, so no declarations or edge numbers carry over from one text to
 * the next.
 */
export function parseUsecase(text: string, title: string | undefined): UsecaseModel {
  return new UsecaseParser(text).parse(title)
}

/**
 * Drops the values and keeps the keys with their positions, which is what the outline records
 * about metadata.
 */
const summarizeMetadata = (properties: readonly MetadataProperty[]) =>
  properties.map(({ key, span, keySpan, valueSpan }) => ({ key, span, keySpan, valueSpan }))

/**
 * For a mention that consists of the name alone, so the whole mention and the id cover the same
 * text.
 */
const createNodeMention = (id: string, span: TextSpan): NodeMention => ({ id, span, idSpan: span })

/**
 * Statement parsers return records without a span, because the end of a statement is known only
 * after its last token. readUsecaseStatement adds the span.
 */
type StatementRecord = Omit<UsecaseStatement, 'span'>

/**
 * Collects declarations in `parsed` while the statement parsers return the outline, one record per
 * statement. Both sides share some objects, such as metadata statements and JSON declarations, and
 * these are completed in place later. An instance is good for a single call of `parse`.
 */
class UsecaseParser extends UsecaseSyntaxParser {
  private readonly parsed = newParsedUsecase()
  /**
   * JSON literals wait here until the whole text has been parsed, so a syntax error further down
   * is reported before an error within a table. The declaration is the same object as in
   * `parsed.jsons`.
   */
  private readonly jsonTables: [declared: UsecaseJsonDecl, literal: TextSpan][] = []
  /** The system boundary whose content is being parsed. */
  private currentBoundary: UsecaseBoundaryDecl | undefined
  /**
   * Offset at which the latest finished statement ends, without its line break. parseStatementEnd
   * sets it and readUsecaseStatement reads it right after the statement's parser returns.
   */
  private statementEnd = 0
  /** Number of relationships without an id in the text. */
  private edgeCount = 0

  parse(title: string | undefined): UsecaseModel {
    const { text, parsed } = this
    const header = this.tokenSpan(this.consumeExpectedToken('USECASE'))
    this.parseStatementEnd()
    const outline: UsecaseStatement[] = []
    while (STATEMENT_STARTS.has(this.tokenType)) outline.push(this.readUsecaseStatement())
    // A stray `end` at the top level arrives here, since END can't start a statement.
    if (this.tokenType !== 'EOF')
      this.usecaseParseError(`Redundant input, expecting EOF but found: ${this.textOfSpan(this.tokenSpan())}`)
    // Fills in the declarations that parseJsonTable stored with an empty value. This has to happen
    // before the model is built from `parsed`.
    for (const [declared, literal] of this.jsonTables)
      Object.assign(
        declared,
        parseJsonObjectRoot(this.textOfSpan(literal), () => usecaseLineColumn(text, literal[0])),
      )
    return buildUsecaseModel(text, parsed, header, outline, title)
  }

  /**
   * Must run once the last token of a statement is consumed. It notes the end before it consumes
   * the line break, so that spans leave the line break out. At EOF there is nothing to consume, so
   * the last line needs no line break.
   */
  private parseStatementEnd(): void {
    this.statementEnd = this.endOfPreviousToken
    if (!STATEMENT_END.has(this.tokenType)) this.throwExpectedOneOf([...STATEMENT_END])
    this.consumeTokenIf('NEWLINE')
  }

  /** Reads any statement, at the top level or inside a system boundary. */
  private readUsecaseStatement(): UsecaseStatement {
    // Taken before anything is consumed, since the start would otherwise be that of a later token.
    const [start, end] = this.tokenSpan()
    if (this.consumeTokenIf('NEWLINE')) return { kind: 'blank', span: [start, end] }
    let record: StatementRecord
    if (this.consumeTokenIf('COMMENT')) {
      this.parseStatementEnd()
      record = { kind: 'comment' }
    } else if (!this.currentBoundary) record = this.parseUsecaseLine()
    else record = this.tokenType === 'ACTOR' ? this.parseActorStatement() : this.parseUsecaseStatement()
    // For a system boundary, its children have set `statementEnd` as well, but the call after
    // `end` comes last, so the span reaches from `systemBoundary` to `end`.
    const span = [start, this.statementEnd] as const
    // Replaces the relationship's own span from buildEdgeStatement, so an edge in the outline
    // covers its whole statement, including a leading `actor`.
    for (const edge of record.edges ?? []) edge.span = span
    // Don't copy the record, because the metadata in `this.parsed` refers to this object.
    return Object.assign(record, { span })
  }

  /** Parses a statement at the top level, except for blank lines and comments. */
  private parseUsecaseLine(): StatementRecord {
    // The token may be one that has no parser here, such as IDENTIFIER. The lookup then gives
    // undefined and the statement is read as one that starts with a name.
    const parseStatement = this.statementParsers[this.tokenType as keyof typeof this.statementParsers]
    // The parsers are arrow functions, so they keep `this` although they are called without the
    // object they belong to.
    if (parseStatement) return parseStatement()
    const isMetadata = this.peekTokenType(1) === 'METADATA_START'
    // Looks two tokens ahead, because `a@{` followed by something that can't be metadata should
    // fail with the full list of statement starts. A name with a label, as in `a(a)@{ … }`, isn't
    // a metadata statement and goes to parseUsecaseStatement.
    if (isMetadata && TOKENS_AFTER_METADATA_START.includes(this.peekTokenType(2)))
      return this.parseMetadataStatement()
    if (isMetadata || !this.isNodeStatement()) this.throwExpectedOneOf(expectedStatementStarts())
    return this.parseUsecaseStatement()
  }

  private isNodeStatement(): boolean {
    const isIdentifier = this.tokenType === 'IDENTIFIER'
    // Compares in lower case, so `Package a` is rejected too. Without this check, `package a`
    // would pass as a name followed by the id of a relationship. Quoted names are exempt.
    if (isIdentifier && UNSUPPORTED_KEYWORDS.has(this.textOfSpan(this.tokenSpan()).toLowerCase()))
      return false
    const next = this.peekTokenType(1)
    return (
      TOKENS_AFTER_NODE_NAME.includes(next) || (isIdentifier && (next === 'LPAREN' || next === 'LBRACKET'))
    )
  }

  // ---- Statements that start with a keyword

  private readonly statementParsers = {
    // The token holds the whole line, keyword included. A later title replaces an earlier one.
    ACC_TITLE_LINE: () => {
      this.parsed.accTitle = this.takeTextAfterColon()
      return this.finishStatement({ kind: 'accTitle' })
    },
    ACC_DESCR_LINE: () => {
      this.parsed.accDescription = this.takeTextAfterColon()
      return this.finishStatement({ kind: 'accDescr' })
    },
    ACC_DESCR_BLOCK: () => {
      const block = this.textOfSpan(this.tokenSpan(this.consumeToken()))
      // Cuts at the first brace and drops the closing one, which is the last character of the
      // token: `accDescr {\na}` gives `a`.
      this.parsed.accDescription = block.slice(block.indexOf('{') + 1, -1).trim()
      return this.finishStatement({ kind: 'accDescr' })
    },
    DIRECTION: () => {
      this.consumeToken()
      const direction = this.textOfSpan(this.tokenSpan(this.consumeOneOfTokens(DIRECTIONS)))
      // TD and TB mean the same, so the model gets a single value for both.
      this.parsed.direction = direction === 'TD' ? 'TB' : direction
      return this.finishStatement({ kind: 'direction' })
    },
    ACTOR: () => this.parseActorStatement(),
    SYSTEM_BOUNDARY: () => this.parseSystemBoundary(),
    NOTE: () => {
      this.consumeToken()
      this.consumeExpectedToken('FOR')
      const span = this.tokenSpan(this.consumeExpectedToken('IDENTIFIER'))
      const target = this.textOfSpan(span)
      const label = this.parseUsecaseLabel()
      // Counts the notes before this one is added, so the first is `note-0`. Pushing first would
      // shift the numbers.
      const ref = `note-${this.parsed.notes.length}`
      this.parsed.notes.push({ target, span, label })
      return this.finishStatement({
        kind: 'note',
        ref,
        refSpan: label.span,
        nodes: [createNodeMention(target, span)],
      })
    },
    JSON_DECLARATION_START: () => this.parseJsonTable(),
    // The statement may define several classes with the same styles, but the outline refers to the
    // first name. The assertions on `names[0]` rely on the list having at least one entry.
    CLASS_DEF: () => {
      this.consumeToken()
      const names = this.spansOf(this.parseIdentifierList())
      this.parsed.classDefs.push({
        ids: names.map(span => this.textOfSpan(span)),
        styles: this.parseStyleDeclarations(),
      })
      return this.finishStatement({ kind: 'classDef', ref: this.textOfSpan(names[0]!), refSpan: names[0]! })
    },
    CLASS: () => {
      this.consumeToken()
      // Two lists follow each other: `class A,e hot` has the targets `A` and `e` and the class
      // `hot`. A target may also be the id of a relationship, so the mentions in `nodes` aren't
      // limited to nodes.
      const targetTokens = this.parseIdentifierList(() => this.consumeStyleTargetToken())
      const targets = this.spansOf(targetTokens).map(span => ({ id: this.textOfSpan(span), span }))
      const names = this.spansOf(this.parseIdentifierList())
      this.parsed.classes.push({ targets, classes: names.map(span => this.textOfSpan(span)) })
      const nodes = targets.map(({ id, span }) => createNodeMention(id, span))
      return this.finishStatement({
        kind: 'classAssign',
        ref: this.textOfSpan(names[0]!),
        refSpan: names[0]!,
        nodes,
      })
    },
    STYLE: () => {
      this.consumeToken()
      const span = this.tokenSpan(this.consumeStyleTargetToken())
      const target = this.textOfSpan(span)
      this.parsed.styles.push({ target, span, styles: this.parseStyleDeclarations() })
      return this.finishStatement({ kind: 'style', nodes: [createNodeMention(target, span)] })
    },
  }

  /**
   * The argument is evaluated first, so whatever a caller parses while it builds the record is
   * consumed before the end of the line is checked.
   */
  private finishStatement(record: StatementRecord): StatementRecord {
    this.parseStatementEnd()
    return record
  }

  private spansOf(tokens: readonly number[]): TextSpan[] {
    return tokens.map(token => this.tokenSpan(token))
  }

  private takeTextAfterColon(): string {
    const line = this.textOfSpan(this.tokenSpan(this.consumeToken()))
    // Cuts at the first colon, so further colons stay in the text: `accTitle: a: b` gives `a: b`.
    return line.slice(line.indexOf(':') + 1).trim()
  }

  private parseJsonTable(): StatementRecord {
    const [start, end] = this.tokenSpan(this.consumeToken())
    const literal = this.tokenSpan(this.consumeExpectedToken('JSON_OBJECT_LITERAL'))
    const classes: string[] = []
    const classSpans: TextSpan[] = []
    this.parseClassList(classes, classSpans)
    // The name is part of the start token, so it is taken out of its text here. For `json t@` at
    // offset 100, `declaration` is `json t` with 6 characters and `id` has 1, which makes the span
    // [105, 106).
    const [declaration, id = ''] = /^json[ \t]+(\w+)/.exec(this.textOfSpan([start, end]))!
    const span = [start + declaration.length - id.length, start + declaration.length] as const
    const declared = { id, value: {}, propertyOrder: new Map(), span, classes }
    this.parsed.jsons.push(declared)
    this.jsonTables.push([declared, literal])
    const node: NodeMention = { ...createNodeMention(id, span), defines: true, classSpans }
    return this.finishStatement({ kind: 'json', nodes: [node], classSpans })
  }

  private parseSystemBoundary(): StatementRecord {
    this.consumeToken()
    const { id, label, span, generated } = this.parseUsecaseNodeRef(true)
    const properties = this.tokenType === 'METADATA_START' ? this.parseUsecaseMetadata() : undefined
    const classes: string[] = []
    const classSpans: TextSpan[] = []
    this.parseClassList(classes, classSpans)
    this.parseStatementEnd()
    const boundary = { id, label, span, generated, classes }
    this.parsed.boundaries.push(boundary)
    // Set after the heading is parsed and before the children are. While it is set, addElement
    // records the parent, relationships are refused, and statements other than comments, blank
    // lines, actors and use cases aren't tried.
    this.currentBoundary = boundary
    const children: UsecaseStatement[] = []
    while (BOUNDARY_STARTS.has(this.tokenType)) children.push(this.readUsecaseStatement())
    this.currentBoundary = undefined
    const endSpan = this.tokenSpan(this.consumeExpectedToken('END'))
    this.parseStatementEnd()
    const record: StatementRecord = {
      kind: 'group',
      group: id,
      idSpan: span,
      titleSpan: label.span,
      endSpan,
      classSpans,
      ...(children.length > 0 && { children }),
    }
    // The metadata is read in the heading but recorded only here, since its entry needs the
    // finished record of the group.
    return properties ? this.addMetadata(record, id, span, properties) : record
  }

  private parseMetadataStatement(): StatementRecord {
    const isIdentifier = this.tokenType === 'IDENTIFIER'
    const span = this.spanWithoutQuotes(this.consumeToken())
    // A quoted name has no id of its own, so one is generated from its text: `"a b"` becomes
    // `a_b`.
    const id = isIdentifier ? this.textOfSpan(span) : this.generateId(this.textOfSpan(span))
    const record = { kind: 'metadata', nodes: [createNodeMention(id, span)] }
    return this.finishStatement(this.addMetadata(record, id, span, this.parseUsecaseMetadata()))
  }

  private addMetadata(
    record: StatementRecord,
    target: string,
    span: TextSpan,
    properties: MetadataProperty[],
  ): StatementRecord {
    // Changes the record itself, and `parsed.metadata` keeps that same object. The span is that of
    // the name for now; readUsecaseStatement overwrites it with that of the whole statement.
    const statement = Object.assign(record, { metadata: summarizeMetadata(properties), span })
    this.parsed.metadata.push({ target, span, properties, statement })
    return statement
  }

  // ---- Nodes and relationships

  private parseActorStatement(): StatementRecord {
    this.consumeToken()
    const actors = [this.parseUsecaseNode(true)]
    while (this.consumeTokenIf('COMMA')) actors.push(this.parseUsecaseNode(true))
    // A list of actors can't start a relationship, so `actor a, b --> c` fails at the arrow, where
    // the end of the statement is expected.
    const relationship = actors.length === 1 ? this.parseOptionalRelationship() : undefined
    this.parseStatementEnd()
    for (const actor of actors) this.addElement(actor, 'actor')
    const nodes = actors.map(actor => toNodeMention(actor, true))
    return relationship
      ? this.buildEdgeStatement(actors[0]!, true, relationship, nodes)
      : { kind: 'node', nodes }
  }

  /** Parses a use case, or a relationship that starts with the name of a node. */
  private parseUsecaseStatement(): StatementRecord {
    const node = this.parseUsecaseNode(false)
    const relationship = this.parseOptionalRelationship()
    this.parseStatementEnd()
    // A name on a line of its own declares a use case, whereas in `a --> b` it is a mere endpoint
    // unless it has been marked as explicit. This has to come before addElement, which stores the
    // shape. A shape given by brackets is kept.
    if (!relationship) {
      node.explicit = true
      node.shape ??= 'ellipse'
    }
    if (node.explicit) this.addElement(node, 'usecase')
    const nodes = [toNodeMention(node, node.explicit)]
    return relationship
      ? this.buildEdgeStatement(node, node.explicit, relationship, nodes)
      : { kind: 'node', nodes }
  }

  /** Returns undefined inside a system boundary, because relationships aren't allowed there. */
  private parseOptionalRelationship(): RelationshipRef | undefined {
    return !this.currentBoundary && RELATIONSHIP_STARTS.has(this.tokenType)
      ? this.parseUsecaseRelationship()
      : undefined
  }

  /**
   * Fields without a value are left out instead of being set to undefined. The parent is whichever
   * boundary is open at the time of the call.
   */
  private addElement(node: NodeRef, kind: UsecaseElementDecl['kind']): void {
    const { id, label, span, generated, shape, metadata, stereotype, classes } = node
    this.parsed.elements.push({
      id,
      kind,
      label,
      span,
      generated,
      classes,
      ...(this.currentBoundary && { parent: this.currentBoundary }),
      ...(shape && { shape }),
      ...(metadata && { metadata }),
      ...(stereotype && { stereotype }),
    })
  }

  private buildEdgeStatement(
    source: NodeRef,
    declares: boolean,
    { target, explicitId, explicitIdSpan, ...relationship }: RelationshipRef,
    nodes: NodeMention[],
  ): StatementRecord {
    // A target that is declared within the relationship is always a use case. The callers add the
    // source first, so elements keep the order of the text.
    if (target.explicit) this.addElement(target, 'usecase')
    const { span, label } = relationship
    const idFields = explicitId !== undefined && { id: explicitId, idSpan: explicitIdSpan! }
    this.parsed.relationships.push({
      ...relationship,
      ...idFields,
      source: toEndpoint(source, declares),
      target: toEndpoint(target, target.explicit),
    })
    // The counter moves on only if there is no explicit id. Three relationships of which the
    // second is called `e1` get `edge-0`, `e1` and `edge-1`.
    const edge = {
      id: explicitId ?? `edge-${this.edgeCount++}`,
      span,
      ...(explicitIdSpan && { idSpan: explicitIdSpan }),
      ...(label && { labelSpan: label.span }),
    }
    return { kind: 'edge', nodes: [...nodes, toNodeMention(target, target.explicit)], edges: [edge] }
  }
}

/**
 * Keeps `classed` next to `declares`, because a class on an endpoint that declares nothing is an
 * error: `a --> b:::x` is rejected.
 */
function toEndpoint({ id, label, span, generated, classes }: NodeRef, declares: boolean): UsecaseEndpoint {
  return { id, label, span, generated, declares, classed: classes.length > 0 }
}

/**
 * `span` covers the whole mention with its label, `idSpan` the name alone. `defines` is missing,
 * not false, on a mere reference.
 */
function toNodeMention(node: NodeRef, defines: boolean): NodeMention {
  const { id, nodeSpan, span, label, stereotypeSpan, metadata, classSpans } = node
  return {
    id,
    span: nodeSpan,
    idSpan: span,
    labelSpan: label.span,
    ...(defines && { defines }),
    ...(stereotypeSpan && { stereotypeSpan }),
    ...(metadata && { metadata: summarizeMetadata(metadata) }),
    ...(classSpans.length > 0 && { classSpans }),
  }
}
