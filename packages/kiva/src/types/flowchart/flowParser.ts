// Parses the tokens of a flow diagram into its model. The keywords and the syntax of groups differ between languages,
// so subclasses parse them.
import type { LabelType } from '../../reading/labelType.ts'
import type { TokenCursor } from '../../reading/tokenCursor.ts'
import type {
  FlowEdgeAttributes,
  FlowModel,
  LabelText,
  LinkSpec,
  SubgraphMembersOrDirection,
} from './flowDiagramModel.ts'
import type { FlowToken } from './flowLexer.ts'

const tokenSet = (...list: FlowToken[]): ReadonlySet<FlowToken> => new Set(list)

/**
 * Names of callbacks and curves are joined from these tokens. SPACE is missing, so a space ends
 * the name and what follows is parsed separately.
 */
const CALLBACK_TOKENS = tokenSet(
  'NUM',
  'UNICODE_TEXT',
  'NODE_STRING',
  'DIR',
  'DOWN',
  'MINUS',
  'COMMA',
  'COLON',
  'AMP',
  'BRKT',
  'MULT',
)
/**
 * An identifier can arrive in pieces: "1a" is the NUM "1" and the NODE_STRING "a". DEFAULT is
 * included so that "default" can name a class or a vertex. COMMA is included too, so "A,B" is read
 * as one text.
 */
const ID_TOKENS = tokenSet(
  'NUM',
  'NODE_STRING',
  'DOWN',
  'MINUS',
  'DEFAULT',
  'COMMA',
  'COLON',
  'AMP',
  'BRKT',
  'MULT',
  'UNICODE_TEXT',
)
/**
 * Unquoted titles may contain spaces and words that are keywords elsewhere. Because "end" is in
 * this set, it doesn't close the group when it is part of a title.
 */
const TITLE_TOKENS = tokenSet(
  ...([
    'NUM',
    'NODE_STRING',
    'SPACE',
    'MINUS',
    'AMP',
    'UNICODE_TEXT',
    'COLON',
    'MULT',
    'BRKT',
    'STYLE',
  ] as const),
  ...(['LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'GRAPH', 'DIR', 'DOWN', 'UP', 'START_LINK'] as const),
  ...(['subgraph', 'flow', 'connector', 'global', 'end'] as const),
)
/**
 * COMMA must stay out of this set, because it separates the declarations.
 */
const STYLE_TOKENS = tokenSet('NUM', 'NODE_STRING', 'COLON', 'SPACE', 'BRKT', 'STYLE')
const LABEL_TOKENS = tokenSet('TEXT', 'TAGSTART', 'TAGEND', 'UNICODE_TEXT')
const SHAPE_DATA_TOKENS = tokenSet('SHAPE_DATA')
const EDGE_TEXT_TOKENS = tokenSet('EDGE_TEXT', 'UNICODE_TEXT')
/**
 * The lexer adds an EOF when the text ends in its default mode, so the last statement needs no
 * line break.
 */
const STATEMENT_END_TOKENS = tokenSet('SEMI', 'NEWLINE', 'EOF', 'COMMENT')

const LABEL_TEXT_EXPECTED = "'UNICODE_TEXT', 'TEXT', 'TAGSTART'"

/** The tokens before and after a vertex's label, and the shape that they stand for. */
const BRACKET_SHAPES: readonly (readonly [open: FlowToken, close: FlowToken, shape: string])[] = [
  ['SQS', 'SQE', 'square'],
  ['PS', 'PE', 'round'],
  ['DOUBLECIRCLESTART', 'DOUBLECIRCLEEND', 'doublecircle'],
  ['(-', '-)', 'ellipse'],
  ['STADIUMSTART', 'STADIUMEND', 'stadium'],
  ['SUBROUTINESTART', 'SUBROUTINEEND', 'subroutine'],
  ['CYLINDERSTART', 'CYLINDEREND', 'cylinder'],
  ['DIAMOND_START', 'DIAMOND_STOP', 'diamond'],
  ['TAGEND', 'SQE', 'odd'],
]
/** Shapes that are written with the same bracket twice. */
const DOUBLE_BRACKET_SHAPES = new Map<FlowToken, string>([
  ['PS', 'circle'],
  ['DIAMOND_START', 'hexagon'],
])
/**
 * Slanted shapes depend on both brackets, so each opening bracket has a list of closing ones. Error messages only
 * mention the first closing bracket.
 */
const SLANTED_SHAPES = new Map<FlowToken, readonly (readonly [close: FlowToken, shape: string])[]>([
  [
    'TRAPSTART',
    [
      ['TRAPEND', 'trapezoid'],
      ['INVTRAPEND', 'lean_right'],
    ],
  ],
  [
    'INVTRAPSTART',
    [
      ['INVTRAPEND', 'inv_trapezoid'],
      ['TRAPEND', 'lean_left'],
    ],
  ],
])

/** A vertex as written, without the data that may follow in braces. */
export interface ParsedVertex {
  id: string
  label?: LabelText
  /**
   * Missing for a bare id without brackets, as is `label`.
   */
  shape?: string
  /** Properties in the form `[|key:value|text]`. */
  props?: Record<string, string>
}

export interface VertexMetadataBlock {
  text: string
  /** Indexes of the first and last token. */
  first: number
  /**
   * Inclusive: a block that starts at token 4 and has three tokens ends at 6.
   */
  last: number
}

/** The tokens that error messages list as expected. The parser may accept others as well. */
interface ExpectedTokens {
  /**
   * Used if something other than the diagram's keyword comes first.
   */
  header: string
  afterDirection: string
  /**
   * Used if no statement can start at the current token, and for an "end" that closes nothing.
   */
  statement: string
  statementEnd: string
}

/**
 * Recursive descent over the token list, without a syntax tree: vertices, links and styles go to
 * the model or to the subclass's hooks as soon as they are parsed. An error therefore leaves
 * everything that was added before it in the model, and later statements can depend on earlier
 * ones. The methods share the cursor, and the code after a call to `fail` relies on it not
 * returning.
 */
export abstract class FlowParser<Model extends FlowModel> {
  protected readonly cursor: TokenCursor<FlowToken>
  protected readonly model: Model
  /** Content of the current group, or null outside of groups. */
  protected items: SubgraphMembersOrDirection[] | null = null
  /** Data of the last vertex, until it is added to the model. */
  private pendingMetadata: VertexMetadataBlock | undefined

  protected abstract readonly expected: ExpectedTokens

  constructor(cursor: TokenCursor<FlowToken>, model: Model) {
    this.cursor = cursor
    this.model = model
  }

  // ---- Implemented by each language

  /** Parses a statement that only exists in this language. Returns false if there is none. */
  protected abstract tryParseOwnStatement(): boolean
  /** Called at an "end". Returns false if no group is open. */
  protected abstract tryCloseGroup(): boolean
  protected abstract hasOpenGroup(): boolean
  /** `first` is the index of the vertex's first token. */
  protected abstract addVertex(vertex: ParsedVertex, first: number): void
  /**
   * Called after `addVertex` for the same id, but vertices joined by "&" may have been added in
   * between.
   */
  protected abstract addVertexMetadataBlock(id: string, data: VertexMetadataBlock): void
  /**
   * Called once for each link in a chain, with all ids on both sides: "a & b --> c" passes two
   * start ids and one end id. `first` is the index of the chain's first token, not of the link's.
   */
  protected abstract addLink(startIds: string[], endIds: string[], spec: LinkSpec, first: number): void
  /**
   * `partBeforeLabel` is the opening half of a link with its text in the middle, such as the "--"
   * in "-- text -->". It is missing for links in one piece.
   */
  protected abstract destructLink(linkToParse: string, partBeforeLabel?: string): FlowEdgeAttributes
  /**
   * Receives the trimmed title or description after the model has it. Does nothing unless a
   * subclass overrides it.
   */
  protected onAccessibilityText(_text: string): void {}

  protected get tokenKind(): FlowToken {
    return this.cursor.kind
  }

  protected isAtToken(kind: FlowToken): boolean {
    return this.tokenKind === kind
  }

  protected skipWhileTokenIs(...kinds: FlowToken[]): void {
    while (kinds.includes(this.tokenKind)) this.cursor.take()
  }

  /**
   * With `expected`, at least one allowed token is required. Without it, the result may be an
   * empty string.
   */
  protected takeTokensAsText(allowedKinds: ReadonlySet<FlowToken>, expected?: string): string {
    if (expected && !allowedKinds.has(this.tokenKind)) this.cursor.fail(expected)
    let text = ''
    while (allowedKinds.has(this.tokenKind)) text += this.cursor.take()
    return text
  }

  protected parseIdentifier(): string {
    return this.takeTokensAsText(ID_TOKENS, "'NODE_STRING'")
  }

  protected expectSpace(): void {
    this.cursor.expect('SPACE')
  }

  /**
   * Also takes the token that ends the statement. A space isn't such a token, so the caller has to
   * consume spaces first.
   */
  protected expectStatementEnd(expected = this.expected.statementEnd): void {
    if (!STATEMENT_END_TOKENS.has(this.tokenKind)) this.cursor.fail(expected)
    this.cursor.take()
  }

  // ---- Document

  parseDocument(): void {
    this.skipWhileTokenIs('SPACE', 'NEWLINE', 'COMMENT')
    this.cursor.expect('GRAPH', this.expected.header)
    this.parseHeader()
    // The body is empty because parsing happens in the condition. The loop stops when the tokens
    // are used up, or at an "end" for which no group is open.
    while (this.tokenKind !== '$end' && this.tryParseStatement());
    if (this.hasOpenGroup()) this.cursor.fail("'end'")
    if (this.tokenKind !== '$end') this.cursor.fail(this.expected.statement)
  }

  protected parseHeader(): void {
    // This token already includes the line break after the keyword, so no statement end is
    // expected here.
    if (this.cursor.accept('NODIR')) {
      this.model.setDirection('TB')
      return
    }
    const direction = this.cursor.expect('DIR', "'DIR', 'NODIR'")
    // After spaces, a line break has to follow, so "LR;" is accepted but "LR ;" is not.
    if (this.tokenKind === 'SPACE') {
      this.skipWhileTokenIs('SPACE')
      this.cursor.expect('NEWLINE', "'NEWLINE', 'SPACE'")
    } else {
      // EOF counts as a statement end, so it needs its own check: a diagram can't stop right after
      // its direction.
      if (this.tokenKind === 'EOF') this.cursor.fail(this.expected.afterDirection)
      this.expectStatementEnd(this.expected.afterDirection)
    }
    this.model.setDirection(direction)
  }

  /** Parses one statement. Returns false at an "end" outside of groups. */
  protected tryParseStatement(): boolean {
    const { cursor, model } = this
    switch (this.tokenKind) {
      case 'end':
        return this.tryCloseGroup()
      // Separators that are left over between statements count as empty statements.
      case 'SEMI':
      case 'NEWLINE':
      case 'SPACE':
      case 'EOF':
      case 'COMMENT':
        cursor.take()
        return true
      case 'acc_title': {
        cursor.take()
        const title = cursor.expect('acc_title_value').trim()
        model.setAccTitle(title)
        this.onAccessibilityText(title)
        return true
      }
      case 'acc_descr':
      // The lexer skips the opening "accDescr {" without adding a token, so the block form starts
      // directly with its value.
      case 'acc_descr_multiline_value': {
        if (this.tokenKind === 'acc_descr') cursor.take()
        const isBlock = this.tokenKind === 'acc_descr_multiline_value'
        const text = (isBlock ? cursor.take() : cursor.expect('acc_descr_value')).trim()
        model.setAccDescription(text)
        this.onAccessibilityText(text)
        return true
      }
      case 'direction_tb':
      case 'direction_bt':
      case 'direction_rl':
      case 'direction_lr':
      case 'direction_td':
        // Has to come before `take`, because `tokenKind` changes with the cursor. "direction_lr"
        // becomes "LR". Outside of groups `items` is null, and the direction is dropped.
        this.items?.push({ dir: this.tokenKind.slice(-2).toUpperCase() })
        cursor.take()
        return true
      case 'CLICK':
        this.parseClickStatement()
        return true
      case 'CLASS':
        this.parseClassAssignment()
        return true
      case 'CLASSDEF':
        this.parseClassDefinition()
        return true
      case 'LINKSTYLE':
        this.parseLinkStyle()
        return true
      case 'STYLE':
        this.parseStyleStatement()
        return true
    }
    // Comes before the check for identifiers, so a subclass can claim tokens that could also start
    // a vertex. It must not consume anything if it returns false.
    if (this.tryParseOwnStatement()) return true
    // Without this check, `parseIdentifier` would fail instead, with a message that mentions only
    // a node.
    if (!ID_TOKENS.has(this.tokenKind)) cursor.fail(this.expected.statement)
    const ids = this.parseVertexChain()
    this.items?.push(ids)
    return true
  }

  protected isAtStatementEnd(): boolean {
    return STATEMENT_END_TOKENS.has(this.tokenKind)
  }

  /** Parses the id of a group. If no title follows, it is also the title. */
  protected parseSubgraphName(): LabelText {
    const quoted = this.peekQuotedLabelType()
    if (!quoted && !TITLE_TOKENS.has(this.tokenKind)) this.cursor.fail("'NODE_STRING', 'STR', 'MD_STR'")
    // A name in plain quotes becomes 'text' here, whereas `parseLabel` keeps the type 'string'.
    const type = quoted === 'markdown' ? 'markdown' : 'text'
    return { text: this.cursor.take() + this.takeTokensAsText(TITLE_TOKENS), type }
  }

  /** Parses a title in square brackets, if there is one. */
  protected parseSubgraphTitle(): LabelText | undefined {
    return this.cursor.accept('SQS') ? this.parseLabelUntil('SQE') : undefined
  }

  // ---- Vertices and links

  /** Parses a chain such as "a --> b --> c". Returns the ids of its vertices, starting with the end of the chain. */
  protected parseVertexChain(): string[] {
    const { cursor } = this
    const first = cursor.index
    let vertexIds = this.parseAmpersandSeparatedVertices()
    this.applyPendingMetadata(vertexIds)
    const chain = [vertexIds]
    // For "a --> b --> c", this adds the link from a to b, then the one from b to c. The end of
    // one link is the start of the next.
    while (this.tokenKind === 'LINK' || this.tokenKind === 'START_LINK' || this.tokenKind === 'LINK_ID') {
      const id = this.tokenKind === 'LINK_ID' ? cursor.take() : undefined
      const spec = this.parseLink()
      const next = this.parseAmpersandSeparatedVertices()
      this.applyPendingMetadata(next)
      this.addLink(vertexIds, next, { ...spec, ...(id !== undefined && { id }) }, first)
      chain.push(next)
      vertexIds = next
    }
    this.expectStatementEnd()
    // Reverses the groups but not the ids within them: "a & b --> c" gives c, a, b.
    return chain.reverse().flat()
  }

  protected applyPendingMetadata(vertexIds: readonly string[]): void {
    // The data was written after the last vertex of the group, so it belongs to that id. The list
    // has at least one entry, because a group starts with a vertex.
    if (this.pendingMetadata) this.addVertexMetadataBlock(vertexIds.at(-1)!, this.pendingMetadata)
    this.pendingMetadata = undefined
  }

  protected parseLink(): LinkSpec {
    const { cursor } = this
    if (this.tokenKind === 'LINK') {
      const spec = this.destructLink(cursor.take())
      // Text between pipes follows the complete link, as in "-->|text|".
      if (!cursor.accept('PIPE')) return spec
      const text = this.parseLabel()
      cursor.expect('PIPE', `'PIPE', ${LABEL_TEXT_EXPECTED}`)
      // The next vertex can't start with a space, so one after the closing pipe is taken here.
      cursor.accept('SPACE')
      return { ...spec, text }
    }
    const opening = cursor.expect('START_LINK', "'LINK', 'START_LINK'")
    const quoted = this.peekQuotedLabelType()
    if (!quoted && !EDGE_TEXT_TOKENS.has(this.tokenKind)) cursor.fail("'EDGE_TEXT', 'STR', 'MD_STR'")
    const text = { text: cursor.take() + this.takeTokensAsText(EDGE_TEXT_TOKENS), type: quoted ?? 'text' }
    // The text has been consumed by now, so the closing half is next. Both halves are needed to
    // describe the link.
    return { ...this.destructLink(cursor.expect('LINK', "'LINK', 'EDGE_TEXT'"), opening), text }
  }

  /** Parses vertices that are joined by "&". */
  protected parseAmpersandSeparatedVertices(): string[] {
    const { cursor } = this
    const vertexIds = [this.parseVertex()]
    for (;;) {
      const data = this.parseVertexMetadataBlock()
      if (this.tokenKind !== 'SPACE') {
        // Left for the caller, which attaches it with `applyPendingMetadata` once this method
        // returns.
        this.pendingMetadata = data
        return vertexIds
      }
      this.skipWhileTokenIs('SPACE')
      // TypeScript still considers `tokenKind` to be 'SPACE' after the check above, so a direct
      // comparison with 'AMP' wouldn't compile. The method call reads the new kind.
      if (!this.isAtToken('AMP')) {
        // The lexer includes the spaces before a link in the link's token. A separate space after
        // node data is therefore accepted only if "&" follows.
        if (data) cursor.fail("'AMP'")
        return vertexIds
      }
      cursor.take()
      // The space is required, because "a&b" without spaces is a single identifier.
      this.expectSpace()
      this.skipWhileTokenIs('SPACE')
      const next = this.parseVertex()
      if (data) this.addVertexMetadataBlock(vertexIds.at(-1)!, data)
      vertexIds.push(next)
    }
  }

  protected parseVertexMetadataBlock(): VertexMetadataBlock | undefined {
    if (this.tokenKind !== 'SHAPE_DATA') return undefined
    const first = this.cursor.index
    // The lexer splits the data at quotes, and joining the pieces restores them: `@{ a: "b" }`
    // gives ` a: "b" `, without the braces. Even `@{}` yields one empty token, so callers check
    // for the block and not for its text.
    return { text: this.takeTokensAsText(SHAPE_DATA_TOKENS), first, last: this.cursor.index - 1 }
  }

  protected parseVertex(): string {
    const first = this.cursor.index
    const id = this.parseIdentifier()
    this.addVertex({ id, ...this.parseVertexShape() }, first)
    // The vertex is added first, so its id has already been passed on when the class is set.
    if (this.cursor.accept('STYLE_SEPARATOR')) this.model.setClass(id, this.parseIdentifier())
    return id
  }

  protected parseVertexShape(): Omit<ParsedVertex, 'id'> {
    const { cursor } = this
    const opener = this.tokenKind
    // Holds exactly one pair: `[|border:red|text]` gives the property "border" with the value
    // "red".
    if (cursor.accept('VERTEX_WITH_PROPS_START')) {
      const key = cursor.expect('NODE_STRING')
      cursor.expect('COLON')
      const props = Object.fromEntries([[key, cursor.expect('NODE_STRING')]])
      cursor.expect('PIPE')
      return { label: this.parseLabelUntil('SQE'), shape: 'rect', props }
    }
    // The closing bracket decides: `[/text/]` is 'lean_right' and `[/text\]` is 'trapezoid'.
    const slanted = SLANTED_SHAPES.get(opener)
    if (slanted) {
      cursor.take()
      const label = this.parseLabel()
      const end = slanted.find(([close]) => close === this.tokenKind)
      if (!end) return cursor.fail(`'${slanted[0]![0]}', ${LABEL_TEXT_EXPECTED}`)
      cursor.take()
      return { label, shape: end[1] }
    }
    const plain = BRACKET_SHAPES.find(([open]) => open === opener)
    // No bracket follows, so nothing is consumed and the vertex is just an id.
    if (!plain) return {}
    const [open, close, shape] = plain
    cursor.take()
    // "((" arrives as two PS tokens, which makes a circle and requires two closing tokens. "((("
    // is a token of its own and doesn't get here as PS.
    const doubled = this.tokenKind === open ? DOUBLE_BRACKET_SHAPES.get(open) : undefined
    if (!doubled) return { label: this.parseLabelUntil(close), shape }
    cursor.take()
    const label = this.parseLabelUntil(close)
    cursor.expect(close)
    return { label, shape: doubled }
  }

  protected parseLabelUntil(closingToken: FlowToken): LabelText {
    const label = this.parseLabel()
    this.cursor.expect(closingToken, `'${closingToken}', ${LABEL_TEXT_EXPECTED}`)
    return label
  }

  protected peekQuotedLabelType(): LabelType | undefined {
    if (this.tokenKind === 'STR') return 'string'
    return this.tokenKind === 'MD_STR' ? 'markdown' : undefined
  }

  protected parseLabel(): LabelText {
    const quoted = this.peekQuotedLabelType()
    if (!quoted && !LABEL_TOKENS.has(this.tokenKind))
      this.cursor.fail(`${LABEL_TEXT_EXPECTED}, 'TAGEND', 'STR', 'MD_STR'`)
    // The first token determines the type, even if unquoted text follows a quoted part. An empty
    // label, as in "a[]", has failed above.
    return { text: this.cursor.take() + this.takeTokensAsText(LABEL_TOKENS), type: quoted ?? 'text' }
  }

  // ---- Styles and classes

  protected parseStyleStatement(): void {
    this.cursor.take()
    this.expectSpace()
    // "A,B" arrives as one text. Whether it is split below depends on the nodes that earlier
    // statements have added.
    const ids = this.parseIdentifier()
    this.expectSpace()
    const styles = this.parseStyleDeclarations()
    // A single node can also be called "A,B".
    for (const id of this.model.nodes.has(ids) ? [ids] : ids.split(',')) this.model.addStyles(id, styles)
    this.expectStatementEnd()
  }

  protected parseClassDefinition(): void {
    this.cursor.take()
    this.expectSpace()
    const names = this.parseIdentifier()
    this.expectSpace()
    // The names are passed on as one text, including any commas.
    this.model.addClass(names, this.parseStyleDeclarations())
    this.expectStatementEnd()
  }

  protected parseClassAssignment(): void {
    this.cursor.take()
    this.expectSpace()
    const ids = this.parseIdentifier()
    this.expectSpace()
    this.model.setClass(ids, this.parseIdentifier())
    this.expectStatementEnd()
  }

  protected parseStyleDeclarations(): string[] {
    const list: string[] = []
    // "fill:#f9f,stroke:#333" gives "fill:#f9f" and "stroke:#333". Spaces are kept, and a comma at
    // the end fails because another declaration has to follow.
    do list.push(this.takeTokensAsText(STYLE_TOKENS, "'NODE_STRING', 'NUM', 'COLON', 'BRKT'"))
    while (this.cursor.accept('COMMA'))
    return list
  }

  protected parseLinkStyle(): void {
    const { cursor, model } = this
    cursor.take()
    this.expectSpace()
    const indices: string[] = []
    if (cursor.accept('DEFAULT')) indices.push('default')
    else {
      // Indexes remain strings, so that they fit in one list with "default".
      indices.push(cursor.expect('NUM', "'NUM', 'DEFAULT'"))
      while (cursor.accept('COMMA')) indices.push(cursor.expect('NUM'))
    }
    this.expectSpace()
    if (cursor.accept('INTERPOLATE')) {
      this.expectSpace()
      const curve = this.takeTokensAsText(CALLBACK_TOKENS, "'NODE_STRING'")
      // Parsed before either update, so an error in the styles leaves the curve unchanged too.
      const styles = cursor.accept('SPACE') ? this.parseStyleDeclarations() : undefined
      model.updateLinkInterpolate(indices, curve)
      if (styles) model.updateLink(indices, styles)
    } else model.updateLink(indices, this.parseStyleDeclarations())
    this.expectStatementEnd()
  }

  // ---- Clicks

  protected parseClickStatement(): void {
    const { cursor, model } = this
    // The lexer has skipped the keyword, so the text of this token is the ids.
    const ids = cursor.take()
    // The word "href" is optional: a quoted text directly after the ids is also a URL.
    if (cursor.accept('HREF') || this.tokenKind === 'STR') this.parseClickLink(ids, cursor.expect('STR'))
    else {
      // Matches "call name(args)", where the lexer adds no token for empty parentheses. The other
      // branch reads a bare name. In both cases only the ids go to the model.
      if (cursor.accept('CALLBACKNAME')) cursor.accept('CALLBACKARGS')
      else this.takeTokensAsText(CALLBACK_TOKENS, "'NODE_STRING'")
      const tooltip = cursor.accept('SPACE') ? cursor.expect('STR') : undefined
      model.setClickEvent(ids)
      if (tooltip !== undefined) model.setTooltip(ids, tooltip)
    }
    this.expectStatementEnd()
  }

  /**
   * Handles a URL alone, with a target, with a tooltip, or with a tooltip and then a target.
   */
  protected parseClickLink(commaSeparatedIds: string, url: string): void {
    const { cursor, model } = this
    if (!cursor.accept('SPACE')) {
      model.setLink(commaSeparatedIds, url)
      return
    }
    if (this.tokenKind === 'LINK_TARGET') {
      model.setLink(commaSeparatedIds, url, cursor.take())
      return
    }
    // Without a target, a space after the URL has to be followed by a tooltip.
    const tooltip = cursor.expect('STR', "'STR', 'LINK_TARGET'")
    model.setLink(commaSeparatedIds, url, cursor.accept('SPACE') ? cursor.expect('LINK_TARGET') : undefined)
    model.setTooltip(commaSeparatedIds, tooltip)
  }
}
