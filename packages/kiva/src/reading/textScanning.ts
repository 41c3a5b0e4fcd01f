// Functions for hand-written lexers that scan a text from a given position.
import { isSpaceChar, isWordChar } from './characters.ts'
import type { TokenList } from './tokenCursor.ts'

const DIRECTIONS = ['TB', 'BT', 'RL', 'LR']
const MAX_TYPE_LENGTH = 20

/**
 * Matches what follows the direction in diagrams where other statements can be on the same line, as in
 * "state A { direction LR; b --> c }". If a comment follows, it belongs to the statement.
 */
export const END_OF_DIRECTION = /[^\S\n]*(?:;(?![^\S\n]*[%#/])|(?=\}))|[^\n]*/y

/**
 * Returns a function that reads a statement such as "direction LR" at a position. `rest` is a sticky expression for what
 * else belongs to the statement, by default the rest of its line. If case doesn't matter, `text` and `directions` must
 * be in lower case (see `lowerCaseKeepingOffsets`).
 */
export function createDirectionFinder(
  text: string,
  directions: readonly string[] = DIRECTIONS,
  rest = /[^\n]*/y,
): (position: number) => { word: string; end: number } | undefined {
  return position => {
    if (!text.startsWith('direction', position)) return undefined
    const keywordEnd = position + 'direction'.length
    const start = skipWhiteSpace(text, keywordEnd)
    const end = start + 2
    const word = text.slice(start, end)
    // In "direction TBD", the letters are part of a longer word.
    if (start === keywordEnd || !directions.includes(word) || isWordChar(text.charCodeAt(end)))
      return undefined
    if (!isStatementStart(text, position)) return undefined
    rest.lastIndex = end
    return { word, end: end + (rest.exec(text)?.[0].length ?? 0) }
  }
}

function isStatementStart(text: string, position: number): boolean {
  let before = position - 1
  while (text[before] !== '\n' && isSpaceChar(text.charCodeAt(before))) before--
  if (before < 0 || '\n;{}'.includes(text[before]!)) return true
  // The first word is the diagram's type, as in "stateDiagram-v2 direction LR".
  return before < MAX_TYPE_LENGTH && /^[\w-]+$/.test(text.slice(0, before + 1))
}

export type AccessibilityTextTokenKind =
  'acc_title' | 'acc_title_value' | 'acc_descr' | 'acc_descr_value' | 'acc_descr_multiline_value'

/**
 * Returns the position of the next significant character. A line feed is significant only at the start or directly
 * after a comment.
 */
export function skipSpaceAndComments(text: string, position: number): number {
  let at = position
  while (at < text.length) {
    const char = text[at]
    if (char === '#' || (char === '%' && text[at + 1] !== '{')) {
      const end = text.indexOf('\n', at)
      at = end < 0 ? text.length : end
    } else if (char === '\n' || !isSpaceChar(text.charCodeAt(at))) return at
    else at = skipWhiteSpace(text, at)
  }
  return text.length
}

/** Reads an `accTitle` or `accDescr` statement and returns its end, or `position` if there is none. */
export function parseAccDescr<Kind extends string>(
  text: string,
  position: number,
  tokens: TokenList<Kind | AccessibilityTextTokenKind>,
): number {
  if (text[position] !== 'a' && text[position] !== 'A') return position
  const keyword = text.slice(position, position + 8).toLowerCase()
  if (keyword !== 'accdescr' && keyword !== 'acctitle') return position
  const isTitle = keyword === 'acctitle'
  const add = (kind: AccessibilityTextTokenKind, start: number, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(start, end))
    tokens.starts.push(start)
  }
  const separator = skipWhiteSpace(text, position + 8)
  if (text[separator] === ':') {
    const start = skipWhiteSpace(text, separator + 1)
    const lineEnd = text.indexOf('\n', start)
    const end = lineEnd < 0 ? text.length : lineEnd
    add(isTitle ? 'acc_title' : 'acc_descr', position, start)
    add(isTitle ? 'acc_title_value' : 'acc_descr_value', start, end)
    return end
  }
  if (isTitle || text[separator] !== '{') return position
  const start = skipWhiteSpace(text, separator + 1)
  if (text[start] === '}') return start + 1
  const close = text.indexOf('}', start)
  add('acc_descr_multiline_value', start, close < 0 ? text.length : close)
  if (close >= 0) return close + 1
  add('acc_descr_multiline_value', text.length, text.length)
  return text.length
}

export function skipWhiteSpace(text: string, position: number): number {
  let at = position
  while (isSpaceChar(text.charCodeAt(at))) at++
  return at
}
