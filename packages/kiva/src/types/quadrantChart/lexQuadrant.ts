// Cuts a quadrant chart's text into tokens. Blanks are tokens too: they belong to the texts around them.
import { isSpaceChar } from '../../reading/characters.ts'
import { type AccessibleTextKind, parseAccDescr } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

const SIGNS = new Map([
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
  ...[..."!$%'`?\\/"].map(char => [char, 'PUNCTUATION'] as const),
] as const)

export type QuadrantKind =
  | AccessibleTextKind
  | (typeof SIGNS extends Map<string, infer Kind> ? Kind : never)
  | ('$end' | 'INVALID' | 'EOF' | 'NEWLINE' | 'title' | 'title_value' | 'QUADRANT' | 'X-AXIS' | 'Y-AXIS')
  | ('AXIS-TEXT-DELIMITER' | 'QUADRANT_1' | 'QUADRANT_2' | 'QUADRANT_3' | 'QUADRANT_4' | 'CLASSDEF')
  | ('MD_STR' | 'STR' | 'class_name' | 'point_start' | 'point_x' | 'point_y')
  | ('ALPHA' | 'UNICODE_TEXT' | 'NUM')

const KEYWORDS: readonly (readonly [RegExp, QuadrantKind])[] = [
  [/x-axis */iy, 'X-AXIS'],
  [/y-axis */iy, 'Y-AXIS'],
  [/quadrant-1 */iy, 'QUADRANT_1'],
  [/quadrant-2 */iy, 'QUADRANT_2'],
  [/quadrant-3 */iy, 'QUADRANT_3'],
  [/quadrant-4 */iy, 'QUADRANT_4'],
  [/quadrantchart */iy, 'QUADRANT'],
]
const KEYWORD_STARTS = 'xyqXYQ'
const LINE_BREAKS = /[\r\n]+/y
const TITLE = /title(?!\w)/iy
const CLASS_DEF = /classdef(?!\w)/iy
const SPACES = / */y
const SPACE = /\s*/y
const WORD = /\w+/y
const COORDINATE = /1|0(?:\.\d+)?/y
const RUNS: readonly (readonly [RegExp, QuadrantKind])[] = [
  [/[a-z]+/iy, 'ALPHA'],
  [/[\u0080-\uffff]+/y, 'UNICODE_TEXT'],
  [/\d+/y, 'NUM'],
]

export function lexQuadrant(text: string): TokenList<QuadrantKind> {
  const tokens: TokenList<QuadrantKind> = { kinds: [], texts: [], starts: [] }
  let at = 0
  const add = (kind: QuadrantKind, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(at, end))
    tokens.starts.push(at)
    at = end
  }
  const match = (pattern: RegExp, kind: QuadrantKind) => {
    const end = endOfMatch(pattern, text, at)
    if (end <= at) return false
    add(kind, end)
    return true
  }
  const skip = (pattern: RegExp, from: number) => endOfMatch(pattern, text, from)
  const nextOf = (mark: string, from: number) => {
    const found = text.indexOf(mark, from)
    return found < 0 ? text.length : found
  }

  // What doesn't follow a run of blanks or dashes at its start doesn't follow it further on either.
  let noKeywordBefore = 0
  let noArrowBefore = 0
  let noPointBefore = 0

  /** With the spaces before and after it. */
  const readKeyword = () => {
    if (at < noKeywordBefore) return false
    let start = at
    while (text[start] === ' ') start++
    if (KEYWORD_STARTS.includes(text[start] ?? ' '))
      for (const [pattern, kind] of KEYWORDS) {
        const end = endOfMatch(pattern, text, start)
        if (end < 0) continue
        add(kind, end)
        return true
      }
    if (text[start] === '-' && start >= noArrowBefore) {
      let head = start
      while (text[head] === '-') head++
      if (text[head] === '>' && head - start > 1) {
        add('AXIS-TEXT-DELIMITER', skip(SPACES, head + 1))
        return true
      }
      noArrowBefore = head
    }
    noKeywordBefore = start
    return false
  }

  const readPointStart = () => {
    const char = text[at]!
    if (at < noPointBefore || !(char === ':' || isSpaceChar(char.charCodeAt(0)))) return false
    const colon = skip(SPACE, at)
    const bracket = text[colon] === ':' ? skip(SPACE, colon + 1) : -1
    if (text[bracket] !== '[') {
      noPointBefore = colon
      return false
    }
    add('point_start', skip(SPACE, bracket + 1))
    return true
  }

  /** Up to the closing bracket. False where something else than two coordinates stands. */
  const readPoint = () => {
    while (match(COORDINATE, 'point_x')) {
      const comma = skip(SPACE, at)
      if (text[comma] !== ',') return false
      at = skip(SPACE, comma + 1)
      if (!match(COORDINATE, 'point_y')) return false
    }
    const close = skip(SPACE, at)
    if (text[close] !== ']') return false
    at = skip(SPACES, close + 1)
    return true
  }

  /** False at a quote that neither closes the string nor may stand in it. */
  const readMarkdown = () => {
    while (at < text.length && !text.startsWith('`"', at)) {
      const end = Math.min(nextOf('`', at), nextOf('"', at))
      if (end === at) return false
      add('MD_STR', end)
    }
    at = Math.min(at + 2, text.length)
    return true
  }

  /** Reads what the character begins. False where nothing can begin with it. */
  const readNext = () => {
    // Within a run of blanks that its first one has shown to lead to nothing.
    if (text[at] === ' ' && at < noKeywordBefore && at < noPointBefore) {
      add('SPACE', at + 1)
      return true
    }
    const char = text[at]!
    if (char === '%' && text[at + 1] === '%') {
      at = nextOf('\n', at)
      return true
    }
    if ((char === '\n' || char === '\r') && match(LINE_BREAKS, 'NEWLINE')) return true
    if ((char === 't' || char === 'T') && match(TITLE, 'title')) {
      add('title_value', nextOf('\n', at))
      return true
    }
    const afterTexts = parseAccDescr(text, at, tokens)
    if (afterTexts > at) {
      at = afterTexts
      return true
    }
    if (readKeyword() || ((char === 'c' || char === 'C') && match(CLASS_DEF, 'CLASSDEF'))) return true
    if (char === '"') {
      if (text[at + 1] === '`') {
        at += 2
        return readMarkdown()
      }
      at++
      const end = nextOf('"', at)
      if (end > at) add('STR', end)
      // A string that isn't closed ends with an empty one, which fits nowhere.
      if (end === text.length) add('STR', end)
      else at++
      return true
    }
    if (char === ':' && text.startsWith(':::', at)) {
      at += 3
      return match(WORD, 'class_name')
    }
    if (readPointStart()) return readPoint()
    const sign = SIGNS.get(char)
    if (!sign) return RUNS.some(([pattern, kind]) => match(pattern, kind))
    add(sign, at + 1)
    return true
  }

  while (at < text.length) {
    if (readNext()) continue
    add('INVALID', at)
    return tokens
  }
  add('EOF', at)
  add('$end', at)
  return tokens
}
