// Finds where "[label](target "title")" ends. A text may hold thousands of opening brackets that all share
// one closing one, so each place of the text is searched from only once.
import { CODE, skipWhitespace } from '../characters'

export interface Bracketed {
  label: string
  target: string
  end: number
}

interface Target {
  target: string
  end: number
}

const LONGEST_PATH = 512

/** "src/app/(shop)/page.tsx" */
const BRACKETED_TARGET = /^([^\s()]*(?:\([^\s()]*\)[^\s()]*)+)\)/

/** "/Users/me/My Shop/notes (1).md": a path, or its spaces would make any remark in brackets a link. */
const SPACED_PATH = /^((?:\.{0,2}\/|~\/|[A-Za-z]:[\\/]|file:)[^\n()"]*(?:\([^\n()"]*\)[^\n()"]*)*)\)/

export class BracketReader {
  private readonly text: string
  private readonly labelEnd: (from: number) => number
  private readonly angleEnd: (from: number) => number
  private readonly targetEnd: (from: number) => number
  private readonly sourceEnd: (from: number) => number
  private readonly endings = new Map<number, number>()
  private readonly linkTarget = lastAnswer(at => this.readLinkTarget(at))
  private readonly imageSource = lastAnswer(at => this.readImageSource(at))

  constructor(text: string) {
    this.text = text
    this.labelEnd = forward(text, /]/g)
    this.angleEnd = forward(text, />/g)
    this.targetEnd = forward(text, /[)\s]/g)
    this.sourceEnd = forward(text, /[)>\s]/g)
  }

  /** The link whose "[" stands at `open`. */
  link(open: number): Bracketed | null {
    return this.bracketed(open, this.labelEnd(open + 1), this.linkTarget)
  }

  /** The picture whose "[" stands at `open`, after its "!". */
  image(open: number): Bracketed | null {
    return this.bracketed(open, this.labelEnd(open + 1), this.imageSource)
  }

  private bracketed(open: number, close: number, read: (at: number) => Target | null): Bracketed | null {
    if (this.text[close + 1] !== '(') return null
    const found = read(close + 2)
    return found && { label: this.text.slice(open + 1, close), target: found.target, end: found.end }
  }

  private readLinkTarget(at: number): Target | null {
    const start = skipWhitespace(this.text, at)
    return (
      this.angledTarget(start) ?? this.plainTarget(start, this.targetEnd(start)) ?? this.pathWithSpaces(start)
    )
  }

  /** "<My Shop/notes (1).md>" */
  private angledTarget(start: number): Target | null {
    if (this.text.charCodeAt(start) !== CODE.less) return null
    const close = this.angleEnd(start + 1)
    const end = close > start + 1 ? this.ending(close + 1) : 0
    return end > 0 ? { target: this.text.slice(start + 1, close).trim(), end } : null
  }

  private readImageSource(at: number): Target | null {
    const start = skipWhitespace(this.text, at)
    const from = this.text.charCodeAt(start) === CODE.less ? start + 1 : start
    const stop = this.sourceEnd(from)
    const after = this.text.charCodeAt(stop) === CODE.greater ? stop + 1 : stop
    return this.angledTarget(start) ?? this.plainTarget(from, stop, after) ?? this.pathWithSpaces(from)
  }

  private plainTarget(start: number, stop: number, after = stop): Target | null {
    const bracketed = after === stop ? this.withBrackets(start, stop) : null
    if (bracketed) return bracketed
    const end = stop > start ? this.ending(after) : 0
    return end > 0 ? { target: this.text.slice(start, stop), end } : null
  }

  /** "src/app/(shop)/page.tsx" goes on behind its first closing bracket. */
  private withBrackets(start: number, stop: number): Target | null {
    if (this.text[stop] !== ')' || stop - start > LONGEST_PATH) return null
    if (!this.text.slice(start, stop).includes('(')) return null
    return this.matching(BRACKETED_TARGET, start)
  }

  /** Agents name files of "/Users/me/My Shop" as they are. */
  private pathWithSpaces(start: number): Target | null {
    return this.matching(SPACED_PATH, start)
  }

  private matching(pattern: RegExp, start: number): Target | null {
    const target = pattern.exec(this.text.slice(start, start + LONGEST_PATH))?.[1]
    return target ? { target, end: start + target.length + 1 } : null
  }

  /** Where the link ends that has an optional title and ")" at `at`; 0 when it has not. */
  private ending(at: number): number {
    const known = this.endings.get(at)
    if (known !== undefined) return known
    const { text } = this
    let next = skipWhitespace(text, at)
    if (next > at && text[next] === '"') {
      const quote = text.indexOf('"', next + 1)
      next = quote < 0 ? text.length : skipWhitespace(text, quote + 1)
    }
    const end = text[next] === ')' ? next + 1 : 0
    this.endings.set(at, end)
    return end
  }
}

/** The next match at or after a place; places must come in text order. Infinity when there is none. */
function forward(text: string, wanted: RegExp): (from: number) => number {
  let found = -1
  return from => {
    if (found < from) {
      wanted.lastIndex = from
      found = wanted.test(text) ? wanted.lastIndex - 1 : Number.POSITIVE_INFINITY
    }
    return found
  }
}

function lastAnswer<T>(find: (at: number) => T): (at: number) => T {
  let asked = -1
  let answer: T
  return at => {
    if (at !== asked) {
      asked = at
      answer = find(at)
    }
    return answer
  }
}
