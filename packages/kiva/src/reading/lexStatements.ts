// Cuts texts into tokens where every line is a statement that its first word tells, and "#" begins a comment.
import { type AccessibleTextTokenKind, parseAccDescr, skipSpaceAndComments } from './scanning.ts'
import type { TokenList } from './tokenCursor.ts'
import { endOfMatch } from './tokenize.ts'

export type StatementTokenKind = AccessibleTextTokenKind | 'NEWLINE' | 'EOF' | '$end' | 'title'

/** A sticky expression, and the kind of what it matches. Without one that is passed over. */
export type StatementTokenPattern<Kind extends string> = readonly [pattern: RegExp, kind?: Kind]

/** A title without a text says nothing. */
const EMPTY_TITLE: StatementTokenPattern<never> = [/title[^\S\n]*(?=\n|$)/iy]

/** The first pattern that matches counts; accessible texts stand between `keywordPatterns` and `otherPatterns`, which must match all. */
export function lexStatements<Kind extends string>(
  text: string,
  keywordPatterns: readonly StatementTokenPattern<Kind>[],
  otherPatterns: readonly StatementTokenPattern<Kind>[],
): TokenList<Kind | StatementTokenKind> {
  const tokens: TokenList<Kind | StatementTokenKind> = { kinds: [], texts: [], starts: [] }
  const add = (kind: Kind | StatementTokenKind, start: number, end: number) => {
    tokens.kinds.push(kind)
    tokens.starts.push(start)
    tokens.texts.push(text.slice(start, end))
  }
  /** Behind the first match, -1 without one. */
  const addFirstMatch = (
    patterns: readonly StatementTokenPattern<Kind | StatementTokenKind>[],
    at: number,
  ) => {
    for (const [pattern, kind] of patterns) {
      const end = endOfMatch(pattern, text, at)
      if (end < 0) continue
      if (kind) add(kind, at, end)
      return end
    }
    return -1
  }
  const firstPatterns = [[/\n+/y, 'NEWLINE'], EMPTY_TITLE, ...keywordPatterns] as const
  for (
    let position = skipSpaceAndComments(text, 0);
    position < text.length;
    position = skipSpaceAndComments(text, position)
  ) {
    let end = addFirstMatch(firstPatterns, position)
    if (end < 0) {
      end = parseAccDescr(text, position, tokens)
      if (end === position) end = addFirstMatch(otherPatterns, position)
    }
    position = end
  }
  if ((tokens.starts.at(-1) ?? -1) < text.length) add('EOF', text.length, text.length)
  add('$end', text.length, text.length)
  return tokens
}
