// Tokens that are the same in all grammars that use `tokenize`: accessibility texts, titles, strings, line breaks and
// comments.
import { isSpaceChar } from './characters.ts'
import { endOfMatch, type TokenDef, type TokenEndFinder } from './tokenize.ts'

/** The rest of the line, without a comment at its end. */
const REST_OF_LINE = '(?:[^\\n\\r]*?(?=%%)|[^\\n\\r]*)'

const ACC_DESCR_LINE = new RegExp(`[\\t ]*accDescr[\\t ]*:${REST_OF_LINE}`, 'y')
const ACC_DESCR_OPENER = /[\t ]*accDescr\s*\{/y

/** Stops looking for "}" when none is left. Otherwise, a text with thousands of "{" would take too long. */
function createAccDescrScanner(): TokenEndFinder {
  let hasClose = true
  return (text, position) => {
    const lineEnd = endOfMatch(ACC_DESCR_LINE, text, position)
    if (lineEnd >= 0) return lineEnd
    const contentStart = hasClose ? endOfMatch(ACC_DESCR_OPENER, text, position) : -1
    if (contentStart < 0) return -1
    const close = text.indexOf('}', contentStart)
    hasClose = close >= 0
    return hasClose ? close + 1 : -1
  }
}

/** Remembers where an unclosed string ends, because strings that start within it are not closed either. */
function createStringScanner(): TokenEndFinder {
  const unclosedUntil = new Map<string, number>()
  return (text, position) => {
    const quote = text[position]!
    if ((quote !== '"' && quote !== "'") || position < (unclosedUntil.get(quote) ?? 0)) return -1
    let at = position + 1
    while (at < text.length && text[at] !== quote) {
      if (text[at] !== '\\') at++
      else if (at + 1 < text.length && !/[\n\r\u2028\u2029]/.test(text[at + 1]!)) at += 2
      else break
    }
    if (text[at] === quote) return at + 1
    unclosedUntil.set(quote, at)
    return -1
  }
}

/**
 * Searches for the closing "}%%" without a regular expression. On phones, `[^]*?` would scan to the end of the text at
 * every attempt.
 */
function createDirectiveScanner(): TokenEndFinder {
  const opener = /[\t ]*%%\{/y
  let hasClose = true
  return (text, position) => {
    const contentStart = hasClose ? endOfMatch(opener, text, position) : -1
    if (contentStart < 0) return -1
    const end = endOfBlock(text, '}%%', contentStart)
    hasClose = end >= 0
    return end
  }
}

function createYamlScanner(): TokenEndFinder {
  const opener = /---[\t ]*\r?\n/y
  let hasClose = true
  return (text, position) => {
    const contentStart = hasClose ? endOfMatch(opener, text, position) : -1
    if (contentStart < 0) return -1
    const end = endOfBlock(text, '\n---', contentStart)
    hasClose = end >= 0
    if (hasClose) return end
    return text.startsWith('---', contentStart) ? endOfMarker(text, contentStart + 3) : -1
  }
}

/**
 * Returns the end of the first `close` that is followed by white space or the end of the text, or -1 if there is none.
 */
function endOfBlock(text: string, close: string, from: number): number {
  for (let at = text.indexOf(close, from); at >= 0; at = text.indexOf(close, at + 1)) {
    const end = endOfMarker(text, at + close.length)
    if (end >= 0) return end
  }
  return -1
}

/**
 * Returns the end of the marker, including a line break directly after it. Returns -1 if other text follows directly.
 */
function endOfMarker(text: string, at: number): number {
  if (text[at] === '\n') return at + 1
  if (text[at] === '\r' && text[at + 1] === '\n') return at + 2
  return at === text.length || isSpaceChar(text.charCodeAt(at)) ? at : -1
}

export const ACC_DESCR: TokenDef = {
  name: 'ACC_DESCR',
  scanner: createAccDescrScanner,
  first: '\t a',
  word: 'accDescr',
}

export const ACC_TITLE: TokenDef = {
  name: 'ACC_TITLE',
  pattern: new RegExp(`[\\t ]*accTitle[\\t ]*:${REST_OF_LINE}`),
  first: '\t a',
  word: 'accTitle',
}

export const TITLE: TokenDef = {
  name: 'TITLE',
  pattern: new RegExp(`[\\t ]*title(?:[\\t ]${REST_OF_LINE}|)`),
  first: '\t t',
  word: 'title',
}

/**
 * For grammars in which names can start with "title". If no space or tab follows the word, it counts as a title only if
 * `notFollowedBy` doesn't match right after it.
 */
export function guardedTitleToken(notFollowedBy: RegExp): TokenDef {
  return {
    ...TITLE,
    pattern: new RegExp(`[\\t ]*title(?:[\\t ]${REST_OF_LINE}|(?!${notFollowedBy.source}))`),
  }
}

export const STRING: TokenDef = { name: 'STRING', scanner: createStringScanner, first: '"\'' }

export const NEWLINE: TokenDef = { name: 'NEWLINE', pattern: /\r?\n/, first: '\r\n' }

export const WHITESPACE: TokenDef = { name: 'WHITESPACE', pattern: /[\t ]+/, first: '\t ', hidden: true }

export const YAML: TokenDef = {
  name: 'YAML',
  scanner: createYamlScanner,
  first: '-',
  word: '---',
  hidden: true,
}

export const DIRECTIVE: TokenDef = {
  name: 'DIRECTIVE',
  scanner: createDirectiveScanner,
  first: '\t %',
  word: '%%{',
  hidden: true,
}

export const SINGLE_LINE_COMMENT: TokenDef = {
  name: 'SINGLE_LINE_COMMENT',
  pattern: /[\t ]*%%[^\n\r]*/,
  first: '\t %',
  word: '%%',
  hidden: true,
}

/** Requires the complete word: "info" isn't found in "infox". */
export function keywordToken(word: string): TokenDef {
  const literal = word.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')
  return { name: word, pattern: new RegExp(`${literal}(?=%%|\\s|$)`), first: word[0]! }
}

const STRING_ESCAPES = new Map([
  ['b', '\b'],
  ['f', '\f'],
  ['n', '\n'],
  ['r', '\r'],
  ['t', '\t'],
  ['v', '\v'],
  ['0', '\0'],
])

/** Removes the quotes of a STRING token and resolves its escape sequences. */
export function unquoteString(token: string): string {
  const inner = token.slice(1, -1)
  if (!inner.includes('\\')) return inner
  return inner.replace(/\\([\s\S])/g, (_, char: string) => STRING_ESCAPES.get(char) ?? char)
}

/** Returns the text of a TITLE token. The next two functions do the same for ACC_TITLE and ACC_DESCR tokens. */
export function titleText(titleToken: string): string {
  return collapseBlanks(titleToken.trim().slice('title'.length).trim())
}

export function accTitleText(accessibilityTitleToken: string): string {
  return collapseBlanks(accessibilityTitleToken.slice(accessibilityTitleToken.indexOf(':') + 1).trim())
}

export function accDescrText(accessibilityDescriptionToken: string): string {
  const separator = /[:{]/.exec(accessibilityDescriptionToken)
  if (separator?.[0] !== '{') return accTitleText(accessibilityDescriptionToken)
  const lines = accessibilityDescriptionToken.slice(separator.index + 1, -1).split(/[\n\r]/)
  return collapseBlanks(
    lines
      .map(line => line.trim())
      .filter(Boolean)
      .join('\n'),
  )
}

function collapseBlanks(text: string): string {
  return text.replace(/[\t ]{2,}/g, ' ')
}
