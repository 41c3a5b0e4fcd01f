// Cuts the text of a flow diagram into tokens. What a character means depends on where it stands, so the lexer keeps a
// stack of modes. It never fails: where nothing fits it ends the list, and the parser says so when it gets there.
import { isBlankChar, isDigitChar, isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { isUnicodeLetter } from '../../reading/letters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import { createDirectionFinder } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** As error messages name them. Each language has its own words for groups. */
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

/** The text of a link stands between two parts of it; what ends it depends on its strokes. */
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

/** Where the languages that share this lexer differ. */
export interface FlowDialect {
  keywords: Keywords
  /** By the character that a link's strokes begin with: what it may be, in the order in which that is tried. */
  links: ReadonlyMap<string, readonly (readonly [pattern: RegExp, textMode?: EdgeMode])[]>
  /** What ends the text of a link. */
  linkEnds: Partial<Record<EdgeMode, RegExp>>
  /** What may stand before the strokes. */
  linkMarks: string
  invisibleLink?: RegExp
  blanks: RegExp
  /** Comments reach the lexer, and are tokens between statements. */
  hasComments: boolean
}

type Keyword = readonly [word: string, kind: FlowToken, after?: RegExp]
/** By their first letter: the lexer asks at every character. */
type Keywords = ReadonlyMap<string, readonly Keyword[]>

/** Every flow diagram has these. */
const FLOW_KEYWORDS: readonly Keyword[] = [
  ['classDef', 'CLASSDEF'],
  ['class', 'CLASS'],
  ['style', 'STYLE'],
  ['default', 'DEFAULT'],
  ['linkStyle', 'LINKSTYLE'],
  ['interpolate', 'INTERPOLATE'],
  ...['_self', '_blank', '_parent', '_top'].map(word => [word, 'LINK_TARGET'] as const),
]

/** Each with the white space that belongs to its token. What another word begins with comes after that word. */
export function keywordsOf(...own: Keyword[]): Keywords {
  const table = new Map<string, Keyword[]>()
  for (const keyword of [...FLOW_KEYWORDS, ...own]) {
    const letter = keyword[0][0]!
    const same = table.get(letter)
    if (same) same.push(keyword)
    else table.set(letter, [keyword])
  }
  return table
}

const SINGLES = new Map<string, FlowToken>([
  ['#', 'BRKT'],
  ['&', 'AMP'],
  ['*', 'MULT'],
  [',', 'COMMA'],
  [';', 'SEMI'],
  ['^', 'UP'],
])

/** Longer ones first. Each begins a label, whose mode follows. */
const OPENERS: readonly (readonly [text: string, kind: FlowToken, mode: Mode])[] = [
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

const TEXT_CLOSERS: readonly (readonly [text: string, kind: FlowToken])[] = [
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

/** What a text that ends too early is short of. */
const CLOSING_TOKENS: Partial<Record<Mode, FlowToken>> = {
  default: 'EOF',
  accTitle: 'acc_title_value',
  accDescr: 'acc_descr_value',
  accDescrBlock: 'acc_descr_multiline_value',
  click: 'CLICK',
  callbackName: 'CALLBACKNAME',
  callbackArgs: 'CALLBACKARGS',
}

/** With the end of each token in the text, which its own text doesn't always tell. */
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

  /** The white space that was last looked past, and whether a link follows it: asked at each of its blanks. */
  private space = { start: -1, end: -1 }
  private noLinkAt = -1
  private blanksEnd = -1
  private readonly findDirection: ReturnType<typeof createDirectionFinder>
  /** The next "@", and the word that was last searched for one that ends an edge's id, and where that stands. */
  private nextSign: number
  private word = { end: -1, sign: -1 }

  constructor(text: string, dialect: FlowDialect) {
    super(text, 'default')
    this.dialect = dialect
    this.findDirection = createDirectionFinder(text, DIRECTIONS)
    this.nextSign = text.indexOf('@')
    const comment = dialect.hasComments ? '|%%(?!\\{)' : ''
    this.textEnd = new RegExp(`[[\\](){}|"]${comment}`, 'g')
    this.trapezoidEnd = new RegExp(`[\\\\[\\](){}/]${comment}`, 'g')
  }

  runWithEnds(): FlowTokens {
    return { ...this.run(), ends: this.ends }
  }

  protected readonly closing = CLOSING_TOKENS

  protected readonly rules: Record<Mode, () => boolean> = {
    default: () => this.keyword() || this.directionStatement() || this.edgeId() || this.plain(),
    string: () => this.string(),
    markdown: () => this.markdown(),
    accTitle: () => this.upToLineEnd('acc_title_value'),
    accDescr: () => this.upToLineEnd('acc_descr_value'),
    accDescrBlock: () => this.skipAndLeave('}') || this.upTo('acc_descr_multiline_value', /\}/g),
    direction: () => this.direction(),
    text: () => this.labelText(),
    ellipse: () => this.ellipseText(),
    trapezoid: () => this.trapezoidText(),
    normalEdge: () => this.edgeText('normalEdge'),
    thickEdge: () => this.edgeText('thickEdge'),
    dottedEdge: () => this.edgeText('dottedEdge'),
    click: () => this.openString() || (this.isSpace() ? this.skip(1, 'leave') : this.upTo('CLICK', /\s/g)),
    callbackName: () => this.callbackName(),
    callbackArgs: () => this.skipAndLeave(')') || this.upTo('CALLBACKARGS', /\)/g),
    shapeData: () => this.shapeData(),
    shapeDataString: () => this.shapeDataString(),
  }

  protected override push(kind: FlowToken, start: number, text: string, end = start + text.length): void {
    super.push(kind, start, text)
    this.ends.push(end)
  }

  private isSpace(): boolean {
    return isSpaceChar(this.text.charCodeAt(this.at))
  }

  private pastSpace(at: number): number {
    if (at >= this.space.start && at < this.space.end) return this.space.end
    let end = at
    while (isSpaceChar(this.text.charCodeAt(end))) end++
    this.space = { start: at, end }
    return end
  }

  // ---- Statements

  private keyword(): boolean {
    const { char } = this
    if (char === 'a' && this.starts('acc')) {
      const title = this.match(/accTitle\s*:\s*/y)
      if (title >= 0) return this.take('acc_title', title, 'accTitle')
      const description = this.match(/accDescr\s*:\s*/y)
      if (description >= 0) return this.take('acc_descr', description, 'accDescr')
      const block = this.match(/accDescr\s*\{\s*/y)
      if (block >= 0) return this.skip(block - this.at, 'accDescrBlock')
    }
    if (char === '@' && this.starts('@{')) {
      this.push('SHAPE_DATA', this.at, '', this.at + 2)
      return this.skip(2, 'shapeData')
    }
    if (char === 'c') {
      const call = this.match(/call\s+/y)
      if (call >= 0) return this.skip(call - this.at, 'callbackName')
      const click = this.match(/click\s+/y)
      if (click >= 0) return this.skip(click - this.at, 'click')
    }
    if (this.openString()) return true
    const keyword = this.dialect.keywords.get(char)?.find(([word]) => this.isWord(word))
    if (!keyword) return char === 'h' && this.match(/href\s/y) >= 0 && this.take('HREF', this.at + 5)
    const [word, kind, after] = keyword
    const end = this.at + word.length
    if (kind !== 'GRAPH') return this.take(kind, after ? this.match(after, end) : end)
    const isFirst = !this.hasHeader
    this.hasHeader = true
    return this.take(kind, end, isFirst ? 'direction' : undefined)
  }

  private directionStatement(): boolean {
    const found = this.findDirection(this.at)
    return found !== undefined && this.take(`direction_${found.word.toLowerCase()}` as FlowToken, found.end)
  }

  /** Other ones begin the data of a node. */
  private isSignOfEdge(at: number): boolean {
    const next = this.text[at + 1]
    return this.text[at] === '@' && next !== undefined && next !== '{' && next !== '"'
  }

  private edgeId(): boolean {
    const { text, at } = this
    if (this.isSpace() || this.char === '"') return false
    if (this.nextSign >= 0 && this.nextSign < at) this.nextSign = text.indexOf('@', at)
    if (this.nextSign < 0) return false
    if (at >= this.word.end) {
      const space = /[\s"]/g
      space.lastIndex = at
      const end = space.exec(text)?.index ?? text.length
      let sign = end - 1
      while (sign >= this.nextSign && !this.isSignOfEdge(sign)) sign--
      this.word = { end, sign: sign >= this.nextSign ? sign : -1 }
    }
    return this.word.sign > at && this.take('LINK_ID', this.word.sign + 1)
  }

  private plain(): boolean {
    const { char, text, at } = this
    const code = text.charCodeAt(at)
    if (isDigitChar(code)) return this.take('NUM', this.match(/\d+/y))
    const single = SINGLES.get(char)
    if (single) return this.take(single, at + 1)
    switch (char) {
      case ':':
        return this.starts(':::') ? this.take('STYLE_SEPARATOR', at + 3) : this.take('COLON', at + 1)
      case '[':
        return this.starts('[|') ? this.take('VERTEX_WITH_PROPS_START', at + 2) : this.opener()
      case '(':
      case '{':
      case '|':
        return this.opener()
      case '-':
        return this.link() || this.nodeString() || this.take('MINUS', at + 1)
      case '.':
      case 'o':
      case 'x':
        return this.link() || this.nodeString()
      case '<':
        return this.link() || this.take('TAGSTART', at + 1)
      case '=':
        return this.link()
      case '>':
        return this.take('TAGEND', at + 1, 'text')
      case '\\':
        return text[at + 1] === '|' ? this.take('SEP', at + 2) : this.nodeString()
      case 'v':
        return isWordChar(text.charCodeAt(at + 1)) ? this.nodeString() : this.take('DOWN', at + 1)
      case '~':
        return this.invisibleLink()
      case '%':
        return this.comment(at) || this.nodeString()
    }
    if (isSpaceChar(code)) {
      if (this.link() || this.comment(this.pastBlanks())) return true
      const lines = this.match(/(?:\r?\n)+/y)
      if (lines >= 0) return this.take('NEWLINE', lines)
      const blanks = this.match(this.dialect.blanks)
      return blanks >= 0 && this.take('SPACE', blanks)
    }
    if (code < 128) return this.nodeString()
    return isUnicodeLetter(code) && this.take('UNICODE_TEXT', at + 1)
  }

  /** Blanks before it belong to it. */
  private comment(start: number): boolean {
    const end = this.commentEnd(start)
    return end >= 0 && this.take('COMMENT', end)
  }

  private pastBlanks(): number {
    if (!this.dialect.hasComments) return this.at
    if (this.at >= this.blanksEnd) {
      this.blanksEnd = this.at
      while (isBlankChar(this.text.charCodeAt(this.blanksEnd))) this.blanksEnd++
    }
    return this.blanksEnd
  }

  /** -1 where no comment begins. */
  private commentEnd(at: number): number {
    if (!this.dialect.hasComments || !this.text.startsWith('%%', at) || this.text[at + 2] === '{') return -1
    const end = this.text.indexOf('\n', at)
    return end < 0 ? this.text.length : end
  }

  private skipComment(): boolean {
    const end = this.commentEnd(this.at)
    return end >= 0 && this.skip(end - this.at)
  }

  private nodeString(): boolean {
    const end = this.match(NODE_STRING)
    return end >= 0 && this.take('NODE_STRING', end)
  }

  private opener(): boolean {
    const found = OPENERS.find(([text]) => this.starts(text))
    return found !== undefined && this.take(found[1], this.at + found[0].length, found[2])
  }

  // ---- Links

  /** The character that tells the kind of a link from here on, past white space and a mark. */
  private strokeAfter(at: number): string | undefined {
    const start = this.pastSpace(at)
    const char = this.text[start]
    return char && this.dialect.linkMarks.includes(char) ? this.text[start + 1] : char
  }

  private link(): boolean {
    const start = this.pastSpace(this.at)
    if (start === this.noLinkAt) return false
    const stroke = this.beginsWithNode(start) ? undefined : this.strokeAfter(this.at)
    for (const [pattern, textMode] of this.dialect.links.get(stroke ?? '') ?? []) {
      const end = this.match(pattern, start)
      if (end >= 0) return this.take(textMode ? 'START_LINK' : 'LINK', end, textMode)
    }
    if (start > this.at && this.invisibleLink()) return true
    this.noLinkAt = start
    return false
  }

  /** A statement may go on with a link, but "x" and "o" at its beginning are nodes. */
  private beginsWithNode(start: number): boolean {
    const { text } = this
    if (text[start] !== 'x' && text[start] !== 'o') return false
    let before = start - 1
    while (isBlankChar(text.charCodeAt(before))) before--
    return before < 0 || text[before] === '\n' || text[before] === ';'
  }

  private invisibleLink(): boolean {
    const end = this.invisibleLinkFrom(this.at)
    return end >= 0 && this.take('LINK', end)
  }

  private invisibleLinkFrom(at: number): number {
    const { invisibleLink } = this.dialect
    return invisibleLink ? this.match(invisibleLink, this.pastSpace(at)) : -1
  }

  private edgeText(mode: EdgeMode): boolean {
    const { text, at } = this
    const { linkEnds, linkMarks } = this.dialect
    if (this.openString()) return true
    const strokes = EDGE_STROKES[mode]
    const closes = (from: number) =>
      strokes.includes(this.strokeAfter(from) ?? '') ? this.match(linkEnds[mode]!, this.pastSpace(from)) : -1
    const end = closes(at)
    if (end >= 0) return this.take('LINK', end, 'leave')
    const isStroke = (from: number) =>
      mode === 'normalEdge' ? text.startsWith('--', from) : text[from] === strokes[0]
    if (isStroke(at)) return false
    let stop = at + 1
    while (stop < text.length && text[stop] !== '"' && !isStroke(stop)) {
      if (isSpaceChar(text.charCodeAt(stop))) {
        if (closes(stop) >= 0) break
        // Behind the blanks it is the same question.
        stop = this.pastSpace(stop)
        continue
      }
      if (linkMarks.includes(text[stop]!) || text[stop] === strokes[1]) if (closes(stop) >= 0) break
      stop++
    }
    return this.take('EDGE_TEXT', stop)
  }

  // ---- Labels

  private openString(): boolean {
    if (this.char !== '"') return false
    return this.starts('"`') ? this.skip(2, 'markdown') : this.skip(1, 'string')
  }

  private string(): boolean {
    if (this.starts('"`')) return this.skip(2, 'markdown')
    return this.skipAndLeave('"') || this.upTo('STR', /"/g)
  }

  private markdown(): boolean {
    if (this.char === '`') return this.starts('`"') && this.skip(2, 'leave')
    return this.openString() || this.upTo('MD_STR', /[`"]/g)
  }

  private direction(): boolean {
    if (this.openString()) return true
    const lines = this.match(/(?:\r?\n)*\s*\n/y)
    if (lines >= 0) return this.take('NODIR', lines, 'leave')
    for (const pattern of [/\s*(?:LR|RL|TB|BT|TD|BR)\b/y, /\s*[<>^]/y, /\s*v\b/y]) {
      const end = this.match(pattern)
      if (end >= 0) return this.take('DIR', end, 'leave')
    }
    return this.invisibleLink() || this.opener()
  }

  private labelText(): boolean {
    if (this.openString() || this.skipComment()) return true
    if (/[([{]/.test(this.char)) return this.opener()
    const closer = TEXT_CLOSERS.find(([text]) => this.starts(text))
    if (closer) return this.take(closer[1], this.at + closer[0].length, 'leave')
    if ((this.char === '~' || this.isSpace()) && this.invisibleLink()) return true
    return this.upTo('TEXT', this.textEnd, this.at + 1)
  }

  private ellipseText(): boolean {
    if (this.openString() || this.skipComment()) return true
    if ((this.char === '~' || this.isSpace()) && this.invisibleLink()) return true
    if (['-)', '/)', '))'].some(end => this.starts(end))) return this.take('-)', this.at + 2, 'leave')
    if (/[([{]/.test(this.char)) return this.opener()
    if (/[)\]}]/.test(this.char)) return false
    const { text } = this
    let stop = this.at + 1
    while (stop < text.length && !/["()[\]{}]/.test(text[stop]!)) {
      if (/[-/]/.test(text[stop]!) && text[stop + 1] === ')') break
      if (text[stop] === '%' && this.commentEnd(stop) >= 0) break
      const isSpace = isSpaceChar(text.charCodeAt(stop))
      if ((isSpace || text[stop] === '~') && this.invisibleLinkFrom(stop) >= 0) break
      stop = isSpace ? this.pastSpace(stop) : stop + 1
    }
    return this.take('TEXT', stop)
  }

  private trapezoidText(): boolean {
    const { char, at } = this
    if (this.openString() || this.skipComment()) return true
    if ((char === '~' || this.isSpace()) && this.invisibleLink()) return true
    const closes = this.text[at + 1] === ']'
    if (char === '\\' || char === '/') {
      const kind = char === '/' ? 'INVTRAPEND' : 'TRAPEND'
      return closes ? this.take(kind, at + 2, 'leave') : this.take('TEXT', at + 1)
    }
    if (closes && /[(\])?=]/.test(char)) return this.take('TRAPEND', at + 2, 'leave')
    if (/[([{]/.test(char)) return this.opener()
    if (/[\])}]/.test(char)) return false
    return this.upTo('TEXT', this.trapezoidEnd, at + 1)
  }

  // ---- Clicks and node data

  private callbackName(): boolean {
    if (this.char !== '(') return this.upTo('CALLBACKNAME', /\(/g)
    const empty = this.match(/\(\s*\)/y)
    if (empty >= 0) return this.skip(empty - this.at, 'leave')
    this.skip(1, 'leave')
    return this.skip(0, 'callbackArgs')
  }

  private shapeData(): boolean {
    if (this.char === '"') return this.take('SHAPE_DATA', this.at + 1, 'shapeDataString')
    if (this.char === '^') return false
    return this.skipAndLeave('}') || this.upTo('SHAPE_DATA', /[}^"]/g)
  }

  private shapeDataString(): boolean {
    if (this.char === '"') return this.take('SHAPE_DATA', this.at + 1, 'leave')
    const close = this.text.indexOf('"', this.at)
    const end = close < 0 ? this.text.length : close
    this.push('SHAPE_DATA', this.at, this.text.slice(this.at, end).replace(/\n\s*/g, '<br/>'), end)
    return this.skip(end - this.at)
  }
}
