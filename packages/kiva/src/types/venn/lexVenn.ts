// Splits the text of a venn diagram into tokens. Also decides whether an indented "text" statement belongs to the set
// above it.
import { isBlankChar, isLineBreakChar } from '../../reading/characters.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

/**
 * `$end` and `EOF` both stand for the end of the text, and `INVALID` for a position where no
 * pattern matches.
 */
export type VennToken =
  | ('$end' | 'INVALID' | 'EOF' | 'NEWLINE' | 'VENN' | 'TITLE' | 'SET' | 'UNION' | 'TEXT' | 'INDENT_TEXT')
  | ('STYLE' | 'BRACKET_LABEL' | 'NUMERIC' | 'HEXCOLOR' | 'RGBCOLOR' | 'RGBACOLOR' | 'IDENTIFIER' | 'STRING')
  | ('COMMA' | 'COLON')

/**
 * The lookahead leaves names such as `set-1` or `settings` whole, so they become an IDENTIFIER
 * instead of a keyword and a rest.
 */
const KEYWORD = /(?:venn-beta|set|union|text|style)(?![\w-])/iy
const TOKEN_BY_KEYWORD = new Map<string, VennToken>([
  ['venn-beta', 'VENN'],
  ['set', 'SET'],
  ['union', 'UNION'],
  ['text', 'TEXT'],
  ['style', 'STYLE'],
])
const TEXT_KEYWORD = /text(?![\w-])/iy
const LINE_BREAKS = /[\r\n]+/y
/** A title line without a title is ignored. */
const EMPTY_TITLE = /title[^\S\r\n]*(?:[\r\n]+|$)/iy
/** The first matching pattern is used. */
const TOKEN_PATTERNS: readonly (readonly [RegExp, VennToken])[] = [
  [/title[^\S\r\n][^#;\r\n]+/iy, 'TITLE'],
  [/rgb\(\s*[\d.]+\s*,\s*[\d.]+\s*,\s*[\d.]+\s*\)/iy, 'RGBCOLOR'],
  [/rgba\(\s*[\d.]+\s*,\s*[\d.]+\s*,\s*[\d.]+\s*,\s*[\d.]+\s*\)/iy, 'RGBACOLOR'],
  [/[a-z_][\w-]*/iy, 'IDENTIFIER'],
  [/[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y, 'NUMERIC'],
  [/#[\da-f]{3,8}/iy, 'HEXCOLOR'],
  [/"[^"]*"/y, 'STRING'],
  [/,/y, 'COMMA'],
  [/:/y, 'COLON'],
]
const PLAIN_LABEL = /\[[^\]"]+\]/y

export function tokenizeVennDiagram(text: string): TokenList<VennToken> {
  const tokens: TokenList<VennToken> = { kinds: [], texts: [], starts: [] }
  let at = 0
  let isLineStart = false
  /** Whether an indented note at this position belongs to a set or union above it. */
  let isInSet = false
  // Adds a token that starts at `at`, then moves `at` to its end. The default value is cut out
  // before that move.
  const add = (kind: VennToken, end: number, value = text.slice(at, end)) => {
    tokens.kinds.push(kind)
    tokens.texts.push(value)
    tokens.starts.push(at)
    at = end
  }

  const readLineStart = () => {
    const start = at
    let first = at
    while (isBlankChar(text.charCodeAt(first))) first++
    isLineStart = false
    const afterTitle = endOfMatch(EMPTY_TITLE, text, first)
    if (afterTitle >= 0) {
      // The line breaks after the word are consumed too, so no NEWLINE token results, and the next
      // line still has to be checked for indentation.
      at = afterTitle
      isLineStart = true
      return
    }
    at = first
    const isComment = text.startsWith('%%', first) && text[first + 2] !== '{'
    // Blank lines and comments leave `isInSet` unchanged, so a note can follow its set after them.
    // A line starting with `%%{` isn't exempt and ends the set.
    if (first === text.length || isComment || isLineBreakChar(text[first])) return
    const afterText = isInSet && first > start ? endOfMatch(TEXT_KEYWORD, text, first) : -1
    if (afterText < 0) isInSet = false
    else {
      // The token covers just the indentation. The keyword is skipped without a token of its own.
      at = start
      add('INDENT_TEXT', first)
      at = afterText
    }
  }

  const readLabel = () => {
    // A quoted label ends at the first `"]`, so it may contain brackets: `["a]b"]` gives `a]b`.
    const quoted = text[at + 1] === '"' ? text.indexOf('"]', at + 2) : -1
    if (quoted >= 0) {
      add('BRACKET_LABEL', quoted + 2, text.slice(at + 2, quoted))
      return true
    }
    const end = endOfMatch(PLAIN_LABEL, text, at)
    if (end >= 0) add('BRACKET_LABEL', end, text.slice(at + 1, end - 1).trim())
    return end >= 0
  }

  const readToken = () => {
    // Keywords come first, because the IDENTIFIER pattern would match them too.
    const keywordEnd = endOfMatch(KEYWORD, text, at)
    if (keywordEnd >= 0) {
      const kind = TOKEN_BY_KEYWORD.get(text.slice(at, keywordEnd).toLowerCase())!
      if (kind === 'SET' || kind === 'UNION') isInSet = true
      add(kind, keywordEnd)
      return true
    }
    if (text[at] === '[') return readLabel()
    for (const [pattern, kind] of TOKEN_PATTERNS) {
      const end = endOfMatch(pattern, text, at)
      if (end < 0) continue
      add(kind, end)
      return true
    }
    return false
  }

  while (at < text.length) {
    if (isLineStart) readLineStart()
    else if (text.startsWith('%%', at)) {
      // The line break stays, so that it still becomes a NEWLINE and the start of the next line is
      // examined.
      const end = text.indexOf('\n', at)
      at = end < 0 ? text.length : end
    } else if (isLineBreakChar(text[at])) {
      add('NEWLINE', endOfMatch(LINE_BREAKS, text, at))
      isLineStart = true
    } else if (isBlankChar(text.charCodeAt(at))) at++
    else if (!readToken()) {
      // The empty INVALID token marks where reading stopped. No EOF follows it, so the loop in
      // `parseVenn` can't finish normally.
      add('INVALID', at)
      return tokens
    }
  }
  add('EOF', at)
  add('$end', at)
  return tokens
}
