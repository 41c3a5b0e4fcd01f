// Cuts a text into tokens by a table. For grammars whose tokens don't depend on what came before them.
import { isBlankChar } from './characters.ts'
import { lexicalError } from './positions.ts'

/** The end of the token at this position, -1 when it isn't there. `previous` is the kind of the last token. */
export type TokenMatcher = (text: string, position: number, previous: number) => number

export interface TokenDef {
  /** As error messages name it. */
  name: string
  /** A literal text, or an expression that is tried at the current position only. */
  pattern?: string | RegExp
  /** All characters that an expression can begin with. Any when absent, which costs a try at every place. */
  first?: string
  /** What stands first in it, or behind its blanks: without that, nothing is tried. */
  word?: string
  /** Matched and left out, as blanks and comments are. */
  hidden?: true
  /** Of these the first that reaches further takes the place. */
  longer?: readonly TokenDef[]
  /** Where this matches and the pattern doesn't, the token is never closed, and isn't looked for again. */
  opener?: RegExp
  /** Matches in place of `pattern`. */
  match?: TokenMatcher
  /** Makes a matcher for one text, which may remember what it found there. */
  scanner?: () => TokenMatcher
}

/** Parallel lists. The last entry stands for the end of the input: kind -1 at the text's length. */
export interface TokenStream {
  /** Indices into the table. */
  kinds: number[]
  starts: number[]
  ends: number[]
  src: string
}

interface TokenTableIndex {
  /** By character code: what can begin there, in the table's order. */
  kindsByAsciiCode: readonly (readonly number[])[]
  /** What can begin with a character outside ASCII. */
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

/** Fails at the first character that no token begins with. */
export function tokenize(text: string, table: readonly TokenDef[], type: string): TokenStream {
  const { kindsByAsciiCode, nonAsciiKinds, longer } = indexTokenTable(table)
  const endOf = createMatcher(text, table)
  const kinds: number[] = []
  const starts: number[] = []
  const ends: number[] = []
  let previous = -1
  for (let at = 0; at < text.length; ) {
    let end = at
    let found = -1
    // Phones take longer to walk over a short list with "of" than to look at what is in it.
    const candidates = kindsByAsciiCode[text.charCodeAt(at)] ?? nonAsciiKinds
    for (let index = 0; index < candidates.length; index++) {
      end = endOf(candidates[index]!, at, previous)
      if (end <= at) continue
      found = candidates[index]!
      break
    }
    if (found < 0) throw lexicalError(type, text, at)
    const longerKinds = longer[found]!
    for (let index = 0; index < longerKinds.length; index++) {
      const other = longerKinds[index]!
      const longerEnd = endOf(other, at, previous)
      if (longerEnd <= end) continue
      found = other
      end = longerEnd
      break
    }
    if (!table[found]!.hidden) {
      kinds.push(found)
      starts.push(at)
      ends.push(end)
      previous = found
    }
    at = end
  }
  kinds.push(-1)
  starts.push(text.length)
  ends.push(text.length)
  return { kinds, starts, ends, src: text }
}

/** Matches kinds in one text, with what this text has taught about them. */
function createMatcher(
  text: string,
  table: readonly TokenDef[],
): (kind: number, at: number, previous: number) => number {
  const { patterns, openers } = indexTokenTable(table)
  const neverClosed = new Set<number>()
  const scanners: TokenMatcher[] = []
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

/** Most words that aren't there are told by their last letter. */
function isTextAt(word: string, text: string, at: number): boolean {
  const last = word.length - 1
  return text.charCodeAt(at + last) === word.charCodeAt(last) && text.startsWith(word, at)
}

/** `pattern` is sticky. -1 when it doesn't match right there. */
export function endOfMatch(pattern: RegExp, text: string, position: number): number {
  pattern.lastIndex = position
  return pattern.test(text) ? pattern.lastIndex : -1
}
