// Finds where "[label](target "title")" ends. A text may hold thousands of opening brackets that all share
// one closing one, so each place of the text is searched from only once.
import { CHARACTER_CODES, skipWhitespace } from '../characters'

export interface MarkdownLinkMatch {
  label: string
  target: string
  end: number
}

interface LinkTargetMatch {
  target: string
  end: number
}

const MAX_PATH_CHARS = 512

/** "src/app/(shop)/page.tsx" */
const TARGET_WITH_PARENTHESES = /^([^\s()]*(?:\([^\s()]*\)[^\s()]*)+)\)/

/** "/Users/me/My Shop/notes (1).md": a path, or its spaces would make any remark in brackets a link. */
const PATH_WITH_SPACES = /^((?:\.{0,2}\/|~\/|[A-Za-z]:[\\/]|file:)[^\n()"]*(?:\([^\n()"]*\)[^\n()"]*)*)\)/

export class MarkdownLinkReader {
  private readonly text: string
  private readonly findLabelEnd: (from: number) => number
  private readonly findAngleBracketEnd: (from: number) => number
  private readonly findTargetEnd: (from: number) => number
  private readonly findSourceEnd: (from: number) => number
  private readonly linkEnds = new Map<number, number>()
  private readonly linkTargetAt = memoizeLast(at => this.readLinkTarget(at))
  private readonly imageSourceAt = memoizeLast(at => this.readImageSource(at))

  constructor(text: string) {
    this.text = text
    this.findLabelEnd = createForwardSearch(text, /]/g)
    this.findAngleBracketEnd = createForwardSearch(text, />/g)
    this.findTargetEnd = createForwardSearch(text, /[)\s]/g)
    this.findSourceEnd = createForwardSearch(text, /[)>\s]/g)
  }

  /** The link whose "[" stands at `openBracketIndex`. */
  linkAt(openBracketIndex: number): MarkdownLinkMatch | null {
    return this.readLink(openBracketIndex, this.findLabelEnd(openBracketIndex + 1), this.linkTargetAt)
  }

  /** The picture whose "[" stands at `openBracketIndex`, after its "!". */
  imageAt(openBracketIndex: number): MarkdownLinkMatch | null {
    return this.readLink(openBracketIndex, this.findLabelEnd(openBracketIndex + 1), this.imageSourceAt)
  }

  private readLink(
    openBracketIndex: number,
    closeBracketIndex: number,
    read: (at: number) => LinkTargetMatch | null,
  ): MarkdownLinkMatch | null {
    if (this.text[closeBracketIndex + 1] !== '(') return null
    const found = read(closeBracketIndex + 2)
    return (
      found && {
        label: this.text.slice(openBracketIndex + 1, closeBracketIndex),
        target: found.target,
        end: found.end,
      }
    )
  }

  private readLinkTarget(at: number): LinkTargetMatch | null {
    const start = skipWhitespace(this.text, at)
    return (
      this.readAngleBracketedTarget(start) ??
      this.readPlainTarget(start, this.findTargetEnd(start)) ??
      this.readPathWithSpaces(start)
    )
  }

  /** "<My Shop/notes (1).md>" */
  private readAngleBracketedTarget(start: number): LinkTargetMatch | null {
    if (this.text.charCodeAt(start) !== CHARACTER_CODES.less) return null
    const close = this.findAngleBracketEnd(start + 1)
    const end = close > start + 1 ? this.findLinkEnd(close + 1) : 0
    return end > 0 ? { target: this.text.slice(start + 1, close).trim(), end } : null
  }

  private readImageSource(at: number): LinkTargetMatch | null {
    const start = skipWhitespace(this.text, at)
    const from = this.text.charCodeAt(start) === CHARACTER_CODES.less ? start + 1 : start
    const stop = this.findSourceEnd(from)
    const after = this.text.charCodeAt(stop) === CHARACTER_CODES.greater ? stop + 1 : stop
    return (
      this.readAngleBracketedTarget(start) ??
      this.readPlainTarget(from, stop, after) ??
      this.readPathWithSpaces(from)
    )
  }

  private readPlainTarget(start: number, stop: number, after = stop): LinkTargetMatch | null {
    const bracketed = after === stop ? this.readTargetWithParentheses(start, stop) : null
    if (bracketed) return bracketed
    const end = stop > start ? this.findLinkEnd(after) : 0
    return end > 0 ? { target: this.text.slice(start, stop), end } : null
  }

  /** "src/app/(shop)/page.tsx" goes on behind its first closing bracket. */
  private readTargetWithParentheses(start: number, stop: number): LinkTargetMatch | null {
    if (this.text[stop] !== ')' || stop - start > MAX_PATH_CHARS) return null
    if (!this.text.slice(start, stop).includes('(')) return null
    return this.matchTarget(TARGET_WITH_PARENTHESES, start)
  }

  /** Agents name files of "/Users/me/My Shop" as they are. */
  private readPathWithSpaces(start: number): LinkTargetMatch | null {
    return this.matchTarget(PATH_WITH_SPACES, start)
  }

  private matchTarget(pattern: RegExp, start: number): LinkTargetMatch | null {
    const target = pattern.exec(this.text.slice(start, start + MAX_PATH_CHARS))?.[1]
    return target ? { target, end: start + target.length + 1 } : null
  }

  /** Where the link ends that has an optional title and ")" at `at`; 0 when it has not. */
  private findLinkEnd(at: number): number {
    const cached = this.linkEnds.get(at)
    if (cached !== undefined) return cached
    const { text } = this
    let next = skipWhitespace(text, at)
    if (next > at && text[next] === '"') {
      const quote = text.indexOf('"', next + 1)
      next = quote < 0 ? text.length : skipWhitespace(text, quote + 1)
    }
    const end = text[next] === ')' ? next + 1 : 0
    this.linkEnds.set(at, end)
    return end
  }
}

/** The next match at or after a place; places must come in text order. Infinity when there is none. */
function createForwardSearch(text: string, pattern: RegExp): (from: number) => number {
  let found = -1
  return from => {
    if (found < from) {
      pattern.lastIndex = from
      found = pattern.test(text) ? pattern.lastIndex - 1 : Number.POSITIVE_INFINITY
    }
    return found
  }
}

function memoizeLast<T>(find: (at: number) => T): (at: number) => T {
  let lastPosition = -1
  let lastResult: T
  return at => {
    if (at !== lastPosition) {
      lastPosition = at
      lastResult = find(at)
    }
    return lastResult
  }
}
