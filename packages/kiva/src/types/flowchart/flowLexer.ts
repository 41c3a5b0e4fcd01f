// Splits flow diagrams into tokens, with a stack of modes for the different contexts. It never throws: if no rule
// matches, the list ends, and the parser reports the error there.
import { isBlankChar, isDigitChar, isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { isUnicodeLetter } from '../../reading/isUnicodeLetter.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import { createDirectionFinder, END_OF_DIRECTION } from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/**
 * Error messages contain these names. Some tokens only exist in one language, such as the keywords for groups
 * ("subgraph" and "flow").
 */
export type FlowToken =
  | '$end'
  | 'INVALID'
  | 'acc_title'
  | 'acc_title_value'
  | 'acc_descr'
  | 'acc_descr_value'
  | 'acc_descr_multiline_value'
  | 'SHAPE_DATA'
  | 'CALLBACKNAME'
  | 'CALLBACKARGS'
  | 'MD_STR'
  | 'STR'
  | 'STYLE'
  | 'DEFAULT'
  | 'LINKSTYLE'
  | 'INTERPOLATE'
  | 'CLASSDEF'
  | 'CLASS'
  | 'HREF'
  | 'CLICK'
  | 'GRAPH'
  | 'subgraph'
  | 'flow'
  | 'connector'
  | 'global'
  | 'end'
  | 'LINK_TARGET'
  | 'NODIR'
  | 'DIR'
  | `direction_${'tb' | 'bt' | 'rl' | 'lr' | 'td'}`
  | 'LINK_ID'
  | 'NUM'
  | 'BRKT'
  | 'STYLE_SEPARATOR'
  | 'COLON'
  | 'AMP'
  | 'SEMI'
  | 'COMMA'
  | 'MULT'
  | 'LINK'
  | 'START_LINK'
  | 'EDGE_TEXT'
  | '-)'
  | 'TEXT'
  | '(-'
  | 'STADIUMEND'
  | 'STADIUMSTART'
  | 'SUBROUTINEEND'
  | 'SUBROUTINESTART'
  | 'VERTEX_WITH_PROPS_START'
  | 'TAGEND'
  | 'CYLINDEREND'
  | 'CYLINDERSTART'
  | 'DOUBLECIRCLEEND'
  | 'DOUBLECIRCLESTART'
  | 'TRAPEND'
  | 'INVTRAPEND'
  | 'TRAPSTART'
  | 'INVTRAPSTART'
  | 'TAGSTART'
  | 'UP'
  | 'SEP'
  | 'DOWN'
  | 'COMMENT'
  | 'NODE_STRING'
  | 'MINUS'
  | 'UNICODE_TEXT'
  | 'PIPE'
  | 'PE'
  | 'PS'
  | 'SQE'
  | 'SQS'
  | 'DIAMOND_STOP'
  | 'DIAMOND_START'
  | 'NEWLINE'
  | 'SPACE'
  | 'EOF'

/** Modes for text in the middle of a link, as in "-- text -->". The style of the line determines what ends the text. */
type EdgeMode = 'normalEdge' | 'thickEdge' | 'dottedEdge'
type Mode =
  | 'default'
  | 'string'
  | 'markdown'
  | 'accTitle'
  | 'accDescr'
  | 'accDescrBlock'
  | 'direction'
  | 'text'
  | 'ellipse'
  | 'trapezoid'
  | EdgeMode
  | 'click'
  | 'callbackName'
  | 'callbackArgs'
  | 'shapeData'
  | 'shapeDataString'

/** The differences between the languages that use this lexer. */
export interface FlowDialect {
  keywords: Keywords
  /**
   * Patterns for links, by the first character of the line, such as "-" or "=". The first matching pattern is used. If
   * it has a `textMode`, the text of the link follows.
   */
  links: ReadonlyMap<string, readonly (readonly [pattern: RegExp, textMode?: EdgeMode])[]>
  /** Patterns that end the text of a link. */
  linkEnds: Partial<Record<EdgeMode, RegExp>>
  /** Characters that a link may have before its line, such as the "x" in "x--x". */
  linkMarks: string
  invisibleLink?: RegExp
  blanks: RegExp
  /** Whether the text still contains comments, which are tokens between statements. */
  hasComments: boolean
}

type Keyword = readonly [word: string, kind: FlowToken, after?: RegExp]
/** Keywords by their first letter, because the lexer looks for them at every character. */
type Keywords = ReadonlyMap<string, readonly Keyword[]>

/** The keywords of all flow diagrams. */
const FLOW_KEYWORDS: readonly Keyword[] = [
  ['classDef', 'CLASSDEF'],
  ['class', 'CLASS'],
  ['style', 'STYLE'],
  ['default', 'DEFAULT'],
  ['linkStyle', 'LINKSTYLE'],
  ['interpolate', 'INTERPOLATE'],
  ...['_self', '_blank', '_parent', '_top'].map(word => [word, 'LINK_TARGET'] as const),
]

/**
 * Groups keywords by their first letter. If a keyword consists of another one and a hyphen, it has to come first, such
 * as "flowchart-elk" before "flowchart". `after` matches white space that belongs to the token.
 */
export function groupKeywordsByFirstLetter(...dialectKeywords: Keyword[]): Keywords {
  const table = new Map<string, Keyword[]>()
  for (const keyword of [...FLOW_KEYWORDS, ...dialectKeywords]) {
    const letter = keyword[0][0]!
    const sameLetter = table.get(letter)
    if (sameLetter) sameLetter.push(keyword)
    else table.set(letter, [keyword])
  }
  return table
}

const SINGLE_CHAR_TOKENS = new Map<string, FlowToken>([
  ['#', 'BRKT'],
  ['&', 'AMP'],
  ['*', 'MULT'],
  [',', 'COMMA'],
  [';', 'SEMI'],
  ['^', 'UP'],
])

/** Texts that start a label, each with the mode for reading that label. Longer texts come first. */
const LABEL_OPENERS: readonly (readonly [text: string, kind: FlowToken, mode: Mode])[] = [
  ['(-', '(-', 'ellipse'],
  ['([', 'STADIUMSTART', 'text'],
  ['(((', 'DOUBLECIRCLESTART', 'text'],
  ['(', 'PS', 'text'],
  ['[[', 'SUBROUTINESTART', 'text'],
  ['[(', 'CYLINDERSTART', 'text'],
  ['[/', 'TRAPSTART', 'trapezoid'],
  ['[\\', 'INVTRAPSTART', 'trapezoid'],
  ['[', 'SQS', 'text'],
  ['|', 'PIPE', 'text'],
  ['{', 'DIAMOND_START', 'text'],
]

const LABEL_CLOSERS: readonly (readonly [text: string, kind: FlowToken])[] = [
  ['])', 'STADIUMEND'],
  [']]', 'SUBROUTINEEND'],
  [']', 'SQE'],
  [')]', 'CYLINDEREND'],
  [')))', 'DOUBLECIRCLEEND'],
  [')', 'PE'],
  ['|', 'PIPE'],
  ['}', 'DIAMOND_STOP'],
]

const NODE_STRING = /(?:[\w!"#$%&'*+.`?\\/]|-(?=[^>.-]))+/y

const DIRECTIONS = ['TB', 'BT', 'RL', 'LR', 'TD']

const EDGE_STROKES: Record<EdgeMode, readonly string[]> = {
  normalEdge: ['-'],
  thickEdge: ['='],
  dottedEdge: ['.', '-'],
}

/** The kind of token that is added if the text ends in this mode, for example because a quote is missing. */
const END_TOKENS: Partial<Record<Mode, FlowToken>> = {
  default: 'EOF',
  accTitle: 'acc_title_value',
  accDescr: 'acc_descr_value',
  accDescrBlock: 'acc_descr_multiline_value',
  click: 'CLICK',
  callbackName: 'CALLBACKNAME',
  callbackArgs: 'CALLBACKARGS',
}

/** Also contains the end of each token in the text, because the token's own text may have a different length. */
export interface FlowTokens extends TokenList<FlowToken> {
  ends: number[]
}

export function lexFlow(text: string, dialect: FlowDialect): FlowTokens {
  return new FlowLexer(text, dialect).runWithEnds()
}

class FlowLexer extends ModeLexer<FlowToken, Mode> {
  private readonly dialect: FlowDialect
  private readonly ends: number[] = []
  private readonly textEnd: RegExp
  private readonly trapezoidEnd: RegExp
  private hasHeader = false

  /**
   * Caches, so that the lexer doesn't repeat a search at each space: the white space that was skipped last
   * (`lastSpace`), the last position without a link (`noLinkAt`), and the end of the spaces before a possible comment
   * (`blanksEnd`).
   */
  private lastSpace = { start: -1, end: -1 }
  private noLinkAt = -1
  private blanksEnd = -1
  private readonly findDirection: ReturnType<typeof createDirectionFinder>
  /**
   * The position of the next "@" (`nextAtSign`), and the end of the current word (`currentWord`). `sign` is the
   * position of the "@" that ends an edge's id in this word, or -1.
   */
  private nextAtSign: number
  private currentWord = { end: -1, sign: -1 }

  constructor(text: string, dialect: FlowDialect) {
    super(text, 'default')
    this.dialect = dialect
    this.findDirection = createDirectionFinder(text, DIRECTIONS, END_OF_DIRECTION)
    this.nextAtSign = text.indexOf('@')
    const takeComment = dialect.hasComments ? '|%%(?!\\{)' : ''
    this.textEnd = new RegExp(`[[\\](){}|"]${takeComment}`, 'g')
    this.trapezoidEnd = new RegExp(`[\\\\[\\](){}/]${takeComment}`, 'g')
  }

  runWithEnds(): FlowTokens {
    return { ...this.tokenize(), ends: this.ends }
  }

  protected readonly endTokens = END_TOKENS

  protected readonly rules: Record<Mode, () => boolean> = {
    default: () =>
      this.takeKeyword() || this.takeDirectionStatement() || this.takeEdgeId() || this.takeOtherToken(),
    string: () => this.takeString(),
    markdown: () => this.takeMarkdown(),
    accTitle: () => this.takeTokenUntilLineEnd('acc_title_value'),
    accDescr: () => this.takeTokenUntilLineEnd('acc_descr_value'),
    accDescrBlock: () => this.tryLeaveMode('}') || this.takeTokenUntil('acc_descr_multiline_value', /\}/g),
    direction: () => this.takeDirection(),
    text: () => this.takeLabelText(),
    ellipse: () => this.takeEllipseText(),
    trapezoid: () => this.takeTrapezoidText(),
    normalEdge: () => this.takeEdgeText('normalEdge'),
    thickEdge: () => this.takeEdgeText('thickEdge'),
    dottedEdge: () => this.takeEdgeText('dottedEdge'),
    click: () =>
      this.enterString() ||
      (this.isSpace() ? this.skipCharacters(1, 'leave') : this.takeTokenUntil('CLICK', /\s/g)),
    callbackName: () => this.takeCallbackName(),
    callbackArgs: () => this.tryLeaveMode(')') || this.takeTokenUntil('CALLBACKARGS', /\)/g),
    shapeData: () => this.takeShapeData(),
    shapeDataString: () => this.takeShapeDataString(),
  }

  protected override addToken(kind: FlowToken, start: number, text: string, end = start + text.length): void {
    super.addToken(kind, start, text)
    this.ends.push(end)
  }

  private isSpace(): boolean {
    return isSpaceChar(this.text.charCodeAt(this.position))
  }

  private endOfSpace(at: number): number {
    if (at >= this.lastSpace.start && at < this.lastSpace.end) return this.lastSpace.end
    let end = at
    while (isSpaceChar(this.text.charCodeAt(end))) end++
    this.lastSpace = { start: at, end }
    return end
  }

  // ---- Statements

  private takeKeyword(): boolean {
    const { currentChar } = this
    if (currentChar === 'a' && this.startsWith('acc')) {
      const titleKeywordEnd = this.endOfMatch(/accTitle\s*:\s*/y)
      if (titleKeywordEnd >= 0) return this.takeToken('acc_title', titleKeywordEnd, 'accTitle')
      const descriptionKeywordEnd = this.endOfMatch(/accDescr\s*:\s*/y)
      if (descriptionKeywordEnd >= 0) return this.takeToken('acc_descr', descriptionKeywordEnd, 'accDescr')
      const blockOpenerEnd = this.endOfMatch(/accDescr\s*\{\s*/y)
      if (blockOpenerEnd >= 0) return this.skipCharacters(blockOpenerEnd - this.position, 'accDescrBlock')
    }
    if (currentChar === '@' && this.startsWith('@{')) {
      this.addToken('SHAPE_DATA', this.position, '', this.position + 2)
      return this.skipCharacters(2, 'shapeData')
    }
    if (currentChar === 'c') {
      const callEnd = this.endOfMatch(/call\s+/y)
      if (callEnd >= 0) return this.skipCharacters(callEnd - this.position, 'callbackName')
      const clickEnd = this.endOfMatch(/click\s+/y)
      if (clickEnd >= 0) return this.skipCharacters(clickEnd - this.position, 'click')
    }
    if (this.enterString()) return true
    const keyword = this.dialect.keywords.get(currentChar)?.find(([word]) => this.startsWithWord(word))
    if (!keyword)
      return (
        currentChar === 'h' && this.endOfMatch(/href\s/y) >= 0 && this.takeToken('HREF', this.position + 5)
      )
    const [word, kind, after] = keyword
    const end = this.position + word.length
    if (kind !== 'GRAPH') return this.takeToken(kind, after ? this.endOfMatch(after, end) : end)
    const isFirst = !this.hasHeader
    this.hasHeader = true
    return this.takeToken(kind, end, isFirst ? 'direction' : undefined)
  }

  private takeDirectionStatement(): boolean {
    const direction = this.findDirection(this.position)
    return (
      direction !== undefined &&
      this.takeToken(`direction_${direction.word.toLowerCase()}` as FlowToken, direction.end)
    )
  }

  /** Whether the "@" at this position ends the id of an edge. An "@" before "{" starts the data of a node instead. */
  private isEndOfEdgeId(at: number): boolean {
    const next = this.text[at + 1]
    return this.text[at] === '@' && next !== undefined && next !== '{' && next !== '"'
  }

  private takeEdgeId(): boolean {
    const { text, position } = this
    if (this.isSpace() || this.currentChar === '"') return false
    if (this.nextAtSign >= 0 && this.nextAtSign < position) this.nextAtSign = text.indexOf('@', position)
    if (this.nextAtSign < 0) return false
    if (position >= this.currentWord.end) {
      const space = /[\s"]/g
      space.lastIndex = position
      const end = space.exec(text)?.index ?? text.length
      let sign = end - 1
      while (sign >= this.nextAtSign && !this.isEndOfEdgeId(sign)) sign--
      this.currentWord = { end, sign: sign >= this.nextAtSign ? sign : -1 }
    }
    return this.currentWord.sign > position && this.takeToken('LINK_ID', this.currentWord.sign + 1)
  }

  private takeOtherToken(): boolean {
    const { currentChar, text, position } = this
    const code = text.charCodeAt(position)
    if (isDigitChar(code)) return this.takeToken('NUM', this.endOfMatch(/\d+/y))
    const single = SINGLE_CHAR_TOKENS.get(currentChar)
    if (single) return this.takeToken(single, position + 1)
    switch (currentChar) {
      case ':':
        return this.startsWith(':::')
          ? this.takeToken('STYLE_SEPARATOR', position + 3)
          : this.takeToken('COLON', position + 1)
      case '[':
        return this.startsWith('[|')
          ? this.takeToken('VERTEX_WITH_PROPS_START', position + 2)
          : this.takeLabelOpener()
      case '(':
      case '{':
      case '|':
        return this.takeLabelOpener()
      case '-':
        return this.takeLink() || this.takeNodeString() || this.takeToken('MINUS', position + 1)
      case '.':
      case 'o':
      case 'x':
        return this.takeLink() || this.takeNodeString()
      case '<':
        return this.takeLink() || this.takeToken('TAGSTART', position + 1)
      case '=':
        return this.takeLink()
      case '>':
        return this.takeToken('TAGEND', position + 1, 'text')
      case '\\':
        return text[position + 1] === '|' ? this.takeToken('SEP', position + 2) : this.takeNodeString()
      case 'v':
        return isWordChar(text.charCodeAt(position + 1))
          ? this.takeNodeString()
          : this.takeToken('DOWN', position + 1)
      case '~':
        return this.takeInvisibleLink()
      case '%':
        return this.takeComment(position) || this.takeNodeString()
    }
    if (isSpaceChar(code)) {
      if (this.takeLink() || this.takeComment(this.endOfBlanks())) return true
      const lineBreaksEnd = this.endOfMatch(/(?:\r?\n)+/y)
      if (lineBreaksEnd >= 0) return this.takeToken('NEWLINE', lineBreaksEnd)
      const spaceEnd = this.endOfMatch(this.dialect.blanks)
      return spaceEnd >= 0 && this.takeToken('SPACE', spaceEnd)
    }
    if (code < 128) return this.takeNodeString()
    return isUnicodeLetter(code) && this.takeToken('UNICODE_TEXT', position + 1)
  }

  /** Takes the comment at `start`, including the spaces before it. */
  private takeComment(start: number): boolean {
    const end = this.endOfComment(start)
    return end >= 0 && this.takeToken('COMMENT', end)
  }

  private endOfBlanks(): number {
    if (!this.dialect.hasComments) return this.position
    if (this.position >= this.blanksEnd) {
      this.blanksEnd = this.position
      while (isBlankChar(this.text.charCodeAt(this.blanksEnd))) this.blanksEnd++
    }
    return this.blanksEnd
  }

  /** Returns the end of the comment that starts at this position, or -1 if there is none. */
  private endOfComment(at: number): number {
    if (!this.dialect.hasComments || !this.text.startsWith('%%', at) || this.text[at + 2] === '{') return -1
    const end = this.text.indexOf('\n', at)
    return end < 0 ? this.text.length : end
  }

  private skipComment(): boolean {
    const end = this.endOfComment(this.position)
    return end >= 0 && this.skipCharacters(end - this.position)
  }

  private takeNodeString(): boolean {
    const end = this.endOfMatch(NODE_STRING)
    return end >= 0 && this.takeToken('NODE_STRING', end)
  }

  private takeLabelOpener(): boolean {
    const opener = LABEL_OPENERS.find(([text]) => this.startsWith(text))
    return opener !== undefined && this.takeToken(opener[1], this.position + opener[0].length, opener[2])
  }

  // ---- Links

  /**
   * Returns the first character of a link's line, such as the "-" in "x--x". Skips white space and the mark before the
   * line.
   */
  private strokeAfter(at: number): string | undefined {
    const start = this.endOfSpace(at)
    const char = this.text[start]
    return char && this.dialect.linkMarks.includes(char) ? this.text[start + 1] : char
  }

  private takeLink(): boolean {
    const start = this.endOfSpace(this.position)
    if (start === this.noLinkAt) return false
    const stroke = this.isNodeAtStatementStart(start) ? undefined : this.strokeAfter(this.position)
    for (const [pattern, textMode] of this.dialect.links.get(stroke ?? '') ?? []) {
      const end = this.endOfMatch(pattern, start)
      if (end >= 0) return this.takeToken(textMode ? 'START_LINK' : 'LINK', end, textMode)
    }
    if (start > this.position && this.takeInvisibleLink()) return true
    this.noLinkAt = start
    return false
  }

  /**
   * Whether there is an "x" or "o" at the start of a statement. Links can begin with these letters, but here they are
   * always nodes, because a link needs a node before it.
   */
  private isNodeAtStatementStart(start: number): boolean {
    const { text } = this
    if (text[start] !== 'x' && text[start] !== 'o') return false
    let before = start - 1
    while (isBlankChar(text.charCodeAt(before))) before--
    return before < 0 || text[before] === '\n' || text[before] === ';'
  }

  private takeInvisibleLink(): boolean {
    const end = this.endOfInvisibleLink(this.position)
    return end >= 0 && this.takeToken('LINK', end)
  }

  private endOfInvisibleLink(at: number): number {
    const { invisibleLink } = this.dialect
    return invisibleLink ? this.endOfMatch(invisibleLink, this.endOfSpace(at)) : -1
  }

  private takeEdgeText(mode: EdgeMode): boolean {
    const { text, position } = this
    const { linkEnds, linkMarks } = this.dialect
    if (this.enterString()) return true
    const strokes = EDGE_STROKES[mode]
    const endOfLink = (from: number) =>
      strokes.includes(this.strokeAfter(from) ?? '')
        ? this.endOfMatch(linkEnds[mode]!, this.endOfSpace(from))
        : -1
    const end = endOfLink(position)
    if (end >= 0) return this.takeToken('LINK', end, 'leave')
    const isStroke = (from: number) =>
      mode === 'normalEdge' ? text.startsWith('--', from) : text[from] === strokes[0]
    if (isStroke(position)) return false
    let stop = position + 1
    while (stop < text.length && text[stop] !== '"' && !isStroke(stop)) {
      if (isSpaceChar(text.charCodeAt(stop))) {
        if (endOfLink(stop) >= 0) break
        // Skip all white space at once. `endOfLink` ignores it, so the result would be the same at each space.
        stop = this.endOfSpace(stop)
        continue
      }
      if (linkMarks.includes(text[stop]!) || text[stop] === strokes[1]) if (endOfLink(stop) >= 0) break
      stop++
    }
    return this.takeToken('EDGE_TEXT', stop)
  }

  // ---- Labels

  private enterString(): boolean {
    if (this.currentChar !== '"') return false
    return this.startsWith('"`') ? this.skipCharacters(2, 'markdown') : this.skipCharacters(1, 'string')
  }

  private takeString(): boolean {
    if (this.startsWith('"`')) return this.skipCharacters(2, 'markdown')
    return this.tryLeaveMode('"') || this.takeTokenUntil('STR', /"/g)
  }

  private takeMarkdown(): boolean {
    if (this.currentChar === '`') return this.startsWith('`"') && this.skipCharacters(2, 'leave')
    return this.enterString() || this.takeTokenUntil('MD_STR', /[`"]/g)
  }

  private takeDirection(): boolean {
    if (this.enterString()) return true
    const lineBreaksEnd = this.endOfMatch(/(?:\r?\n)*\s*\n/y)
    if (lineBreaksEnd >= 0) return this.takeToken('NODIR', lineBreaksEnd, 'leave')
    for (const pattern of [/\s*(?:LR|RL|TB|BT|TD|BR)\b/y, /\s*[<>^]/y, /\s*v\b/y]) {
      const end = this.endOfMatch(pattern)
      if (end >= 0) return this.takeToken('DIR', end, 'leave')
    }
    return this.takeInvisibleLink() || this.takeLabelOpener()
  }

  private takeLabelText(): boolean {
    if (this.enterString() || this.skipComment()) return true
    if (/[([{]/.test(this.currentChar)) return this.takeLabelOpener()
    const closer = LABEL_CLOSERS.find(([text]) => this.startsWith(text))
    if (closer) return this.takeToken(closer[1], this.position + closer[0].length, 'leave')
    if ((this.currentChar === '~' || this.isSpace()) && this.takeInvisibleLink()) return true
    return this.takeTokenUntil('TEXT', this.textEnd, this.position + 1)
  }

  private takeEllipseText(): boolean {
    if (this.enterString() || this.skipComment()) return true
    if ((this.currentChar === '~' || this.isSpace()) && this.takeInvisibleLink()) return true
    if (['-)', '/)', '))'].some(end => this.startsWith(end)))
      return this.takeToken('-)', this.position + 2, 'leave')
    if (/[([{]/.test(this.currentChar)) return this.takeLabelOpener()
    if (/[)\]}]/.test(this.currentChar)) return false
    const { text } = this
    let stop = this.position + 1
    while (stop < text.length && !/["()[\]{}]/.test(text[stop]!)) {
      if (/[-/]/.test(text[stop]!) && text[stop + 1] === ')') break
      if (text[stop] === '%' && this.endOfComment(stop) >= 0) break
      const isSpace = isSpaceChar(text.charCodeAt(stop))
      if ((isSpace || text[stop] === '~') && this.endOfInvisibleLink(stop) >= 0) break
      stop = isSpace ? this.endOfSpace(stop) : stop + 1
    }
    return this.takeToken('TEXT', stop)
  }

  private takeTrapezoidText(): boolean {
    const { currentChar, position } = this
    if (this.enterString() || this.skipComment()) return true
    if ((currentChar === '~' || this.isSpace()) && this.takeInvisibleLink()) return true
    const isBeforeBracket = this.text[position + 1] === ']'
    if (currentChar === '\\' || currentChar === '/') {
      const kind = currentChar === '/' ? 'INVTRAPEND' : 'TRAPEND'
      return isBeforeBracket
        ? this.takeToken(kind, position + 2, 'leave')
        : this.takeToken('TEXT', position + 1)
    }
    if (isBeforeBracket && /[(\])?=]/.test(currentChar))
      return this.takeToken('TRAPEND', position + 2, 'leave')
    if (/[([{]/.test(currentChar)) return this.takeLabelOpener()
    if (/[\])}]/.test(currentChar)) return false
    return this.takeTokenUntil('TEXT', this.trapezoidEnd, position + 1)
  }

  // ---- Clicks and node data

  private takeCallbackName(): boolean {
    if (this.currentChar !== '(') return this.takeTokenUntil('CALLBACKNAME', /\(/g)
    const emptyArgsEnd = this.endOfMatch(/\(\s*\)/y)
    if (emptyArgsEnd >= 0) return this.skipCharacters(emptyArgsEnd - this.position, 'leave')
    this.skipCharacters(1, 'leave')
    return this.skipCharacters(0, 'callbackArgs')
  }

  private takeShapeData(): boolean {
    if (this.currentChar === '"') return this.takeToken('SHAPE_DATA', this.position + 1, 'shapeDataString')
    if (this.currentChar === '^') return false
    return this.tryLeaveMode('}') || this.takeTokenUntil('SHAPE_DATA', /[}^"]/g)
  }

  private takeShapeDataString(): boolean {
    if (this.currentChar === '"') return this.takeToken('SHAPE_DATA', this.position + 1, 'leave')
    const close = this.text.indexOf('"', this.position)
    const end = close < 0 ? this.text.length : close
    this.addToken(
      'SHAPE_DATA',
      this.position,
      this.text.slice(this.position, end).replace(/\n\s*/g, '<br/>'),
      end,
    )
    return this.skipCharacters(end - this.position)
  }
}
