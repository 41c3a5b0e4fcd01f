// Splits the text of a chart into tokens. The meaning of a symbol or word depends on the current statement and list.
import { isSpaceChar } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import { type AccessibilityTextTokenKind, parseAccDescr, skipWhiteSpace } from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

const SYMBOL_TOKENS = {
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

export type XyChartToken =
  | AccessibilityTextTokenKind
  | (typeof SYMBOL_TOKENS)[keyof typeof SYMBOL_TOKENS]
  | ('$end' | 'INVALID' | 'EOF' | 'NEWLINE' | 'title' | 'XYCHART' | 'CHART_ORIENTATION' | 'X_AXIS' | 'Y_AXIS')
  | ('ARROW_DELIMITER' | 'LINE' | 'BAR' | 'NUMBER_WITH_DECIMAL' | 'SQUARE_BRACES_START' | 'SQUARE_BRACES_END')
  | ('STR' | 'ALPHA' | 'NUM')

type Mode = 'text' | 'axis' | 'axis list' | 'data' | 'data list' | 'string'

const KEYWORD = /(?:title|xychart(?:-beta)?|[xy]-axis|line|bar)(?!\w)|vertical|horizontal/iy
const TOKEN_BY_KEYWORD = new Map<string, XyChartToken>([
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
const MODE_AFTER_KEYWORD = new Map<XyChartToken, Mode>([
  // After an axis statement that ends with spaces, the lexer is still in "axis" mode, because it skips the line break
  // together with the spaces. Without this entry, it would read numbers in the title as limits of the axis.
  ['title', 'text'],
  ['X_AXIS', 'axis'],
  ['Y_AXIS', 'axis'],
  ['LINE', 'data'],
  ['BAR', 'data'],
])
const NUMBER = /[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y
const LETTERS = /[a-z]+|[\u0080-\uffff]+/iy
/** Without the full-width comma: it doesn't separate items, so a complete list would become a single name. */
const LETTERS_IN_LIST = /[a-z]+|[\u0080-\uff0b\uff0d-\uffff]+/iy
const DIGITS = /\d+/y
const LINE_BREAK = /\r?\n/y
const LINE_BREAKS = /[\r\n]+/y

export function tokenizeXyChart(text: string): TokenList<XyChartToken> {
  return new XyLexer(text, 'text').tokenize()
}

class XyLexer extends ModeLexer<XyChartToken, Mode> {
  protected readonly rules = {
    text: () => this.readToken(),
    axis: () => this.readToken(),
    'axis list': () => this.readToken(),
    data: () => this.readToken(),
    'data list': () => this.readToken(),
    string: () => this.tryLeaveMode('"') || this.takeTokenUntil('STR', /"/g),
  }
  protected readonly endTokens = {
    ...({ text: 'EOF', axis: 'EOF', 'axis list': 'EOF', data: 'EOF', 'data list': 'EOF' } as const),
    // After an unclosed string, add a second, empty "STR" token. The parser never accepts two in a row, so it reports
    // an error.
    string: 'STR',
  } as const

  private readToken(): boolean {
    const { text, position, mode, currentChar } = this
    if (this.startsWith('%%')) {
      const end = text.indexOf('\n', position)
      return this.skipCharacters((end < 0 ? text.length : end) - position)
    }
    const endsAtLineBreak = mode === 'axis' || mode === 'data'
    const lineEnd = this.endOfMatch(endsAtLineBreak ? LINE_BREAK : LINE_BREAKS)
    if (lineEnd >= 0) return this.takeToken('NEWLINE', lineEnd, endsAtLineBreak ? 'leave' : undefined)
    const afterTexts = parseAccDescr(text, position, this.tokens)
    if (afterTexts > position) return this.skipCharacters(afterTexts - position)
    const wordEnd = this.endOfMatch(KEYWORD)
    if (wordEnd >= 0) {
      const kind = TOKEN_BY_KEYWORD.get(text.slice(position, wordEnd).toLowerCase())!
      return this.takeToken(kind, wordEnd, MODE_AFTER_KEYWORD.get(kind))
    }
    if (currentChar === '[')
      return this.takeToken('SQUARE_BRACES_START', position + 1, endsAtLineBreak ? `${mode} list` : undefined)
    const isList = mode === 'axis list' || mode === 'data list'
    if (currentChar === ']')
      return this.takeToken('SQUARE_BRACES_END', position + 1, isList ? 'leave' : undefined)
    if (mode === 'axis' && this.startsWith('-->')) return this.takeToken('ARROW_DELIMITER', position + 3)
    if (mode === 'axis' || mode === 'data list') {
      const end = this.endOfMatch(NUMBER)
      if (end >= 0) return this.takeToken('NUMBER_WITH_DECIMAL', end)
    }
    if (currentChar === '"') return this.skipCharacters(1, 'string')
    if (isSpaceChar(currentChar.charCodeAt(0)))
      return this.skipCharacters(skipWhiteSpace(text, position) - position)
    const lettersEnd = this.endOfMatch(isList ? LETTERS_IN_LIST : LETTERS)
    if (lettersEnd >= 0) return this.takeToken('ALPHA', lettersEnd)
    const digitsEnd = this.endOfMatch(DIGITS)
    if (digitsEnd >= 0) return this.takeToken('NUM', digitsEnd)
    return (
      Object.hasOwn(SYMBOL_TOKENS, currentChar) &&
      this.takeToken(SYMBOL_TOKENS[currentChar as keyof typeof SYMBOL_TOKENS], position + 1)
    )
  }
}
