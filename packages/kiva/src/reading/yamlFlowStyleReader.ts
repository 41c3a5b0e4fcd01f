// Parses the part of YAML that looks like JSON: braces, brackets, quoted texts and single values.
import { isSpaceTabOrBreak } from './characters.ts'
import { configValueToText, createRecordWithoutPrototype } from './config.ts'

/**
 * The value inside the 65th nested bracket throws. The limit keeps deeply nested input from
 * exhausting the call stack.
 */
const MAX_DEPTH = 64

/** The text ends in the middle of a value, which may continue on the next lines. */
export class IncompleteYamlError extends Error {}

/**
 * The methods share `position`, and each value that is read moves it past that value, so a caller
 * can check what follows. After an `IncompleteYamlError` the position is of no use:
 * `readFlowLines` makes a new reader with more lines and starts over.
 */
export class YamlFlowStyleReader {
  position = 0
  private readonly text: string

  constructor(text: string) {
    this.text = text
  }

  /** Skips white space and comments, and returns the new position. */
  skipSpaceAndComments(): number {
    for (;;) {
      while (isSpaceTabOrBreak(this.text[this.position])) this.position++
      // A "#" directly after other text, as in `"a"#b`, starts no comment, so the position stays
      // on it.
      if (this.text[this.position] !== '#' || !this.mayStartComment(this.position)) return this.position
      this.position = this.findLineEnd(this.position)
    }
  }

  /** A value without quotes ends at any of the characters in `stopChars`. */
  readValue(stopChars: string, depth: number): unknown {
    if (depth > MAX_DEPTH) throw new Error('YAML: nesting is too deep')
    this.skipSpaceAndComments()
    switch (this.text[this.position]) {
      case '{':
        return this.readMapping(depth)
      case '[':
        return this.readSequence(depth)
      case '"':
        return this.readDoubleQuoted()
      case "'":
        return this.readSingleQuoted()
      default:
        // With empty `stopChars`, the value runs to a comment or to the end of the text. Empty
        // text gives null.
        return this.readPlainScalar(stopChars)
    }
  }

  private readMapping(depth: number): Record<string, unknown> {
    const record = createRecordWithoutPrototype()
    this.readEntries('}', () => {
      const key = configValueToText(this.readValue(':,}', depth + 1))
      this.skipSpaceAndComments()
      // A key without a colon gets null, so `{a, b: 1}` becomes a: null and b: 1. After a quoted
      // key the colon needs no space: `{"a":1}` works, while `{a:1}` has the single key `a:1`.
      record[key] = this.accept(':') ? this.readValue(',}', depth + 1) : null
    })
    return record
  }

  private readSequence(depth: number): unknown[] {
    const items: unknown[] = []
    this.readEntries(']', () => items.push(this.readValue(',]', depth + 1)))
    return items
  }

  private readEntries(closingBracket: string, readEntry: () => void): void {
    this.position++
    // True at the start and after a comma. The closing bracket is checked first, so `[1, 2,]` has
    // two items, but `["a" "b"]` throws and so does `[1,,2]`.
    let canStartEntry = true
    for (;;) {
      this.skipSpaceAndComments()
      if (this.position >= this.text.length) {
        // This has to be an `IncompleteYamlError`, since `readFlowLines` adds lines only for that
        // class. The plain errors below are final.
        throw new IncompleteYamlError('YAML: unexpected end of the stream within a flow collection')
      }
      if (this.accept(closingBracket)) return
      if (!canStartEntry) throw new Error('YAML: missed comma between flow collection entries')
      if (this.text[this.position] === ',') throw new Error("YAML: expected the node content, but found ','")
      readEntry()
      this.skipSpaceAndComments()
      canStartEntry = this.accept(',')
    }
  }

  private accept(char: string): boolean {
    if (this.text[this.position] !== char) return false
    this.position++
    return true
  }

  private readDoubleQuoted(): string {
    const start = this.position + 1
    let end = start
    let hasEscapes = false
    while (end < this.text.length && this.text[end] !== '"') {
      if (this.text[end] === '\\') {
        hasEscapes = true
        // Steps over the escaped character, so that `\"` doesn't end the text. After a trailing
        // backslash `end` is one more than the length, which is why the check below uses `>=`.
        end++
      }
      end++
    }
    if (end >= this.text.length) {
      throw new IncompleteYamlError('YAML: unexpected end of the stream within a double quoted scalar')
    }
    this.position = end + 1
    const inner = this.text.slice(start, end)
    // The order matters. Escaped line breaks have to go before folding turns them into spaces, and
    // escapes are decoded last, so that a line break written as `\n` isn't folded.
    return hasEscapes ? decodeEscapes(foldFlowLines(joinEscapedLines(inner))) : foldFlowLines(inner)
  }

  private readSingleQuoted(): string {
    const start = this.position + 1
    let end = this.text.indexOf("'", start)
    // Two quotes in a row stand for one quote, so the search goes on after the pair. In `'it''s'`
    // only the last quote ends the text.
    while (end >= 0 && this.text[end + 1] === "'") end = this.text.indexOf("'", end + 2)
    if (end < 0)
      throw new IncompleteYamlError('YAML: unexpected end of the stream within a single quoted scalar')
    this.position = end + 1
    return foldFlowLines(this.text.slice(start, end)).replaceAll("''", "'")
  }

  private readPlainScalar(stopChars: string): unknown {
    const start = this.position
    let end = start
    while (end < this.text.length && !this.isPlainScalarEnd(end, stopChars)) end++
    // Moves past a comment, so that commas and brackets in it aren't taken for the end of an
    // entry.
    this.position = this.text[end] === '#' ? this.findLineEnd(end) : end
    return resolvePlainScalar(foldFlowLines(this.text.slice(start, end).trim()))
  }

  private isPlainScalarEnd(at: number, stopChars: string): boolean {
    const char = this.text[at]!
    if (char === '#') return at > 0 && isSpaceTabOrBreak(this.text[at - 1])
    if (!stopChars.includes(char)) return false
    const next = this.text[at + 1]
    // A colon ends a key only before white space, a flow character or the end of the text. `{a:b:
    // 1}` therefore has the key `a:b`.
    return char !== ':' || next === undefined || isSpaceTabOrBreak(next) || ',[]{}'.includes(next)
  }

  private mayStartComment(at: number): boolean {
    return at === 0 || isSpaceTabOrBreak(this.text[at - 1])
  }

  private findLineEnd(from: number): number {
    const end = this.text.indexOf('\n', from)
    return end < 0 ? this.text.length : end
  }
}

/** A single line break within a value becomes a space. Empty lines become line breaks. */
function foldFlowLines(text: string): string {
  if (!text.includes('\n')) return text
  const lines = text.split('\n')
  const last = lines.length - 1
  // Blanks around line breaks are dropped, but those at the very start and end stay, because they
  // count within quotes. In a line of blanks only, `start` may exceed `end`, and `slice` then
  // returns an empty text.
  const trimmed = lines.map((line, index) => {
    const start = index === 0 ? 0 : countBlanks(line, 0, 1)
    const end = index === last ? line.length : line.length - countBlanks(line, line.length - 1, -1)
    return line.slice(start, end)
  })
  // A run of n line breaks becomes n - 1 of them, or a space if n is 1. Lines a, b, an empty one
  // and c give "a b", a line break and "c".
  return trimmed.join('\n').replace(/\n+/g, breaks => (breaks.length === 1 ? ' ' : breaks.slice(1)))
}

function countBlanks(line: string, from: number, step: 1 | -1): number {
  let at = from
  while (line[at] === ' ' || line[at] === '\t') at += step
  return Math.abs(at - from)
}

/** A backslash at the end of a line joins it with the next one. */
function joinEscapedLines(text: string): string {
  // Also matches all other escapes and returns them unchanged. Otherwise the second half of an
  // escaped backslash at the end of a line would be taken for a line joiner.
  return text.replace(/\\(?:\n[ \t]*|[^\n])/g, sequence => (sequence[1] === '\n' ? '' : sequence))
}

const ESCAPES = new Map([
  ['0', '\0'],
  ['a', '\x07'],
  ['b', '\b'],
  ['t', '\t'],
  ['n', '\n'],
  ['v', '\v'],
  ['f', '\f'],
  ['r', '\r'],
  ['e', '\x1b'],
  [' ', ' '],
  ['"', '"'],
  ['/', '/'],
  ['\\', '\\'],
  ['N', '\x85'],
  ['_', '\xa0'],
  ['L', '\u2028'],
  ['P', '\u2029'],
])

function decodeEscapes(text: string): string {
  // The digit counts start at 0, so that `\x` without digits still gets to `characterFromHex`,
  // which rejects it, instead of being looked up in `ESCAPES`.
  const escapePattern = /\\(?:x([\da-fA-F]{0,2})|u([\da-fA-F]{0,4})|U([\da-fA-F]{0,8})|([\s\S]))/g
  return text.replace(escapePattern, (_, two, four, eight, char) => {
    const character = char === undefined ? characterFromHex(two ?? four ?? eight) : ESCAPES.get(char)
    if (character === undefined) throw new Error('YAML: unknown escape sequence')
    return character
  })
}

function characterFromHex(digits: string): string {
  const code = Number.parseInt(digits, 16)
  // The negated comparison also catches NaN, which `parseInt` returns for no digits.
  if (!(code <= 0x10ffff)) throw new Error('YAML: an escape sequence names no character')
  return String.fromCodePoint(code)
}

/** Converts a value without quotes to null, a boolean, a number or a text. */
export function resolvePlainScalar(yamlScalar: string): unknown {
  switch (yamlScalar) {
    case '':
    case '~':
    case 'null':
    case 'Null':
    case 'NULL':
      return null
    case 'true':
    case 'True':
    case 'TRUE':
      return true
    case 'false':
    case 'False':
    case 'FALSE':
      return false
  }
  // `??` keeps 0 and NaN as numbers. Texts that only begin like a number, such as `1.2.3`, stay
  // texts.
  return /^[-+.\d]/.test(yamlScalar) ? (readNumber(yamlScalar) ?? yamlScalar) : yamlScalar
}

function readNumber(text: string): number | undefined {
  if (/^[-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][-+]?\d+)?$/.test(text)) return Number(text)
  const sign = text[0] === '-' ? -1 : 1
  // `Number` returns NaN for a signed hexadecimal text, so the sign is applied separately: `-0x1F`
  // gives -1 * 31.
  const magnitude = text.replace(/^[-+]/, '')
  if (/^0(?:x[\da-fA-F]+|o[0-7]+|b[01]+)$/.test(magnitude)) return sign * Number(magnitude)
  if (/^\.(?:inf|Inf|INF)$/.test(magnitude)) return sign * Number.POSITIVE_INFINITY
  // Tests `text` and not `magnitude`, so `-.nan` with its sign remains a text.
  return /^\.(?:nan|NaN|NAN)$/.test(text) ? Number.NaN : undefined
}
