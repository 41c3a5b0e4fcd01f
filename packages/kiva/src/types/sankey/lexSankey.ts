// Splits the normalized rows of a Sankey diagram into tokens.
import type { TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'

/**
 * Walks the text once and cuts it into tokens, stored in three parallel arrays for kind, text and
 * start. `add` records the token that begins at `position` and moves `position` to its end, so
 * tokens have no gaps. Between quotes, commas and line breaks are content, so only closing and
 * doubled quotes matter there.
 */
export type SankeyToken =
  | ('$end' | 'STUCK' | 'SANKEY' | 'NEWLINE' | 'COMMA' | 'DQUOTE')
  | ('NON_ESCAPED_TEXT' | 'ESCAPED_TEXT' | 'EOF')

const HEADER = /sankey(?:-beta)?(?!\w)/iy
const LINE_BREAK = /\r?\n/y
/** Excludes unpaired surrogates, because they aren't valid characters. */
const PLAIN_TEXT = /[ !#-+\--~\u00a0-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]+/uy
const QUOTED_TEXT = /[\n\r !#-~\u00a0-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]+/uy

/**
 * Returns the tokens of the text. At a character that isn't allowed in any text, the list ends with the token "STUCK".
 */
export function lexSankey(text: string): TokenList<SankeyToken> {
  const tokens: TokenList<SankeyToken> = { kinds: [], texts: [], starts: [] }
  let position = 0
  let hasHeader = false
  let isQuoted = false
  const add = (kind: SankeyToken, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(position, end))
    tokens.starts.push(position)
    position = end
  }
  // Alternates between runs of allowed characters and doubled quotes. For `a""b"` the end moves
  // from 0 to 1, 3 and 4, then stops at the closing quote.
  const endOfQuoted = () => {
    let end = position
    for (;;) {
      const next = endOfMatch(QUOTED_TEXT, text, end)
      if (next > end) end = next
      else if (text.startsWith('""', end)) end += 2
      else return end
    }
  }
  while (position < text.length) {
    if (text[position] === '"' && !(isQuoted && text[position + 1] === '"')) {
      add('DQUOTE', position + 1)
      isQuoted = !isQuoted
      continue
    }
    // After the first header, "sankey" is ordinary text, so a node can have that name.
    const headerEnd = hasHeader || isQuoted ? -1 : endOfMatch(HEADER, text, position)
    const lineBreakEnd = isQuoted ? -1 : endOfMatch(LINE_BREAK, text, position)
    if (headerEnd > 0) {
      add('SANKEY', headerEnd)
      hasHeader = true
    } else if (lineBreakEnd > 0) add('NEWLINE', lineBreakEnd)
    else if (!isQuoted && text[position] === ',') add('COMMA', position + 1)
    else {
      const end = isQuoted ? endOfQuoted() : Math.max(position, endOfMatch(PLAIN_TEXT, text, position))
      const hasInvalidChar = end === position
      add(isQuoted ? 'ESCAPED_TEXT' : 'NON_ESCAPED_TEXT', end)
      if (!hasInvalidChar) continue
      // The empty text token before this one tells the parser what kind of text it was reading.
      add('STUCK', position)
      return tokens
    }
  }
  // Text that ends within quotes gets no `EOF`, so the parser can't accept it as complete.
  add(isQuoted ? 'ESCAPED_TEXT' : 'EOF', position)
  add('$end', position)
  return tokens
}
