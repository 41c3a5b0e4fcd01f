// Cuts normalised rows into tokens.
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

export type SankeyKind =
  | ('$end' | 'STUCK' | 'SANKEY' | 'NEWLINE' | 'COMMA' | 'DQUOTE')
  | ('NON_ESCAPED_TEXT' | 'ESCAPED_TEXT' | 'EOF')

const HEADER = /sankey(?:-beta)?(?!\w)/iy
const LINE_BREAK = /\r?\n/y
/** Half a pair of surrogates is no character. */
const PLAIN = /[ !#-+\--~\u00a0-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]+/uy
const QUOTED = /[\n\r !#-~\u00a0-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]+/uy

/** "STUCK" ends the list where a character stands that no text may hold. */
export function lexSankey(text: string): TokenList<SankeyKind> {
  const tokens: TokenList<SankeyKind> = { kinds: [], texts: [], starts: [] }
  let at = 0
  let hasHeader = false
  let isQuoted = false
  const add = (kind: SankeyKind, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(at, end))
    tokens.starts.push(at)
    at = end
  }
  const endOfQuoted = () => {
    let end = at
    for (;;) {
      const next = endOfMatch(QUOTED, text, end)
      if (next > end) end = next
      else if (text.startsWith('""', end)) end += 2
      else return end
    }
  }
  while (at < text.length) {
    if (text[at] === '"' && !(isQuoted && text[at + 1] === '"')) {
      add('DQUOTE', at + 1)
      isQuoted = !isQuoted
      continue
    }
    const header = hasHeader || isQuoted ? -1 : endOfMatch(HEADER, text, at)
    const lineBreak = isQuoted ? -1 : endOfMatch(LINE_BREAK, text, at)
    if (header > 0) {
      add('SANKEY', header)
      hasHeader = true
    } else if (lineBreak > 0) add('NEWLINE', lineBreak)
    else if (!isQuoted && text[at] === ',') add('COMMA', at + 1)
    else {
      const end = isQuoted ? endOfQuoted() : Math.max(at, endOfMatch(PLAIN, text, at))
      const isStuck = end === at
      add(isQuoted ? 'ESCAPED_TEXT' : 'NON_ESCAPED_TEXT', end)
      if (!isStuck) continue
      add('STUCK', at)
      return tokens
    }
  }
  add(isQuoted ? 'ESCAPED_TEXT' : 'EOF', at)
  add('$end', at)
  return tokens
}
