// Cuts texts into tokens where every line is a statement that its first word tells, and "#" begins a comment.
import { type AccessibleTextKind, parseAccDescr, skipSpaceAndComments } from './statements.ts'
import type { TokenList } from './tokenCursor.ts'
import { endOfMatch } from './tokenize.ts'

export type StatementKind = AccessibleTextKind | 'NEWLINE' | 'EOF' | '$end' | 'title'

/** A sticky expression, and the kind of what it matches. Without one that is passed over. */
export type StatementPattern<Kind extends string> = readonly [pattern: RegExp, kind?: Kind]

/** A title without a text says nothing. */
const BARE_TITLE: StatementPattern<never> = [/title[^\S\n]*(?=\n|$)/iy]

/** The first pattern that matches counts; accessible texts stand between `words` and `others`, which must match all. */
export function lexStatements<Kind extends string>(
  text: string,
  words: readonly StatementPattern<Kind>[],
  others: readonly StatementPattern<Kind>[],
): TokenList<Kind | StatementKind> {
  const tokens: TokenList<Kind | StatementKind> = { kinds: [], texts: [], starts: [] }
  const add = (kind: Kind | StatementKind, start: number, end: number) => {
    tokens.kinds.push(kind)
    tokens.starts.push(start)
    tokens.texts.push(text.slice(start, end))
  }
  /** Behind the first match, -1 without one. */
  const match = (patterns: readonly StatementPattern<Kind | StatementKind>[], at: number) => {
    for (const [pattern, kind] of patterns) {
      const end = endOfMatch(pattern, text, at)
      if (end < 0) continue
      if (kind) add(kind, at, end)
      return end
    }
    return -1
  }
  const first = [[/\n+/y, 'NEWLINE'], BARE_TITLE, ...words] as const
  for (let at = skipSpaceAndComments(text, 0); at < text.length; at = skipSpaceAndComments(text, at)) {
    let end = match(first, at)
    if (end < 0) {
      end = parseAccDescr(text, at, tokens)
      if (end === at) end = match(others, at)
    }
    at = end
  }
  if ((tokens.starts.at(-1) ?? -1) < text.length) add('EOF', text.length, text.length)
  add('$end', text.length, text.length)
  return tokens
}
