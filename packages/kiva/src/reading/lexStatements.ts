// Tokenizes languages in which each line is a statement that starts with a keyword, and "#" starts a comment.
import { type AccessibilityTextTokenKind, parseAccDescr, skipSpaceAndComments } from './textScanning.ts'
import type { TokenList } from './tokenCursor.ts'
import { endOfMatch } from './tokenize.ts'

export type StatementTokenKind = AccessibilityTextTokenKind | 'NEWLINE' | 'EOF' | '$end' | 'title'

/** A sticky expression and the kind of token that it matches. If there is no kind, the matched text is skipped. */
export type StatementTokenPattern<Kind extends string> = readonly [pattern: RegExp, kind?: Kind]

/**
 * Returns the source of an expression for a text up to a comment or one of the characters in `endChars`. A "#" is part of
 * the text if a digit follows or a letter precedes it, as in "Sprint #1" and "C#". `innerEndChar` matches an end
 * character that is part of the text, too. The expression needs the flag "i".
 */
export function textPattern(endChars: string, innerEndChar = '(?!)'): string {
  const plainText = `[^#${endChars}]*`
  return `${plainText}(?:(?:#(?=\\d)|(?<=[a-z])#(?!\\d)|${innerEndChar})${plainText})*`
}

/** Skips a title without text. */
const EMPTY_TITLE: StatementTokenPattern<never> = [/title[^\S\n]*(?=\n|$)/iy]

/**
 * Splits a text into tokens. Tries `keywordPatterns` first, then the texts for screen readers, then `otherPatterns`,
 * one of which must match any remaining text.
 */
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
  /** Returns the end of the first match, or -1 if no pattern matches. */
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
