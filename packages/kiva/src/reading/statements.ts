// Scanning that grammars with a lexer of their own share.
import { isSpaceChar } from './characters.ts'
import type { TokenList } from './tokenCursor.ts'

export type AccessibleTextKind =
  'acc_title' | 'acc_title_value' | 'acc_descr' | 'acc_descr_value' | 'acc_descr_multiline_value'

/** The next character that means something. A line feed counts only where it is met right away. */
export function skipSpaceAndComments(text: string, position: number): number {
  let at = position
  while (at < text.length) {
    const char = text[at]
    if (char === '#' || (char === '%' && text[at + 1] !== '{')) {
      const end = text.indexOf('\n', at)
      at = end < 0 ? text.length : end
    } else if (char === '\n' || !isSpaceChar(text.charCodeAt(at))) return at
    else at = skipSpace(text, at)
  }
  return text.length
}

/** Reads an `accTitle` or `accDescr` statement and returns its end; the position itself when there is none. */
export function parseAccDescr<Kind extends string>(
  text: string,
  position: number,
  tokens: TokenList<Kind | AccessibleTextKind>,
): number {
  const keyword = text.slice(position, position + 8).toLowerCase()
  if (keyword !== 'accdescr' && keyword !== 'acctitle') return position
  const isTitle = keyword === 'acctitle'
  const add = (kind: AccessibleTextKind, start: number, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(start, end))
    tokens.starts.push(start)
  }
  const sign = skipSpace(text, position + 8)
  if (text[sign] === ':') {
    const start = skipSpace(text, sign + 1)
    const lineEnd = text.indexOf('\n', start)
    const end = lineEnd < 0 ? text.length : lineEnd
    add(isTitle ? 'acc_title' : 'acc_descr', position, start)
    add(isTitle ? 'acc_title_value' : 'acc_descr_value', start, end)
    return end
  }
  if (isTitle || text[sign] !== '{') return position
  const start = skipSpace(text, sign + 1)
  if (text[start] === '}') return start + 1
  const close = text.indexOf('}', start)
  add('acc_descr_multiline_value', start, close < 0 ? text.length : close)
  if (close >= 0) return close + 1
  add('acc_descr_multiline_value', text.length, text.length)
  return text.length
}

function skipSpace(text: string, position: number): number {
  let at = position
  while (isSpaceChar(text.charCodeAt(at))) at++
  return at
}
