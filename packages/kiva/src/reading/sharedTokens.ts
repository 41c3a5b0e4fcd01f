// Tokens that every grammar of `tokenize` knows: accessible texts, title, strings, line breaks, comments.
import type { TokenDef, TokenMatcher } from './tokenize.ts'

/** Up to a comment at the end of the line. */
const REST_OF_LINE = '(?:[^\\n\\r]*?(?=%%)|[^\\n\\r]*)'

const DESCR_LINE = new RegExp(`[\\t ]*accDescr[\\t ]*:${REST_OF_LINE}`, 'y')
const DESCR_BLOCK = /[\t ]*accDescr\s*\{/y

/** Once no brace closes any more, none is looked for: a text may open thousands. */
function accDescrScanner(): TokenMatcher {
  let hasClose = true
  return (text, position) => {
    DESCR_LINE.lastIndex = position
    if (DESCR_LINE.test(text)) return DESCR_LINE.lastIndex
    DESCR_BLOCK.lastIndex = position
    if (!hasClose || !DESCR_BLOCK.test(text)) return -1
    const close = text.indexOf('}', DESCR_BLOCK.lastIndex)
    hasClose = close >= 0
    return hasClose ? close + 1 : -1
  }
}

/** Remembers how far a string that isn't closed was followed: a quote within it can't close either. */
function stringScanner(): TokenMatcher {
  const deadEnds = new Map<string, number>()
  return (text, position) => {
    const quote = text[position]!
    if ((quote !== '"' && quote !== "'") || position < (deadEnds.get(quote) ?? 0)) return -1
    let at = position + 1
    while (at < text.length && text[at] !== quote) {
      if (text[at] !== '\\') at++
      else if (at + 1 < text.length && !/[\n\r\u2028\u2029]/.test(text[at + 1]!)) at += 2
      else break
    }
    if (text[at] === quote) return at + 1
    deadEnds.set(quote, at)
    return -1
  }
}

export const ACC_DESCR: TokenDef = { name: 'ACC_DESCR', scanner: accDescrScanner, first: '\t a' }

export const ACC_TITLE: TokenDef = {
  name: 'ACC_TITLE',
  pattern: new RegExp(`[\\t ]*accTitle[\\t ]*:${REST_OF_LINE}`),
  first: '\t a',
}

export const TITLE: TokenDef = {
  name: 'TITLE',
  pattern: new RegExp(`[\\t ]*title(?:[\\t ]${REST_OF_LINE}|)`),
  first: '\t t',
}

/** For grammars with names that may begin with "title": the bare word is a title only where `guard` doesn't follow. */
export function guardedTitleToken(guard: RegExp): TokenDef {
  return { ...TITLE, pattern: new RegExp(`[\\t ]*title(?:[\\t ]${REST_OF_LINE}|(?!${guard.source}))`) }
}

export const STRING: TokenDef = { name: 'STRING', scanner: stringScanner, first: '"\'' }

export const NEWLINE: TokenDef = { name: 'NEWLINE', pattern: /\r?\n/, first: '\r\n' }

export const WHITESPACE: TokenDef = { name: 'WHITESPACE', pattern: /[\t ]+/, first: '\t ', hidden: true }

export const YAML: TokenDef = {
  name: 'YAML',
  pattern: /---[\t ]*\r?\n(?:[\s\S]*?\r?\n)?---(?:\r?\n|(?!\S))/,
  first: '-',
  hidden: true,
  opener: /---[\t ]*\r?\n/,
}

export const DIRECTIVE: TokenDef = {
  name: 'DIRECTIVE',
  pattern: /[\t ]*%%\{[\s\S]*?\}%%(?:\r?\n|(?!\S))/,
  first: '\t %',
  hidden: true,
  opener: /[\t ]*%%\{/,
}

export const SINGLE_LINE_COMMENT: TokenDef = {
  name: 'SINGLE_LINE_COMMENT',
  pattern: /[\t ]*%%[^\n\r]*/,
  first: '\t %',
  hidden: true,
}

/** A word that doesn't go on: "info" is none in "infox". */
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

/** The content of a STRING token. */
export function unquoteString(token: string): string {
  const inner = token.slice(1, -1)
  if (!inner.includes('\\')) return inner
  return inner.replace(/\\([\s\S])/g, (_, char: string) => STRING_ESCAPES.get(char) ?? char)
}

/** The values of TITLE, ACC_TITLE and ACC_DESCR tokens. */
export function titleText(token: string): string {
  return collapseBlanks(token.trim().slice('title'.length).trim())
}

export function accTitleText(token: string): string {
  return collapseBlanks(token.slice(token.indexOf(':') + 1).trim())
}

export function accDescrText(token: string): string {
  const sign = /[:{]/.exec(token)
  if (sign?.[0] !== '{') return accTitleText(token)
  const lines = token.slice(sign.index + 1, -1).split(/[\n\r]/)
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
