// The statements of a use case diagram.
import { buildUsecaseModel } from './buildModel.ts'
import { parseJsonObjectRoot } from './jsonTable.ts'
import type { UsecaseModel } from './model.ts'
import { type Span, usecaseLineColumn } from './positions.ts'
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
} from './records.ts'
import { UsecaseSyntax } from './syntax.ts'
import { ARROW_NAMES, type TokenName, type TokenSet } from './tokens.ts'

const KEYWORD_STARTS: readonly TokenName[] = [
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
const NAME_STARTS: readonly TokenName[] = ['IDENTIFIER', 'PLAIN_STRING', 'MARKDOWN_STRING']
const STATEMENT_STARTS: TokenSet = new Set(['NEWLINE', 'COMMENT', ...KEYWORD_STARTS, ...NAME_STARTS])
const BOUNDARY_STARTS: TokenSet = new Set(['NEWLINE', 'COMMENT', 'ACTOR', ...NAME_STARTS])
const RELATIONSHIP_STARTS: TokenSet = new Set(['IDENTIFIER', ...ARROW_NAMES])
const NODE_FOLLOWERS: readonly TokenName[] = [
  ...(['STEREOTYPE_START', 'CLASS_SEPARATOR', 'IDENTIFIER'] as const),
  ...ARROW_NAMES,
  ...(['NEWLINE', 'EOF'] as const),
]
const METADATA_OPENERS: readonly TokenName[] = ['NEWLINE', 'IDENTIFIER', 'PLAIN_STRING', 'RBRACE']
const STATEMENT_END: TokenSet = new Set(['NEWLINE', 'EOF'])
const DIRECTIONS: TokenSet = new Set(['TD', 'TB', 'BT', 'LR', 'RL'])

/** Words of a similar language, which would become use cases here. */
const REJECTED = new Set(['allowmixing', 'newpage', 'package', 'rectangle', 'skinparam'])

/** What may begin a line, as a message lists it. */
function statementPaths(): string[] {
  const metadata = NAME_STARTS.flatMap(name =>
    METADATA_OPENERS.map(next => `${name}, METADATA_START, ${next}`),
  )
  const nodes = NAME_STARTS.flatMap(name => {
    const labels = name === 'IDENTIFIER' ? ['LPAREN', 'LBRACKET'] : []
    return [...labels, ...NODE_FOLLOWERS].map(next => `${name}, ${next}`)
  })
  return [...KEYWORD_STARTS, ...metadata, ...nodes, ...metadata]
}

export function parseUsecase(text: string, title: string | undefined): UsecaseModel {
  return new UsecaseParser(text).parse(title)
}

const summaryOf = (properties: readonly MetadataProperty[]) =>
  properties.map(({ key, span, keySpan, valueSpan }) => ({ key, span, keySpan, valueSpan }))

const mentionOf = (id: string, span: Span): NodeMention => ({ id, span, idSpan: span })

type Record = Omit<UsecaseStatement, 'span'>

class UsecaseParser extends UsecaseSyntax {
  private readonly parsed = newParsedUsecase()
  private readonly tables: [declared: UsecaseJsonDecl, literal: Span][] = []
  /** The system boundary that is being read. */
  private boundary: UsecaseBoundaryDecl | undefined
  private statementEnd = 0
  private edgeCount = 0

  parse(title: string | undefined): UsecaseModel {
    const { text, parsed } = this
    const header = this.span(this.expect('USECASE'))
    this.parseStatementEnd()
    const outline: UsecaseStatement[] = []
    while (STATEMENT_STARTS.has(this.type)) outline.push(this.readUsecaseStatement())
    if (this.type !== 'EOF')
      this.usecaseParseError(`Redundant input, expecting EOF but found: ${this.slice(this.span())}`)
    for (const [declared, literal] of this.tables)
      Object.assign(
        declared,
        parseJsonObjectRoot(this.slice(literal), () => usecaseLineColumn(text, literal[0])),
      )
    return buildUsecaseModel(text, parsed, header, outline, title)
  }

  private parseStatementEnd(): void {
    this.statementEnd = this.lastEnd
    if (!STATEMENT_END.has(this.type)) this.failAlternatives([...STATEMENT_END])
    this.accept('NEWLINE')
  }

  private readUsecaseStatement(): UsecaseStatement {
    const [start, end] = this.span()
    if (this.accept('NEWLINE')) return { kind: 'blank', span: [start, end] }
    let record: Record
    if (this.accept('COMMENT')) {
      this.parseStatementEnd()
      record = { kind: 'comment' }
    } else if (!this.boundary) record = this.parseUsecaseLine()
    else record = this.type === 'ACTOR' ? this.parseActorStatement() : this.parseUsecaseStatement()
    const span = [start, this.statementEnd] as const
    for (const edge of record.edges ?? []) edge.span = span
    // Metadata knows the record that it stands in, so this must stay the same one.
    return Object.assign(record, { span })
  }

  private parseUsecaseLine(): Record {
    const read = this.statements[this.type as keyof typeof this.statements]
    if (read) return read()
    const isMetadata = this.peek(1) === 'METADATA_START'
    if (isMetadata && METADATA_OPENERS.includes(this.peek(2))) return this.metadataStatement()
    if (isMetadata || !this.isNodeStatement()) this.failAlternatives(statementPaths())
    return this.parseUsecaseStatement()
  }

  private isNodeStatement(): boolean {
    const isName = this.type === 'IDENTIFIER'
    if (isName && REJECTED.has(this.slice(this.span()).toLowerCase())) return false
    const next = this.peek(1)
    return NODE_FOLLOWERS.includes(next) || (isName && (next === 'LPAREN' || next === 'LBRACKET'))
  }

  // ---- Statements that begin with a word of the language

  private readonly statements = {
    ACC_TITLE_LINE: () => {
      this.parsed.accTitle = this.afterColon()
      return this.ended({ kind: 'accTitle' })
    },
    ACC_DESCR_LINE: () => {
      this.parsed.accDescription = this.afterColon()
      return this.ended({ kind: 'accDescr' })
    },
    ACC_DESCR_BLOCK: () => {
      const written = this.slice(this.span(this.take()))
      this.parsed.accDescription = written.slice(written.indexOf('{') + 1, -1).trim()
      return this.ended({ kind: 'accDescr' })
    },
    DIRECTION: () => {
      this.take()
      const direction = this.slice(this.span(this.expectOneOf(DIRECTIONS)))
      this.parsed.direction = direction === 'TD' ? 'TB' : direction
      return this.ended({ kind: 'direction' })
    },
    ACTOR: () => this.parseActorStatement(),
    SYSTEM_BOUNDARY: () => this.systemBoundary(),
    NOTE: () => {
      this.take()
      this.expect('FOR')
      const span = this.span(this.expect('IDENTIFIER'))
      const target = this.slice(span)
      const label = this.parseUsecaseLabel()
      const ref = `note-${this.parsed.notes.length}`
      this.parsed.notes.push({ target, span, label })
      return this.ended({ kind: 'note', ref, refSpan: label.span, nodes: [mentionOf(target, span)] })
    },
    JSON_DECLARATION_START: () => this.table(),
    CLASS_DEF: () => {
      this.take()
      const names = this.spansOf(this.parseIdentifierList())
      this.parsed.classDefs.push({ ids: names.map(span => this.slice(span)), styles: this.parseStyles() })
      return this.ended({ kind: 'classDef', ref: this.slice(names[0]!), refSpan: names[0]! })
    },
    CLASS: () => {
      this.take()
      const written = this.parseIdentifierList(() => this.expectTarget())
      const targets = this.spansOf(written).map(span => ({ id: this.slice(span), span }))
      const names = this.spansOf(this.parseIdentifierList())
      this.parsed.classes.push({ targets, classes: names.map(span => this.slice(span)) })
      const nodes = targets.map(({ id, span }) => mentionOf(id, span))
      return this.ended({ kind: 'classAssign', ref: this.slice(names[0]!), refSpan: names[0]!, nodes })
    },
    STYLE: () => {
      this.take()
      const span = this.span(this.expectTarget())
      const target = this.slice(span)
      this.parsed.styles.push({ target, span, styles: this.parseStyles() })
      return this.ended({ kind: 'style', nodes: [mentionOf(target, span)] })
    },
  }

  private ended(record: Record): Record {
    this.parseStatementEnd()
    return record
  }

  private spansOf(tokens: readonly number[]): Span[] {
    return tokens.map(token => this.span(token))
  }

  private afterColon(): string {
    const written = this.slice(this.span(this.take()))
    return written.slice(written.indexOf(':') + 1).trim()
  }

  private table(): Record {
    const [start, end] = this.span(this.take())
    const literal = this.span(this.expect('JSON_OBJECT_LITERAL'))
    const classes: string[] = []
    const classSpans: Span[] = []
    this.parseClassList(classes, classSpans)
    const [written, id = ''] = /^json[ \t]+(\w+)/.exec(this.slice([start, end]))!
    const span = [start + written.length - id.length, start + written.length] as const
    const declared = { id, value: {}, propertyOrder: new Map(), span, classes }
    this.parsed.jsons.push(declared)
    this.tables.push([declared, literal])
    const node: NodeMention = { ...mentionOf(id, span), defines: true, classSpans }
    return this.ended({ kind: 'json', nodes: [node], classSpans })
  }

  private systemBoundary(): Record {
    this.take()
    const { id, label, span, generated } = this.parseUsecaseNodeRef(true)
    const properties = this.type === 'METADATA_START' ? this.parseUsecaseMetadata() : undefined
    const classes: string[] = []
    const classSpans: Span[] = []
    this.parseClassList(classes, classSpans)
    this.parseStatementEnd()
    const boundary = { id, label, span, generated, classes }
    this.parsed.boundaries.push(boundary)
    this.boundary = boundary
    const children: UsecaseStatement[] = []
    while (BOUNDARY_STARTS.has(this.type)) children.push(this.readUsecaseStatement())
    this.boundary = undefined
    const endSpan = this.span(this.expect('END'))
    this.parseStatementEnd()
    const record: Record = {
      kind: 'group',
      group: id,
      idSpan: span,
      titleSpan: label.span,
      endSpan,
      classSpans,
      ...(children.length > 0 && { children }),
    }
    return properties ? this.withMetadata(record, id, span, properties) : record
  }

  private metadataStatement(): Record {
    const isName = this.type === 'IDENTIFIER'
    const span = this.innerSpan(this.take())
    const id = isName ? this.slice(span) : this.generatedId(this.slice(span))
    const record = { kind: 'metadata', nodes: [mentionOf(id, span)] }
    return this.ended(this.withMetadata(record, id, span, this.parseUsecaseMetadata()))
  }

  private withMetadata(record: Record, target: string, span: Span, properties: MetadataProperty[]): Record {
    const statement = Object.assign(record, { metadata: summaryOf(properties), span })
    this.parsed.metadata.push({ target, span, properties, statement })
    return statement
  }

  // ---- Nodes and relationships

  private parseActorStatement(): Record {
    this.take()
    const actors = [this.parseUsecaseNode(true)]
    while (this.accept('COMMA')) actors.push(this.parseUsecaseNode(true))
    const relationship = actors.length === 1 ? this.relationship() : undefined
    this.parseStatementEnd()
    for (const actor of actors) this.addElement(actor, 'actor')
    const nodes = actors.map(actor => nodeMention(actor, true))
    return relationship
      ? this.buildEdgeStatement(actors[0]!, true, relationship, nodes)
      : { kind: 'node', nodes }
  }

  private parseUsecaseStatement(): Record {
    const node = this.parseUsecaseNode(false)
    const relationship = this.relationship()
    this.parseStatementEnd()
    if (!relationship) {
      node.explicit = true
      node.shape ??= 'ellipse'
    }
    if (node.explicit) this.addElement(node, 'usecase')
    const nodes = [nodeMention(node, node.explicit)]
    return relationship
      ? this.buildEdgeStatement(node, node.explicit, relationship, nodes)
      : { kind: 'node', nodes }
  }

  /** Boundaries hold none. */
  private relationship(): RelationshipRef | undefined {
    return !this.boundary && RELATIONSHIP_STARTS.has(this.type) ? this.parseUsecaseRelationship() : undefined
  }

  private addElement(node: NodeRef, kind: UsecaseElementDecl['kind']): void {
    const { id, label, span, generated, shape, metadata, stereotype, classes } = node
    this.parsed.elements.push({
      id,
      kind,
      label,
      span,
      generated,
      classes,
      ...(this.boundary && { parent: this.boundary }),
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
  ): Record {
    if (target.explicit) this.addElement(target, 'usecase')
    const { span, label } = relationship
    const named = explicitId !== undefined && { id: explicitId, idSpan: explicitIdSpan! }
    this.parsed.relationships.push({
      ...relationship,
      ...named,
      source: endpointOf(source, declares),
      target: endpointOf(target, target.explicit),
    })
    const edge = {
      id: explicitId ?? `edge-${this.edgeCount++}`,
      span,
      ...(explicitIdSpan && { idSpan: explicitIdSpan }),
      ...(label && { labelSpan: label.span }),
    }
    return { kind: 'edge', nodes: [...nodes, nodeMention(target, target.explicit)], edges: [edge] }
  }
}

function endpointOf({ id, label, span, generated, classes }: NodeRef, declares: boolean): UsecaseEndpoint {
  return { id, label, span, generated, declares, classed: classes.length > 0 }
}

function nodeMention(node: NodeRef, defines: boolean): NodeMention {
  const { id, nodeSpan, span, label, stereotypeSpan, metadata, classSpans } = node
  return {
    id,
    span: nodeSpan,
    idSpan: span,
    labelSpan: label.span,
    ...(defines && { defines }),
    ...(stereotypeSpan && { stereotypeSpan }),
    ...(metadata && { metadata: summaryOf(metadata) }),
    ...(classSpans.length > 0 && { classSpans }),
  }
}
