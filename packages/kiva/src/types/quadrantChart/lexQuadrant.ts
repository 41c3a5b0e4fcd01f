// Splits quadrant charts into tokens. Spaces are tokens as well, because they may be part of a text.
import { isSpaceChar } from '../../reading/characters.ts'
import { type AccessibilityTextTokenKind, parseAccDescr } from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

const SYMBOL_TOKENS = new Map([
  [':', 'COLON'],
  ['+', 'PLUS'],
  [',', 'COMMA'],
  ['=', 'EQUALS'],
  ['*', 'MULT'],
  ['#', 'BRKT'],
  ['_', 'UNDERSCORE'],
  ['.', 'DOT'],
  ['&', 'AMP'],
  ['-', 'MINUS'],
  [';', 'SEMI'],
  ...[...' \t\v\f'].map(char => [char, 'SPACE'] as const),
  ...[..."!$%'`?\\/()"].map(char => [char, 'PUNCTUATION'] as const),
] as const)

export type QuadrantToken =
  | AccessibilityTextTokenKind
  | (typeof SYMBOL_TOKENS extends Map<string, infer Kind> ? Kind : never)
  | ('$end' | 'INVALID' | 'EOF' | 'NEWLINE' | 'title' | 'title_value' | 'QUADRANT' | 'X-AXIS' | 'Y-AXIS')
  | ('AXIS-TEXT-DELIMITER' | 'QUADRANT_1' | 'QUADRANT_2' | 'QUADRANT_3' | 'QUADRANT_4' | 'CLASSDEF')
  | ('MD_STR' | 'STR' | 'class_name' | 'point_start' | 'point_x' | 'point_y')
  | ('ALPHA' | 'UNICODE_TEXT' | 'NUM')

const KEYWORDS: readonly (readonly [RegExp, QuadrantToken])[] = [
  [/x-axis */iy, 'X-AXIS'],
  [/y-axis */iy, 'Y-AXIS'],
  [/quadrant-1 */iy, 'QUADRANT_1'],
  [/quadrant-2 */iy, 'QUADRANT_2'],
  [/quadrant-3 */iy, 'QUADRANT_3'],
  [/quadrant-4 */iy, 'QUADRANT_4'],
  [/quadrantchart */iy, 'QUADRANT'],
]
/** The word "title" is only a keyword after these tokens. Elsewhere, it is part of a text. */
const TOKENS_BEFORE_TITLE = new Set<QuadrantToken | undefined>([undefined, 'QUADRANT', 'NEWLINE', 'SEMI'])
const KEYWORD_STARTS = 'xyqXYQ'
const LINE_BREAKS = /[\r\n]+/y
const TITLE = /title(?!\w)/iy
const CLASS_DEF = /classdef(?!\w)/iy
const SPACES = / */y
const WHITE_SPACE = /\s*/y
const WORD = /\w+/y
const COORDINATE = /1(?:\.0+)?|0(?:\.\d+)?/y
const TEXT_PATTERNS: readonly (readonly [RegExp, QuadrantToken])[] = [
  [/[a-z]+/iy, 'ALPHA'],
  [/[\u0080-\uffff]+/y, 'UNICODE_TEXT'],
  [/\d+/y, 'NUM'],
]

export function lexQuadrant(text: string): TokenList<QuadrantToken> {
  const tokens: TokenList<QuadrantToken> = { kinds: [], texts: [], starts: [] }
  let position = 0
  const addToken = (kind: QuadrantToken, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(position, end))
    tokens.starts.push(position)
    position = end
  }
  const takeMatch = (pattern: RegExp, kind: QuadrantToken) => {
    const end = endOfMatch(pattern, text, position)
    if (end <= position) return false
    addToken(kind, end)
    return true
  }
  const endOfSpace = (pattern: RegExp, from: number) => endOfMatch(pattern, text, from)
  const indexOrEnd = (mark: string, from: number) => {
    const index = text.indexOf(mark, from)
    return index < 0 ? text.length : index
  }

  // No keyword, arrow or point starts before these positions. Without this information, a long run of spaces or dashes
  // would be searched again at each character.
  let noKeywordUntil = 0
  let noArrowUntil = 0
  let noPointUntil = 0

  /** Reads a keyword or an arrow, including the spaces before and after it. */
  const readKeyword = () => {
    if (position < noKeywordUntil) return false
    let start = position
    while (text[start] === ' ') start++
    if (KEYWORD_STARTS.includes(text[start] ?? ' '))
      for (const [pattern, kind] of KEYWORDS) {
        const end = endOfMatch(pattern, text, start)
        if (end < 0) continue
        addToken(kind, end)
        return true
      }
    if (text[start] === '-' && start >= noArrowUntil) {
      let head = start
      while (text[head] === '-') head++
      if (text[head] === '>' && head - start > 1) {
        addToken('AXIS-TEXT-DELIMITER', endOfSpace(SPACES, head + 1))
        return true
      }
      noArrowUntil = head
    }
    noKeywordUntil = start
    return false
  }

  const readPointStart = () => {
    const char = text[position]!
    if (position < noPointUntil || !(char === ':' || isSpaceChar(char.charCodeAt(0)))) return false
    const colon = endOfSpace(WHITE_SPACE, position)
    const bracket = text[colon] === ':' ? endOfSpace(WHITE_SPACE, colon + 1) : -1
    if (text[bracket] !== '[') {
      noPointUntil = colon
      return false
    }
    addToken('point_start', endOfSpace(WHITE_SPACE, bracket + 1))
    return true
  }

  /** Reads the coordinates of a point, up to the closing bracket. Returns false if the text contains anything else. */
  const readPoint = () => {
    while (takeMatch(COORDINATE, 'point_x')) {
      const comma = endOfSpace(WHITE_SPACE, position)
      if (text[comma] !== ',') return false
      position = endOfSpace(WHITE_SPACE, comma + 1)
      if (!takeMatch(COORDINATE, 'point_y')) return false
    }
    const close = endOfSpace(WHITE_SPACE, position)
    if (text[close] !== ']') return false
    position = endOfSpace(SPACES, close + 1)
    return true
  }

  /**
   * Reads markdown up to the closing backquote and quote. Returns false at any other quote or backquote, because
   * neither is allowed inside.
   */
  const readMarkdown = () => {
    while (position < text.length && !text.startsWith('`"', position)) {
      const end = Math.min(indexOrEnd('`', position), indexOrEnd('"', position))
      if (end === position) return false
      addToken('MD_STR', end)
    }
    position = Math.min(position + 2, text.length)
    return true
  }

  /** Reads the next token or skips a comment. Returns false if no token can start here. */
  const readNext = () => {
    // An earlier search at the start of these spaces found no keyword or point after them.
    if (text[position] === ' ' && position < noKeywordUntil && position < noPointUntil) {
      addToken('SPACE', position + 1)
      return true
    }
    const char = text[position]!
    if (char === '%' && text[position + 1] === '%') {
      position = indexOrEnd('\n', position)
      return true
    }
    if ((char === '\n' || char === '\r') && takeMatch(LINE_BREAKS, 'NEWLINE')) return true
    const isTitle =
      (char === 't' || char === 'T') &&
      TOKENS_BEFORE_TITLE.has(tokens.kinds.findLast(kind => kind !== 'SPACE')) &&
      takeMatch(TITLE, 'title')
    if (isTitle) {
      addToken('title_value', indexOrEnd('\n', position))
      return true
    }
    const afterTexts = parseAccDescr(text, position, tokens)
    if (afterTexts > position) {
      position = afterTexts
      return true
    }
    if (readKeyword() || ((char === 'c' || char === 'C') && takeMatch(CLASS_DEF, 'CLASSDEF'))) return true
    if (char === '"') {
      if (text[position + 1] === '`') {
        position += 2
        return readMarkdown()
      }
      position++
      const end = indexOrEnd('"', position)
      if (end > position) addToken('STR', end)
      // Add an empty string if the closing quote is missing. An empty string is never valid, so the parser reports an
      // error.
      if (end === text.length) addToken('STR', end)
      else position++
      return true
    }
    if (char === ':' && text.startsWith(':::', position)) {
      position += 3
      return takeMatch(WORD, 'class_name')
    }
    if (readPointStart()) return readPoint()
    const symbol = SYMBOL_TOKENS.get(char)
    if (!symbol) return TEXT_PATTERNS.some(([pattern, kind]) => takeMatch(pattern, kind))
    addToken(symbol, position + 1)
    return true
  }

  while (position < text.length) {
    if (readNext()) continue
    addToken('INVALID', position)
    return tokens
  }
  addToken('EOF', position)
  addToken('$end', position)
  return tokens
}
