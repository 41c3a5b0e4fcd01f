// The pieces that statements of use case diagrams are made of. Each reads from the current token on.
import { createGeneratedIds } from './generatedIds.ts'
import { lexUsecase } from './lexUsecase.ts'
import { type Span, usecaseErrorAt, usecaseSpanText } from './positions.ts'
import type { MetadataProperty, NodeRef, RelationshipRef, UsecaseLabel } from './records.ts'
import {
  ARROW_NAMES,
  LABEL_CAPABLE,
  LABEL_TOKENS,
  STYLE_VALUE,
  STYLE_VALUE_NAMES,
  type TokenName,
  type TokenSet,
  type UsecaseTokens,
  WORDS,
} from './tokens.ts'

/**
 * Reads the parts of statements, such as labels, styles, metadata, nodes and relationships, from a
 * list of tokens. The constructor lexes the whole text at once, and the methods share one `index`,
 * which they only move forward; decisions that need more than the current token use `peek`. Texts
 * are cut from the source by spans, which are start and end offsets. A token that doesn't fit
 * throws an error at the current position, and nothing here goes back to try another reading.
 * Subclasses build on the protected methods and continue from the same `index`.
 */
const set = (...names: TokenName[]): TokenSet => new Set(names)
/**
 * What can end a label after a markerless line. The closing token then decides the arrow type.
 */
const LABEL_CLOSERS = set('FORWARD_SOLID', 'MARKERLESS_SOLID', 'FORWARD_CIRCLE', 'FORWARD_CROSS')
/**
 * After a backward arrow the mark is already known, so only a plain line can close the label.
 */
const PLAIN_CLOSER = set('MARKERLESS_SOLID')
const KEYS = set('IDENTIFIER', 'PLAIN_STRING')
const VALUES = set('IDENTIFIER', 'PLAIN_STRING', 'TRUE', 'FALSE')
const NODES = set('IDENTIFIER', 'PLAIN_STRING', 'MARKDOWN_STRING')

/**
 * Dependencies and generalizations are left out on purpose: `parseArrow` handles them itself when
 * the lookup finds nothing.
 */
const ARROW_TYPES = new Map<TokenName, number>([
  ['FORWARD_SOLID', 0],
  ['BACKWARD_SOLID', 1],
  ['MARKERLESS_SOLID', 2],
  ['FORWARD_CIRCLE', 3],
  ['FORWARD_CROSS', 4],
  ['BACKWARD_CIRCLE', 5],
  ['BACKWARD_CROSS', 6],
])

export class UsecaseSyntax {
  protected readonly text: string
  protected readonly generatedId = createGeneratedIds()
  private readonly tokens: UsecaseTokens
  protected index = 0

  constructor(text: string) {
    this.text = text
    this.tokens = lexUsecase(text)
  }

  // ---- Tokens

  protected get type(): TokenName {
    // Relies on `index` being inside the list, unlike `peek`, which answers `EOF` beyond its end.
    return this.tokens.types[this.index]!
  }

  protected peek(distance: number): TokenName {
    return this.tokens.types[this.index + distance] ?? 'EOF'
  }

  protected span(index = this.index): Span {
    return [this.tokens.starts[index]!, this.tokens.ends[index]!]
  }

  /** Without its quotes. */
  protected innerSpan(index = this.index): Span {
    // A plain string at 4 to 9 gives 5 to 8, and a markdown string loses two characters at each
    // end. Other tokens keep their span.
    const [start, end] = this.span(index)
    const type = this.tokens.types[index]
    const quotes = type === 'PLAIN_STRING' ? 1 : type === 'MARKDOWN_STRING' ? 2 : 0
    return [start + quotes, end - quotes]
  }

  protected slice([start, end]: Span): string {
    return this.text.slice(start, end)
  }

  /** The end of the token before the current one. */
  protected get lastEnd(): number {
    // Needs at least one token to have been taken.
    return this.tokens.ends[this.index - 1]!
  }

  /** The index of the token that was taken. */
  protected take(): number {
    // Returns the index from before the step, so that callers can still ask for the token's span
    // or type.
    return this.index++
  }

  protected accept(type: TokenName): boolean {
    if (this.type !== type) return false
    this.index++
    return true
  }

  protected expect(type: TokenName): number {
    if (this.type !== type) this.failMismatch(type)
    return this.take()
  }

  protected expectOneOf(allowed: TokenSet): number {
    // Sets keep their insertion order, so the order of the names passed to `set` is the numbering
    // in the error message.
    if (!allowed.has(this.type)) this.failAlternatives([...allowed])
    return this.take()
  }

  // ---- Errors

  protected usecaseParseError(message: string): never {
    // The error points at the current token, so callers have to check a token before they take it.
    const span = this.span()
    const full = `Error parsing usecase diagram: ${message} at ${usecaseSpanText(this.text, span)}`
    throw usecaseErrorAt(this.text, span[0], full, 'syntax')
  }

  private failMismatch(name: string): never {
    const found = this.slice(this.span())
    this.usecaseParseError(`Expecting token of type --> ${name} <-- but found --> '${found}' <--`)
  }

  protected failAlternatives(names: readonly string[]): never {
    const lines = names.map((name, index) => `\n  ${index + 1}. [${name}]`).join('')
    const found = this.slice(this.span())
    this.usecaseParseError(`Expecting: one of these possible Token sequences:${lines}\nbut found: '${found}'`)
  }

  // ---- Labels, classes and lists

  protected parseUsecaseLabel(): UsecaseLabel {
    const { type } = this
    if (type === 'PLAIN_STRING' || type === 'MARKDOWN_STRING') return this.quotedLabel()
    if (!LABEL_TOKENS.has(type)) this.failAlternatives(['PLAIN_STRING', 'MARKDOWN_STRING', 'LABEL_TEXT'])
    const [start] = this.span()
    // The label is one slice from the first token to the last, so whatever the source has between
    // them is kept as written.
    while (LABEL_TOKENS.has(this.type)) this.take()
    const span = [start, this.lastEnd] as const
    return { text: this.slice(span), type: 'text', span }
  }

  private quotedLabel(): UsecaseLabel {
    // The type has to be read before `take` moves on to the next token.
    const type = this.type === 'MARKDOWN_STRING' ? 'markdown' : 'text'
    const span = this.innerSpan(this.take())
    return { text: this.slice(span), type, span }
  }

  /** Appends to both lists. */
  protected parseClassList(classes: string[], spans: Span[]): void {
    // Without a separator both lists stay as they are. Otherwise they grow together, so that a
    // class and its span have the same index.
    if (this.type !== 'CLASS_SEPARATOR') return
    this.take()
    for (const token of this.parseIdentifierList()) {
      classes.push(this.slice(this.span(token)))
      spans.push(this.span(token))
    }
  }

  protected parseIdentifierList(expectNext = () => this.expect('IDENTIFIER')): number[] {
    const tokens: number[] = []
    // At least one entry is required, and a comma must be followed by another, so a trailing comma
    // is an error.
    do tokens.push(expectNext())
    while (this.accept('COMMA'))
    return tokens
  }

  /** What gets a style. Relationships that the text gives no id are "edge-0", "edge-1" and so on. */
  protected expectTarget(): number {
    return this.type === 'CSS_IDENTIFIER' ? this.take() : this.expect('IDENTIFIER')
  }

  protected parseStyles(): string[] {
    const styles: string[] = []
    do styles.push(this.parseStyleDeclaration())
    while (this.accept('COMMA'))
    return styles
  }

  private parseStyleDeclaration(): string {
    const [start] = this.span()
    // The leading dashes of a name, as in a CSS custom property, arrive as a token of their own,
    // and a word has to follow them.
    if (this.accept('MARKERLESS_SOLID')) {
      if (!WORDS.has(this.type)) this.failMismatch('WORD')
    } else if (!WORDS.has(this.type) && this.type !== 'CSS_IDENTIFIER')
      this.failAlternatives(['WORD', 'CSS_IDENTIFIER', 'MARKERLESS_SOLID'])
    this.take()
    this.expect('COLON')
    if (!STYLE_VALUE.has(this.type)) {
      const names = STYLE_VALUE_NAMES.join('] ,[')
      const expected = `expecting at least one iteration which starts with one of these possible Token sequences::\n  <[${names}]>`
      this.usecaseParseError(`Expecting: ${expected}\nbut found: '${this.slice(this.span())}'`)
    }
    while (STYLE_VALUE.has(this.type)) this.take()
    // An unescaped comma separates declarations in `parseStyles`, so one inside a value is written
    // with a backslash. Here `a\,b` becomes `a,b`.
    return this.slice([start, this.lastEnd]).replaceAll('\\,', ',')
  }

  // ---- Metadata: `@{ key: value }`

  protected parseUsecaseMetadata(): MetadataProperty[] {
    const properties: MetadataProperty[] = []
    this.expect('METADATA_START')
    this.skipLineBreaks()
    // Empty braces are allowed and give an empty list.
    if (KEYS.has(this.type)) {
      properties.push(this.parseMetadataProperty())
      // The check only looks ahead. The loop body then takes the same separators, so the two have
      // to accept the same sequences.
      while (this.moreMetadataProperties()) {
        this.skipLineBreaks()
        this.accept('COMMA')
        this.skipLineBreaks()
        properties.push(this.parseMetadataProperty())
      }
      // One comma may also stand after the last property.
      this.accept('COMMA')
      this.skipLineBreaks()
    }
    this.expect('RBRACE')
    return properties
  }

  private skipLineBreaks(): void {
    while (this.accept('NEWLINE'));
  }

  /** They are separated by a comma, by line breaks, or by both. */
  private moreMetadataProperties(): boolean {
    // Counts tokens without taking them. A line break, a comma, a line break and a key give 3, so
    // another property follows. A key right after the value gives 0, and `parseUsecaseMetadata`
    // then fails because it expects the closing brace.
    let at = 0
    while (this.peek(at) === 'NEWLINE') at++
    if (this.peek(at) === 'COMMA') at++
    const isSeparated = at > 0
    while (this.peek(at) === 'NEWLINE') at++
    return isSeparated && KEYS.has(this.peek(at))
  }

  private parseMetadataProperty(): MetadataProperty {
    const key = this.expectOneOf(KEYS)
    this.expect('COLON')
    const value = this.expectOneOf(VALUES)
    // The token type decides, not the text: a quoted "true" is a plain string and stays text,
    // while the bare word becomes a boolean.
    const type = this.tokens.types[value]
    const [keySpan, valueSpan] = [this.innerSpan(key), this.innerSpan(value)]
    return {
      key: this.slice(keySpan),
      value: type === 'TRUE' || (type === 'FALSE' ? false : this.slice(valueSpan)),
      span: [this.span(key)[0], this.span(value)[1]],
      keySpan,
      valueSpan,
    }
  }

  // ---- Nodes and what joins them

  /** With everything that may stand behind its name. */
  protected parseUsecaseNode(isActor: boolean): NodeRef {
    const [start] = this.span()
    const node = this.parseUsecaseNodeRef(!isActor)
    // An actor can have a label in parentheses, which `parseUsecaseNodeRef` reports as an ellipse.
    // Without this line the label alone would make the actor explicit.
    if (isActor) delete node.shape
    if (this.type === 'METADATA_START') node.metadata = this.parseUsecaseMetadata()
    if (this.accept('STEREOTYPE_START')) {
      node.stereotypeSpan = this.span(this.expect('STEREOTYPE_TEXT'))
      // The span still covers the blanks that are trimmed from the text.
      node.stereotype = this.slice(node.stereotypeSpan).trim()
      this.expect('STEREOTYPE_END')
    }
    this.parseClassList(node.classes, node.classSpans)
    // Empty metadata counts, because an empty array is truthy, but a blank stereotype alone
    // doesn't, because it is trimmed to an empty string. Classes alone don't count either.
    node.explicit = Boolean(node.shape ?? node.metadata ?? node.stereotype)
    node.nodeSpan = [start, this.lastEnd]
    return node
  }

  protected parseUsecaseNodeRef(mayBeRect: boolean): NodeRef {
    if (!NODES.has(this.type)) this.failAlternatives([...NODES])
    const span = this.innerSpan()
    // The arrays are new for each node, since `parseClassList` appends to them. `nodeSpan` covers
    // just the name until `parseUsecaseNode` widens it.
    const common = { span, classes: [], classSpans: [], explicit: false, nodeSpan: span }
    const isName = this.type === 'IDENTIFIER'
    if (!isName) {
      const label = this.quotedLabel()
      // A quoted node ends here, so it never gets a shape from brackets behind it.
      return { ...common, id: this.generatedId(label.text), label, generated: true }
    }
    this.take()
    const id = this.slice(span)
    // TypeScript would take the type of the token before.
    const opening = this.peek(0)
    // For actors a square bracket isn't taken, and is left for the caller as the current token.
    const isRect = mayBeRect && opening === 'LBRACKET'
    if (!isRect && opening !== 'LPAREN')
      return { ...common, id, label: { text: id, type: 'text', span }, generated: false }
    this.take()
    const label = this.parseUsecaseLabel()
    this.expect(isRect ? 'RBRACKET' : 'RPAREN')
    return { ...common, id, label, generated: false, shape: isRect ? 'rect' : 'ellipse' }
  }

  protected parseUsecaseRelationship(): RelationshipRef {
    const [start] = this.span()
    const named: Pick<RelationshipRef, 'explicitId' | 'explicitIdSpan'> = {}
    // An identifier alone isn't enough: only the `AT` behind it makes it the relationship's id.
    if (this.type === 'IDENTIFIER' && this.peek(1) === 'AT') {
      named.explicitIdSpan = this.span(this.take())
      named.explicitId = this.slice(named.explicitIdSpan)
      this.take()
    }
    const arrow = this.parseArrow()
    const target = this.parseUsecaseNode(false)
    return { ...named, ...arrow, target, span: [start, this.lastEnd] }
  }

  private parseArrow(): Omit<RelationshipRef, 'target' | 'span'> {
    const { type } = this
    const arrowType = ARROW_TYPES.get(type)
    if (arrowType === undefined && type !== 'DEPENDENCY_ARROW' && type !== 'GENERALIZATION')
      this.failAlternatives(ARROW_NAMES)
    const arrow = this.take()
    if (type === 'GENERALIZATION') return { type: 'generalization', arrowType: 0, minlen: 1 }
    if (arrowType === undefined) return this.parseDependency()

    const length = this.slice(this.span(arrow)).length
    // Only the shortest forms can open a label: three characters for backward arrows, two for a
    // plain line. Longer ones are complete by themselves.
    const takesLabel = type.startsWith('BACKWARD')
      ? length === 3
      : type === 'MARKERLESS_SOLID' && length === 2
    const closers = type === 'MARKERLESS_SOLID' ? LABEL_CLOSERS : PLAIN_CLOSER
    // Without a closing line further on, what follows is the target. So `A -- B` joins two nodes,
    // while in `A -- uses --> B` the word is a label.
    if (!takesLabel || !this.isLabelBefore(closers))
      return { type: 'association', arrowType, minlen: this.minlenOf(arrow) }
    const label = this.parseUsecaseLabel()
    const closing = closers === PLAIN_CLOSER ? this.expect('MARKERLESS_SOLID') : this.expectOneOf(closers)
    // A backward arrow keeps its own type. A markerless one takes that of its closing token, so
    // `-- uses -->` counts as 0, a forward arrow.
    const closed = closers === PLAIN_CLOSER ? arrowType : ARROW_TYPES.get(this.tokens.types[closing]!)!
    const minlen = type === 'BACKWARD_CIRCLE' || type === 'BACKWARD_CROSS' ? 1 : this.minlenOf(closing)
    return { type: 'association', arrowType: closed, minlen, label }
  }

  private parseDependency(): Omit<RelationshipRef, 'target' | 'span'> {
    this.expect('COLON')
    const span = this.span(this.expectOneOf(set('INCLUDE', 'EXTEND')))
    // The keyword in lower case serves as both the type and the label's text, while the span keeps
    // pointing at the source.
    const type = this.slice(span).toLowerCase() as 'include' | 'extend'
    return { type, arrowType: 0, minlen: 1, label: { text: type, type: 'text', span } }
  }

  /** Longer lines keep their ends farther apart. */
  private minlenOf(arrow: number): number {
    // Only dashes count, not the marks: `-->` gives 1 and `---->` gives 3. The result is never
    // below 1.
    const dashes = this.slice(this.span(arrow)).replaceAll(/[^-]/g, '').length
    return Math.max(dashes - 1, 1)
  }

  private isLabelBefore(closers: TokenSet): boolean {
    if (!LABEL_CAPABLE.has(this.type)) return false
    // Starts at 1 because the current token has just been checked. The first token that can't
    // belong to a label has to be a closer.
    let distance = 1
    while (LABEL_CAPABLE.has(this.peek(distance))) distance++
    return closers.has(this.peek(distance))
  }
}
