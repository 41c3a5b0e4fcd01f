// Cuts a chart's text into tokens. What a sign or a word means depends on the statement and the list around it.
import { isSpaceChar } from '../../reading/characters.ts'
import { type AccessibleTextKind, parseAccDescr } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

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

type State = 'text' | 'axis' | 'axis list' | 'data' | 'data list'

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
const ENTERED = new Map<XyKind, State>([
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
  const tokens: TokenList<XyKind> = { kinds: [], texts: [], starts: [] }
  const around: State[] = []
  let state = 'text' as State
  let at = 0
  const add = (kind: XyKind, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(at, end))
    tokens.starts.push(at)
    at = end
  }
  const enter = (next: State) => {
    around.push(state)
    state = next
  }
  const leave = () => {
    state = around.pop() ?? state
  }
  /** Adds a token where the expression matches, and says whether it did. */
  const match = (pattern: RegExp, kind: XyKind) => {
    const end = endOfMatch(pattern, text, at)
    if (end >= 0) add(kind, end)
    return end >= 0
  }

  while (at < text.length) {
    const char = text[at]!
    const isList = state === 'axis list' || state === 'data list'
    if (text.startsWith('%%', at)) {
      const end = text.indexOf('\n', at)
      at = end < 0 ? text.length : end
      continue
    }
    const isLine = state === 'axis' || state === 'data'
    if (match(isLine ? LINE_BREAK : LINE_BREAKS, 'NEWLINE')) {
      if (isLine) leave()
      continue
    }
    const afterTexts = parseAccDescr(text, at, tokens)
    if (afterTexts > at) {
      at = afterTexts
      continue
    }
    const wordEnd = endOfMatch(KEYWORD, text, at)
    if (wordEnd >= 0) {
      const kind = KINDS.get(text.slice(at, wordEnd).toLowerCase())!
      add(kind, wordEnd)
      const entered = ENTERED.get(kind)
      if (entered) enter(entered)
      continue
    }
    if (char === '[') {
      if (state === 'axis') enter('axis list')
      else if (state === 'data') enter('data list')
      add('SQUARE_BRACES_START', at + 1)
    } else if (char === ']') {
      if (isList) leave()
      add('SQUARE_BRACES_END', at + 1)
    } else if (state === 'axis' && text.startsWith('-->', at)) add('ARROW_DELIMITER', at + 3)
    else if ((state === 'axis' || state === 'data list') && match(NUMBER, 'NUMBER_WITH_DECIMAL')) continue
    else if (char === '"') {
      at++
      const close = text.indexOf('"', at)
      const end = close < 0 ? text.length : close
      if (end > at) add('STR', end)
      at++
      if (close >= 0) continue
      // The end of a string that isn't closed is found wherever the grammar expects something else.
      at = text.length
      add('STR', at)
      add('$end', at)
      return tokens
    } else if (match(LETTERS, 'ALPHA') || match(DIGITS, 'NUM')) continue
    else if (isSpaceChar(char.charCodeAt(0))) while (isSpaceChar(text.charCodeAt(at))) at++
    else if (Object.hasOwn(SIGNS, char)) add(SIGNS[char as keyof typeof SIGNS], at + 1)
    else {
      add('INVALID', at)
      return tokens
    }
  }
  add('EOF', at)
  add('$end', at)
  return tokens
}
