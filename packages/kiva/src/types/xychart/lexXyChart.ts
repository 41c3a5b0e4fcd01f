// Cuts a chart's text into tokens. What a sign or a word means depends on the statement and the list around it.
import { isSpaceChar } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import { type AccessibleTextKind, parseAccDescr, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

const SIGNS = {
  ':': 'COLON',
  '+': 'PLUS',
  ',': 'COMMA',
  '=': 'EQUALS',
  '*': 'MULT',
  '#': 'BRKT',
  _: 'UNDERSCORE',
  '.': 'DOT',
  '&': 'AMP',
  '-': 'MINUS',
  ';': 'SEMI',
} as const

export type XyKind =
  | AccessibleTextKind
  | (typeof SIGNS)[keyof typeof SIGNS]
  | ('$end' | 'INVALID' | 'EOF' | 'NEWLINE' | 'title' | 'XYCHART' | 'CHART_ORIENTATION' | 'X_AXIS' | 'Y_AXIS')
  | ('ARROW_DELIMITER' | 'LINE' | 'BAR' | 'NUMBER_WITH_DECIMAL' | 'SQUARE_BRACES_START' | 'SQUARE_BRACES_END')
  | ('STR' | 'ALPHA' | 'NUM')

type Mode = 'text' | 'axis' | 'axis list' | 'data' | 'data list' | 'string'

const KEYWORD = /(?:title|xychart(?:-beta)?|[xy]-axis|line|bar)(?!\w)|vertical|horizontal/iy
const KINDS = new Map<string, XyKind>([
  ['title', 'title'],
  ['xychart', 'XYCHART'],
  ['xychart-beta', 'XYCHART'],
  ['vertical', 'CHART_ORIENTATION'],
  ['horizontal', 'CHART_ORIENTATION'],
  ['x-axis', 'X_AXIS'],
  ['y-axis', 'Y_AXIS'],
  ['line', 'LINE'],
  ['bar', 'BAR'],
])
const ENTERED = new Map<XyKind, Mode>([
  // Unseen blanks at the end of an axis keep its line open: a title takes no part in that.
  ['title', 'text'],
  ['X_AXIS', 'axis'],
  ['Y_AXIS', 'axis'],
  ['LINE', 'data'],
  ['BAR', 'data'],
])
const NUMBER = /[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y
const LETTERS = /[a-z]+/iy
const DIGITS = /\d+/y
const LINE_BREAK = /\r?\n/y
const LINE_BREAKS = /[\r\n]+/y

export function lexXyChart(text: string): TokenList<XyKind> {
  return new XyLexer(text, 'text').run()
}

class XyLexer extends ModeLexer<XyKind, Mode> {
  protected readonly rules = {
    text: () => this.readToken(),
    axis: () => this.readToken(),
    'axis list': () => this.readToken(),
    data: () => this.readToken(),
    'data list': () => this.readToken(),
    string: () => this.skipAndLeave('"') || this.upTo('STR', /"/g),
  }
  protected readonly closing = {
    ...({ text: 'EOF', axis: 'EOF', 'axis list': 'EOF', data: 'EOF', 'data list': 'EOF' } as const),
    // The end of a string that isn't closed is found wherever the grammar expects something else.
    string: 'STR',
  } as const

  private readToken(): boolean {
    const { text, at, mode, char } = this
    if (this.starts('%%')) {
      const end = text.indexOf('\n', at)
      return this.skip((end < 0 ? text.length : end) - at)
    }
    const isLine = mode === 'axis' || mode === 'data'
    const lineEnd = this.match(isLine ? LINE_BREAK : LINE_BREAKS)
    if (lineEnd >= 0) return this.take('NEWLINE', lineEnd, isLine ? 'leave' : undefined)
    const afterTexts = parseAccDescr(text, at, this.tokens)
    if (afterTexts > at) return this.skip(afterTexts - at)
    const wordEnd = this.match(KEYWORD)
    if (wordEnd >= 0) {
      const kind = KINDS.get(text.slice(at, wordEnd).toLowerCase())!
      return this.take(kind, wordEnd, ENTERED.get(kind))
    }
    if (char === '[') return this.take('SQUARE_BRACES_START', at + 1, isLine ? `${mode} list` : undefined)
    const isList = mode === 'axis list' || mode === 'data list'
    if (char === ']') return this.take('SQUARE_BRACES_END', at + 1, isList ? 'leave' : undefined)
    if (mode === 'axis' && this.starts('-->')) return this.take('ARROW_DELIMITER', at + 3)
    if (mode === 'axis' || mode === 'data list') {
      const end = this.match(NUMBER)
      if (end >= 0) return this.take('NUMBER_WITH_DECIMAL', end)
    }
    if (char === '"') return this.skip(1, 'string')
    const lettersEnd = this.match(LETTERS)
    if (lettersEnd >= 0) return this.take('ALPHA', lettersEnd)
    const digitsEnd = this.match(DIGITS)
    if (digitsEnd >= 0) return this.take('NUM', digitsEnd)
    if (isSpaceChar(char.charCodeAt(0))) return this.skip(skipSpace(text, at) - at)
    return Object.hasOwn(SIGNS, char) && this.take(SIGNS[char as keyof typeof SIGNS], at + 1)
  }
}
