// Splits a text into tokens with a table of token definitions. For grammars in which a token doesn't depend on the
// tokens before it.
import { isBlankChar } from './characters.ts'
import { lexicalError } from './positions.ts'

/** Returns the end of the token at this position, or -1 if there is none. */
export type TokenEndFinder = (text: string, position: number, previousKind: number) => number

export interface TokenDef {
  /** The name in error messages. */
  name: string
  /** A literal text, or an expression that has to match at the current position. */
  pattern?: string | RegExp
  /** All characters with which a match can start. If missing, the token is tried at every position, which is slow. */
  first?: string
  /**
   * The text with which every match starts, after optional blanks. The token is tried only where this text is found.
   */
  word?: string
  /** The token is matched, but not returned. For blanks and comments. */
  hidden?: true
  /** Other tokens that can replace this one. The first that matches more text wins. */
  longer?: readonly TokenDef[]
  /** If `opener` matches but `pattern` doesn't, the token is never closed. It isn't tried again in the same text. */
  opener?: RegExp
  /** Used instead of `pattern`. */
  match?: TokenEndFinder
  /** Used instead of `pattern`. Creates a function for each text, which can remember what it found there. */
  scanner?: () => TokenEndFinder
}

/**
 * The tokens as parallel arrays. The last entry marks the end of the input: its kind is -1, and its start is the length
 * of the text.
 */
export interface TokenStream {
  /** Indexes in the token table. */
  kinds: number[]
  starts: number[]
  ends: number[]
  src: string
}

interface TokenTableIndex {
  /** For each ASCII code, the kinds that can start with that character, in the order of the table. */
  kindsByAsciiCode: readonly (readonly number[])[]
  /** The kinds that can start with a character outside ASCII. */
  nonAsciiKinds: readonly number[]
  longer: readonly (readonly number[])[]
  patterns: readonly (string | RegExp | undefined)[]
  openers: readonly (RegExp | undefined)[]
}

const tableIndexes = new WeakMap<readonly TokenDef[], TokenTableIndex>()

export function indexTokenTable(table: readonly TokenDef[]): TokenTableIndex {
  let index = tableIndexes.get(table)
  if (!index) {
    index = {
      kindsByAsciiCode: Array.from({ length: 128 }, (_, code) => {
        const char = String.fromCharCode(code)
        return kindsThatStartWith(table, start => start.includes(char))
      }),
      nonAsciiKinds: kindsThatStartWith(table, start => /[^\0-\x7f]/.test(start)),
      longer: table.map(def => (def.longer ?? []).map(other => table.indexOf(other))),
      patterns: table.map(def => (def.pattern instanceof RegExp ? toSticky(def.pattern) : def.pattern)),
      openers: table.map(def => def.opener && toSticky(def.opener)),
    }
    tableIndexes.set(table, index)
  }
  return index
}

function kindsThatStartWith(table: readonly TokenDef[], isPossible: (first: string) => boolean): number[] {
  return table.flatMap(({ pattern, first }, kind) => {
    const start = typeof pattern === 'string' ? pattern[0] : first
    return start === undefined || isPossible(start) ? [kind] : []
  })
}

function toSticky(pattern: RegExp): RegExp {
  return new RegExp(pattern.source, `${pattern.flags.replace(/[gy]/g, '')}y`)
}

/** Throws at the first character that can't start a token. */
export function tokenize(text: string, table: readonly TokenDef[], diagramType: string): TokenStream {
  const { kindsByAsciiCode, nonAsciiKinds, longer } = indexTokenTable(table)
  const endOf = createMatcher(text, table)
  const kinds: number[] = []
  const starts: number[] = []
  const ends: number[] = []
  let previous = -1
  for (let at = 0; at < text.length; ) {
    let end = at
    let kind = -1
    // On phones, `for … of` takes longer for such a short list than checking its items.
    const candidates = kindsByAsciiCode[text.charCodeAt(at)] ?? nonAsciiKinds
    for (let index = 0; index < candidates.length; index++) {
      end = endOf(candidates[index]!, at, previous)
      if (end <= at) continue
      kind = candidates[index]!
      break
    }
    if (kind < 0) throw lexicalError(diagramType, text, at)
    const longerKinds = longer[kind]!
    for (let index = 0; index < longerKinds.length; index++) {
      const other = longerKinds[index]!
      const longerEnd = endOf(other, at, previous)
      if (longerEnd <= end) continue
      kind = other
      end = longerEnd
      break
    }
    if (!table[kind]!.hidden) {
      kinds.push(kind)
      starts.push(at)
      ends.push(end)
      previous = kind
    }
    at = end
  }
  kinds.push(-1)
  starts.push(text.length)
  ends.push(text.length)
  return { kinds, starts, ends, src: text }
}

/** Returns a function that matches one kind of token in this text. It remembers which tokens are never closed. */
function createMatcher(
  text: string,
  table: readonly TokenDef[],
): (kind: number, at: number, previous: number) => number {
  const { patterns, openers } = indexTokenTable(table)
  const neverClosed = new Set<number>()
  const scanners: TokenEndFinder[] = []
  return (kind, at, previous) => {
    const def = table[kind]!
    if (def.word !== undefined && !isTextAfterBlanks(def.word, text, at)) return -1
    if (def.match) return def.match(text, at, previous)
    if (def.scanner) {
      scanners[kind] ??= def.scanner()
      return scanners[kind](text, at, previous)
    }
    const pattern = patterns[kind]!
    if (typeof pattern === 'string') return isTextAt(pattern, text, at) ? at + pattern.length : -1
    if (neverClosed.has(kind)) return -1
    const end = endOfMatch(pattern, text, at)
    const opener = openers[kind]
    if (end < 0 && opener && endOfMatch(opener, text, at) >= 0) neverClosed.add(kind)
    return end
  }
}

function isTextAfterBlanks(word: string, text: string, at: number): boolean {
  let start = at
  while (isBlankChar(text.charCodeAt(start))) start++
  return isTextAt(word, text, start)
}

/** Compares the last character first, because most other words differ there. */
function isTextAt(word: string, text: string, at: number): boolean {
  const last = word.length - 1
  return text.charCodeAt(at + last) === word.charCodeAt(last) && text.startsWith(word, at)
}

/** Returns the end of the match at this position, or -1. `pattern` must be sticky. */
export function endOfMatch(pattern: RegExp, text: string, position: number): number {
  pattern.lastIndex = position
  return pattern.test(text) ? pattern.lastIndex : -1
}
