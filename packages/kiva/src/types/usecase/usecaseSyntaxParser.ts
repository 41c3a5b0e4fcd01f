// Parses the parts of statements in a use case diagram, such as labels, nodes and metadata. Each method starts at the
// current token.
import { createLabelToIdMapper } from './createLabelToIdMapper.ts'
import { lexUsecase } from './lexUsecase.ts'
import {
  ARROW_TOKENS,
  KEYWORD_AND_IDENTIFIER_TOKENS,
  LABEL_OR_STRING_TOKENS,
  LABEL_TOKENS,
  STYLE_VALUE_TOKEN_NAMES,
  STYLE_VALUE_TOKENS,
  type UsecaseTokens,
  type UsecaseTokenType,
  type UsecaseTokenTypes,
} from './tokens.ts'
import { type TextSpan, usecaseErrorAt, usecaseSpanText } from './usecaseErrorPositions.ts'
import type { MetadataProperty, NodeRef, RelationshipRef, UsecaseLabel } from './usecaseSyntaxTree.ts'

const tokenSet = (...names: UsecaseTokenType[]): UsecaseTokenTypes => new Set(names)
/**
 * Closes a label that was opened by a plain line, as in `A -- label --> B`. If the opening arrow
 * already has a marker at its start, only a plain line may close the label.
 */
const ARROWS_AFTER_LABEL = tokenSet('FORWARD_SOLID', 'MARKERLESS_SOLID', 'FORWARD_CIRCLE', 'FORWARD_CROSS')
const PLAIN_LINE_AFTER_LABEL = tokenSet('MARKERLESS_SOLID')
const METADATA_KEY_TOKENS = tokenSet('IDENTIFIER', 'PLAIN_STRING')
const METADATA_VALUE_TOKENS = tokenSet('IDENTIFIER', 'PLAIN_STRING', 'TRUE', 'FALSE')
const NODE_NAME_TOKENS = tokenSet('IDENTIFIER', 'PLAIN_STRING', 'MARKDOWN_STRING')

/**
 * The numbers are indexes into `ASSOCIATION_MARKERS` in usecaseDrawing.ts, so both tables must
 * keep the same order. Dependency and generalization arrows are left out on purpose: `parseArrow`
 * relies on getting undefined for them.
 */
const ARROW_TYPES = new Map<UsecaseTokenType, number>([
  ['FORWARD_SOLID', 0],
  ['BACKWARD_SOLID', 1],
  ['MARKERLESS_SOLID', 2],
  ['FORWARD_CIRCLE', 3],
  ['FORWARD_CROSS', 4],
  ['BACKWARD_CIRCLE', 5],
  ['BACKWARD_CROSS', 6],
])

/**
 * The constructor lexes the whole text, and after that the methods only move `index` forward. Text
 * is cut from the source by offsets, so the tokens themselves carry no text.
 */
export class UsecaseSyntaxParser {
  protected readonly text: string
  protected readonly generateId = createLabelToIdMapper()
  private readonly tokens: UsecaseTokens
  protected index = 0

  constructor(text: string) {
    this.text = text
    this.tokens = lexUsecase(text)
  }

  // ---- Tokens

  protected get tokenType(): UsecaseTokenType {
    // Unlike `peekTokenType`, this has no fallback for a position after the last token, so `index`
    // must stay on an existing token.
    return this.tokens.types[this.index]!
  }

  protected peekTokenType(tokensAhead: number): UsecaseTokenType {
    return this.tokens.types[this.index + tokensAhead] ?? 'EOF'
  }

  protected tokenSpan(index = this.index): TextSpan {
    return [this.tokens.starts[index]!, this.tokens.ends[index]!]
  }

  /** Like `tokenSpan`, but without the quotes of a string. */
  protected spanWithoutQuotes(index = this.index): TextSpan {
    const [start, end] = this.tokenSpan(index)
    const type = this.tokens.types[index]
    // A plain string has one delimiter character at each end and a Markdown string has two. A
    // plain string at [5,9) therefore gives [6,8).
    const quotes = type === 'PLAIN_STRING' ? 1 : type === 'MARKDOWN_STRING' ? 2 : 0
    return [start + quotes, end - quotes]
  }

  protected textOfSpan([start, end]: TextSpan): string {
    return this.text.slice(start, end)
  }

  protected get endOfPreviousToken(): number {
    // Requires that a token has been consumed. Spans end here and not at the start of the current
    // token, so that the gap between the two tokens isn't included.
    return this.tokens.ends[this.index - 1]!
  }

  /** Moves to the next token, and returns the index of the current one. */
  protected consumeToken(): number {
    return this.index++
  }

  protected consumeTokenIf(type: UsecaseTokenType): boolean {
    if (this.tokenType !== type) return false
    this.index++
    return true
  }

  protected consumeExpectedToken(type: UsecaseTokenType): number {
    if (this.tokenType !== type) this.throwExpectedToken(type)
    return this.consumeToken()
  }

  protected consumeOneOfTokens(allowed: UsecaseTokenTypes): number {
    // The error lists the names in the order in which they were added to the set, so reordering a
    // set changes the message.
    if (!allowed.has(this.tokenType)) this.throwExpectedOneOf([...allowed])
    return this.consumeToken()
  }

  // ---- Errors

  /** Throws an error at the current token. */
  protected usecaseParseError(thrownErrorMessage: string): never {
    const span = this.tokenSpan()
    const fullMessage = `Error parsing usecase diagram: ${thrownErrorMessage} at ${usecaseSpanText(this.text, span)}`
    throw usecaseErrorAt(this.text, span[0], fullMessage, 'syntax')
  }

  /**
   * Takes any string, because "WORD" stands for a group of tokens and isn't a token type itself.
   */
  private throwExpectedToken(tokenName: string): never {
    const tokenText = this.textOfSpan(this.tokenSpan())
    this.usecaseParseError(`Expecting token of type --> ${tokenName} <-- but found --> '${tokenText}' <--`)
  }

  protected throwExpectedOneOf(tokenNames: readonly string[]): never {
    const lines = tokenNames.map((name, index) => `\n  ${index + 1}. [${name}]`).join('')
    const tokenText = this.textOfSpan(this.tokenSpan())
    this.usecaseParseError(
      `Expecting: one of these possible Token sequences:${lines}\nbut found: '${tokenText}'`,
    )
  }

  // ---- Labels, classes and lists

  protected parseUsecaseLabel(): UsecaseLabel {
    const { tokenType } = this
    if (tokenType === 'PLAIN_STRING' || tokenType === 'MARKDOWN_STRING') return this.parseQuotedLabel()
    if (!LABEL_TOKENS.has(tokenType))
      this.throwExpectedOneOf(['PLAIN_STRING', 'MARKDOWN_STRING', 'LABEL_TEXT'])
    const [start] = this.tokenSpan()
    // Keywords are label tokens too, so they can occur in an unquoted label. Quoted strings are
    // not, and end it. The text is cut from the source as one piece, which keeps the spacing
    // between the words.
    while (LABEL_TOKENS.has(this.tokenType)) this.consumeToken()
    const span = [start, this.endOfPreviousToken] as const
    return { text: this.textOfSpan(span), type: 'text', span }
  }

  /**
   * The current token must be one of the two string tokens, since the type isn't checked again
   * here.
   */
  private parseQuotedLabel(): UsecaseLabel {
    const type = this.tokenType === 'MARKDOWN_STRING' ? 'markdown' : 'text'
    const span = this.spanWithoutQuotes(this.consumeToken())
    return { text: this.textOfSpan(span), type, span }
  }

  /** Appends the names of the classes to the first list, and their positions to the second. */
  protected parseClassList(classes: string[], classSpans: TextSpan[]): void {
    if (this.tokenType !== 'CLASS_SEPARATOR') return
    this.consumeToken()
    for (const token of this.parseIdentifierList()) {
      classes.push(this.textOfSpan(this.tokenSpan(token)))
      classSpans.push(this.tokenSpan(token))
    }
  }

  /**
   * Requires at least one item, and another one after every comma, so a trailing comma is an
   * error. Callers can pass their own function to accept other tokens as items.
   */
  protected parseIdentifierList(consumeIdentifier = () => this.consumeExpectedToken('IDENTIFIER')): number[] {
    const tokens: number[] = []
    do tokens.push(consumeIdentifier())
    while (this.consumeTokenIf('COMMA'))
    return tokens
  }

  /**
   * Takes the id of an element that gets a style or class. Relationships without an id in the text are called "edge-0",
   * "edge-1" and so on.
   */
  protected consumeStyleTargetToken(): number {
    return this.tokenType === 'CSS_IDENTIFIER' ? this.consumeToken() : this.consumeExpectedToken('IDENTIFIER')
  }

  protected parseStyleDeclarations(): string[] {
    const styles: string[] = []
    do styles.push(this.parseStyleDeclaration())
    while (this.consumeTokenIf('COMMA'))
    return styles
  }

  private parseStyleDeclaration(): string {
    const [start] = this.tokenSpan()
    // A property name can start with two dashes, like the CSS custom property `--x`. The lexer
    // returns these dashes as a line token, which must be followed by a word.
    if (this.consumeTokenIf('MARKERLESS_SOLID')) {
      if (!KEYWORD_AND_IDENTIFIER_TOKENS.has(this.tokenType)) this.throwExpectedToken('WORD')
    } else if (!KEYWORD_AND_IDENTIFIER_TOKENS.has(this.tokenType) && this.tokenType !== 'CSS_IDENTIFIER')
      this.throwExpectedOneOf(['WORD', 'CSS_IDENTIFIER', 'MARKERLESS_SOLID'])
    this.consumeToken()
    this.consumeExpectedToken('COLON')
    if (!STYLE_VALUE_TOKENS.has(this.tokenType)) {
      const names = STYLE_VALUE_TOKEN_NAMES.join('] ,[')
      const expected = `expecting at least one iteration which starts with one of these possible Token sequences::\n  <[${names}]>`
      this.usecaseParseError(`Expecting: ${expected}\nbut found: '${this.textOfSpan(this.tokenSpan())}'`)
    }
    // A plain comma isn't a value token and so ends the declaration, while an escaped one belongs
    // to the value. `font:a\,b,color:red` gives "font:a,b" and "color:red".
    while (STYLE_VALUE_TOKENS.has(this.tokenType)) this.consumeToken()
    return this.textOfSpan([start, this.endOfPreviousToken]).replaceAll('\\,', ',')
  }

  // ---- Metadata: `@{ key: value }`

  protected parseUsecaseMetadata(): MetadataProperty[] {
    const properties: MetadataProperty[] = []
    this.consumeExpectedToken('METADATA_START')
    this.skipLineBreaks()
    if (METADATA_KEY_TOKENS.has(this.tokenType)) {
      properties.push(this.parseMetadataProperty())
      // The lookahead has already confirmed a separator and a key, so the steps in the loop can
      // skip line breaks and the comma without checking them again. Repeated keys are all kept, in
      // the order of the text.
      while (this.moreMetadataProperties()) {
        this.skipLineBreaks()
        this.consumeTokenIf('COMMA')
        this.skipLineBreaks()
        properties.push(this.parseMetadataProperty())
      }
      // Allows a comma after the last property. Empty metadata skips this whole block and returns
      // an empty list.
      this.consumeTokenIf('COMMA')
      this.skipLineBreaks()
    }
    this.consumeExpectedToken('RBRACE')
    return properties
  }

  private skipLineBreaks(): void {
    while (this.consumeTokenIf('NEWLINE'));
  }

  /** Whether another property follows. Properties are separated by a comma, by line breaks, or by both. */
  private moreMetadataProperties(): boolean {
    // Only looks ahead and consumes nothing. For a line break, a comma, another line break and a
    // key, `at` becomes 1, 2 and then 3, and the result is true. Without a separator the result is
    // false, and the caller then fails because it expects the closing brace.
    let at = 0
    while (this.peekTokenType(at) === 'NEWLINE') at++
    if (this.peekTokenType(at) === 'COMMA') at++
    const isSeparated = at > 0
    while (this.peekTokenType(at) === 'NEWLINE') at++
    return isSeparated && METADATA_KEY_TOKENS.has(this.peekTokenType(at))
  }

  private parseMetadataProperty(): MetadataProperty {
    const key = this.consumeOneOfTokens(METADATA_KEY_TOKENS)
    this.consumeExpectedToken('COLON')
    const value = this.consumeOneOfTokens(METADATA_VALUE_TOKENS)
    // The token type decides about booleans, not the text: an unquoted true becomes a boolean, but
    // a quoted "true" is a plain string and stays text.
    const type = this.tokens.types[value]
    const [keySpan, valueSpan] = [this.spanWithoutQuotes(key), this.spanWithoutQuotes(value)]
    return {
      key: this.textOfSpan(keySpan),
      value: type === 'TRUE' || (type === 'FALSE' ? false : this.textOfSpan(valueSpan)),
      span: [this.tokenSpan(key)[0], this.tokenSpan(value)[1]],
      keySpan,
      valueSpan,
    }
  }

  // ---- Nodes and relationships

  /** Parses a node with everything that can follow its name: a label, metadata, a stereotype and classes. */
  protected parseUsecaseNode(isActor: boolean): NodeRef {
    const [start] = this.tokenSpan()
    const node = this.parseUsecaseNodeRef(!isActor)
    // Parentheses after the name of an actor only set its label. If the shape were kept,
    // `explicit` below would be true for every actor with such a label.
    if (isActor) delete node.shape
    if (this.tokenType === 'METADATA_START') node.metadata = this.parseUsecaseMetadata()
    if (this.consumeTokenIf('STEREOTYPE_START')) {
      node.stereotypeSpan = this.tokenSpan(this.consumeExpectedToken('STEREOTYPE_TEXT'))
      node.stereotype = this.textOfSpan(node.stereotypeSpan).trim()
      this.consumeExpectedToken('STEREOTYPE_END')
    }
    this.parseClassList(node.classes, node.classSpans)
    // Tells whether the node has more than a name, label or classes. Empty metadata counts as
    // well, because an empty list is truthy.
    node.explicit = Boolean(node.shape ?? node.metadata ?? node.stereotype)
    // Replaces the span of the bare name, which `parseUsecaseNodeRef` has set, by one that
    // includes everything after the name.
    node.nodeSpan = [start, this.endOfPreviousToken]
    return node
  }

  /** Parses the name of a node, and the label in parentheses or brackets after it. */
  protected parseUsecaseNodeRef(isRectangleAllowed: boolean): NodeRef {
    if (!NODE_NAME_TOKENS.has(this.tokenType)) this.throwExpectedOneOf([...NODE_NAME_TOKENS])
    const span = this.spanWithoutQuotes()
    // The lists are created anew for each node, because `parseClassList` appends to them.
    const common = { span, classes: [], classSpans: [], explicit: false, nodeSpan: span }
    const isIdentifier = this.tokenType === 'IDENTIFIER'
    // A quoted name serves as the label, and the id is generated from it. This returns before the
    // check for an opening bracket, so a quoted name can't have a second label.
    if (!isIdentifier) {
      const label = this.parseQuotedLabel()
      return { ...common, id: this.generateId(label.text), label, generated: true }
    }
    this.consumeToken()
    const id = this.textOfSpan(span)
    // Don't use `this.tokenType` here. TypeScript would assume that it still has the value that was checked above.
    const opening = this.peekTokenType(0)
    // If rectangles aren't allowed, a bracket isn't consumed. The name is then returned as its own
    // label, and the caller has to deal with the bracket.
    const isRect = isRectangleAllowed && opening === 'LBRACKET'
    if (!isRect && opening !== 'LPAREN')
      return { ...common, id, label: { text: id, type: 'text', span }, generated: false }
    this.consumeToken()
    const label = this.parseUsecaseLabel()
    this.consumeExpectedToken(isRect ? 'RBRACKET' : 'RPAREN')
    return { ...common, id, label, generated: false, shape: isRect ? 'rect' : 'ellipse' }
  }

  protected parseUsecaseRelationship(): RelationshipRef {
    const [start] = this.tokenSpan()
    const idFields: Pick<RelationshipRef, 'explicitId' | 'explicitIdSpan'> = {}
    // An identifier is an edge id only if an "@" token follows, as in `e1@-->`. The source node
    // isn't part of the result, so it must have been consumed before this call.
    if (this.tokenType === 'IDENTIFIER' && this.peekTokenType(1) === 'AT') {
      idFields.explicitIdSpan = this.tokenSpan(this.consumeToken())
      idFields.explicitId = this.textOfSpan(idFields.explicitIdSpan)
      this.consumeToken()
    }
    const arrow = this.parseArrow()
    const target = this.parseUsecaseNode(false)
    return { ...idFields, ...arrow, target, span: [start, this.endOfPreviousToken] }
  }

  /** An arrow can contain a label: `A -- label --> B` or `A <-- label -- B`. */
  private parseArrow(): Omit<RelationshipRef, 'target' | 'span'> {
    const { tokenType } = this
    const arrowType = ARROW_TYPES.get(tokenType)
    if (arrowType === undefined && tokenType !== 'DEPENDENCY_ARROW' && tokenType !== 'GENERALIZATION')
      this.throwExpectedOneOf(ARROW_TOKENS)
    const arrow = this.consumeToken()
    if (tokenType === 'GENERALIZATION') return { type: 'generalization', arrowType: 0, minlen: 1 }
    // Generalizations have returned above, so an undefined type can only mean a dependency arrow
    // here.
    if (arrowType === undefined) return this.parseIncludeOrExtend()

    const length = this.textOfSpan(this.tokenSpan(arrow)).length
    // Only the shortest form can open a label: three characters for backward arrows, two for a
    // plain line. A longer arrow is complete, and the target follows it.
    const canHaveLabel = tokenType.startsWith('BACKWARD')
      ? length === 3
      : tokenType === 'MARKERLESS_SOLID' && length === 2
    const closers = tokenType === 'MARKERLESS_SOLID' ? ARROWS_AFTER_LABEL : PLAIN_LINE_AFTER_LABEL
    // The words after `--` can be a label or the target, and only the token behind them tells
    // which. In `A -- x --> B` an arrow follows, so "x" is the label. In `A -- B` none follows, so
    // "B" is the target.
    if (!canHaveLabel || !this.hasLabelBefore(closers))
      return { type: 'association', arrowType, minlen: this.minRanksBetweenEnds(arrow) }
    const label = this.parseUsecaseLabel()
    const closing =
      closers === PLAIN_LINE_AFTER_LABEL
        ? this.consumeExpectedToken('MARKERLESS_SOLID')
        : this.consumeOneOfTokens(closers)
    // A marker at the start is known from the opening arrow, but after a plain line the closing
    // arrow decides: `A -- x --> B` gives 0, and `A <-- x -- B` keeps 1.
    const closedArrowType =
      closers === PLAIN_LINE_AFTER_LABEL ? arrowType : ARROW_TYPES.get(this.tokens.types[closing]!)!
    // The closing part determines the length, so `-- x --->` gives 2. Labeled arrows that start
    // with a circle or cross always get 1.
    const minlen =
      tokenType === 'BACKWARD_CIRCLE' || tokenType === 'BACKWARD_CROSS'
        ? 1
        : this.minRanksBetweenEnds(closing)
    return { type: 'association', arrowType: closedArrowType, minlen, label }
  }

  private parseIncludeOrExtend(): Omit<RelationshipRef, 'target' | 'span'> {
    this.consumeExpectedToken('COLON')
    const span = this.tokenSpan(this.consumeOneOfTokens(tokenSet('INCLUDE', 'EXTEND')))
    // Lowercase text is needed because it becomes the relationship type, which later code compares
    // with "include" and "extend".
    const type = this.textOfSpan(span).toLowerCase() as 'include' | 'extend'
    return { type, arrowType: 0, minlen: 1, label: { text: type, type: 'text', span } }
  }

  /** Returns the minimum number of ranks between both ends. More dashes in the arrow mean a longer line. */
  private minRanksBetweenEnds(arrowTokenIndex: number): number {
    // Counts only the dashes and ignores markers: `-->` gives 1 and `---->` gives 3. The result is
    // never below 1.
    const dashes = this.textOfSpan(this.tokenSpan(arrowTokenIndex)).replaceAll(/[^-]/g, '').length
    return Math.max(dashes - 1, 1)
  }

  /**
   * Scans past all label tokens and strings without moving `index`, so that the caller can still
   * parse them as a label or as the target.
   */
  private hasLabelBefore(endTokens: UsecaseTokenTypes): boolean {
    if (!LABEL_OR_STRING_TOKENS.has(this.tokenType)) return false
    let distance = 1
    while (LABEL_OR_STRING_TOKENS.has(this.peekTokenType(distance))) distance++
    return endTokens.has(this.peekTokenType(distance))
  }
}
