// Parses markdown links and images, such as `[label](target "title")`. Searches only move forward and are cached,
// because a text with thousands of brackets would otherwise take quadratic time.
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

/** A target that contains parentheses, such as "src/app/(shop)/page.tsx". */
const TARGET_WITH_PARENTHESES = /^([^\s()]*(?:\([^\s()]*\)[^\s()]*)+)\)/

/**
 * A path with spaces, such as "/Users/me/My Shop/notes (1).md". It has to start like a path. Otherwise any remark in
 * parentheses after "[label]" would become a link.
 */
const PATH_WITH_SPACES = /^((?:\.{0,2}\/|~\/|[A-Za-z]:[\\/]|file:)[^\n()"]*(?:\([^\n()"]*\)[^\n()"]*)*)\)/

/**
 * Matches a complete link. The only group is its label. Label and target may contain pairs of brackets, as in
 * "[app/[id]/page.tsx](app/(shop)/[id]/page.tsx)". To read the target, use `MarkdownLinkReader`.
 */
export const LINK_PATTERN = String.raw`\[([^[\]]*(?:\[[^[\]]*\][^[\]]*)*)\]\([^\n()]*(?:\([^\n()]*\)[^\n()]*)*\)`

export class MarkdownLinkReader {
  private readonly text: string
  private readonly findClosingBracket: (from: number) => number
  private matchingBrackets: ReadonlyMap<number, number> | null = null
  private readonly findAngleBracketEnd: (from: number) => number
  private readonly findTargetEnd: (from: number) => number
  private readonly findSourceEnd: (from: number) => number
  private readonly linkEnds = new Map<number, number>()
  private readonly linkTargetAt = memoizeLast(at => this.readLinkTarget(at))
  private readonly imageSourceAt = memoizeLast(at => this.readImageSource(at))

  constructor(text: string) {
    this.text = text
    this.findClosingBracket = createForwardSearch(text, /]/g)
    this.findAngleBracketEnd = createForwardSearch(text, />/g)
    this.findTargetEnd = createForwardSearch(text, /[)\s]/g)
    this.findSourceEnd = createForwardSearch(text, /[)>\s]/g)
  }

  /** Returns the link whose "[" is at `openBracketIndex`. */
  linkAt(openBracketIndex: number): MarkdownLinkMatch | null {
    return this.readLink(openBracketIndex, this.findLabelEnd(openBracketIndex), this.linkTargetAt)
  }

  /** Returns the image whose "[" is at `openBracketIndex`, right after its "!". */
  imageAt(openBracketIndex: number): MarkdownLinkMatch | null {
    return this.readLink(openBracketIndex, this.findLabelEnd(openBracketIndex), this.imageSourceAt)
  }

  /**
   * Returns the index of the first "]" if "(" follows it. Otherwise, returns the index of the "]" that matches the
   * opening bracket.
   */
  private findLabelEnd(openBracketIndex: number): number {
    const { text } = this
    const end = this.findClosingBracket(openBracketIndex + 1)
    if (text.charCodeAt(end + 1) === CHARACTER_CODES.openParen || end === Number.POSITIVE_INFINITY) return end
    const innerBracket = text.indexOf('[', openBracketIndex + 1)
    if (innerBracket < 0 || innerBracket > end) return end
    this.matchingBrackets ??= findMatchingBrackets(text)
    return this.matchingBrackets.get(openBracketIndex) ?? end
  }

  private readLink(
    openBracketIndex: number,
    closeBracketIndex: number,
    readTarget: (at: number) => LinkTargetMatch | null,
  ): MarkdownLinkMatch | null {
    if (this.text.charCodeAt(closeBracketIndex + 1) !== CHARACTER_CODES.openParen) return null
    const match = readTarget(closeBracketIndex + 2)
    return (
      match && {
        label: this.text.slice(openBracketIndex + 1, closeBracketIndex),
        target: match.target,
        end: match.end,
      }
    )
  }

  private readLinkTarget(at: number): LinkTargetMatch | null {
    const start = skipWhitespace(this.text, at)
    return (
      this.readAngleBracketedTarget(start) ??
      this.readTargetWithoutSpaces(start, this.findTargetEnd(start)) ??
      this.readPathWithSpaces(start)
    )
  }

  /** Reads a target in angle brackets, such as "<My Shop/notes (1).md>". */
  private readAngleBracketedTarget(start: number): LinkTargetMatch | null {
    if (this.text.charCodeAt(start) !== CHARACTER_CODES.less) return null
    const close = this.findAngleBracketEnd(start + 1)
    const end = close > start + 1 ? this.findIndexAfterLink(close + 1) : 0
    return end > 0 ? { target: this.text.slice(start + 1, close).trim(), end } : null
  }

  private readImageSource(at: number): LinkTargetMatch | null {
    const start = skipWhitespace(this.text, at)
    const from = this.text.charCodeAt(start) === CHARACTER_CODES.less ? start + 1 : start
    const stop = this.findSourceEnd(from)
    const after = this.text.charCodeAt(stop) === CHARACTER_CODES.greater ? stop + 1 : stop
    return (
      this.readAngleBracketedTarget(start) ??
      this.readTargetWithoutSpaces(from, stop, after) ??
      this.readPathWithSpaces(from)
    )
  }

  private readTargetWithoutSpaces(start: number, stop: number, afterBracket = stop): LinkTargetMatch | null {
    const targetWithParentheses = afterBracket === stop ? this.readTargetWithParentheses(start, stop) : null
    if (targetWithParentheses) return targetWithParentheses
    const end = stop > start ? this.findIndexAfterLink(afterBracket) : 0
    return end > 0 ? { target: this.text.slice(start, stop), end } : null
  }

  /** Reads a target such as "src/app/(shop)/page.tsx", which continues after its first closing parenthesis. */
  private readTargetWithParentheses(start: number, stop: number): LinkTargetMatch | null {
    if (this.text[stop] !== ')' || stop - start > MAX_PATH_CHARS) return null
    if (!this.text.slice(start, stop).includes('(')) return null
    return this.matchTarget(TARGET_WITH_PARENTHESES, start)
  }

  /** Reads a path with unescaped spaces, such as "/Users/me/My Shop". */
  private readPathWithSpaces(start: number): LinkTargetMatch | null {
    return this.matchTarget(PATH_WITH_SPACES, start)
  }

  private matchTarget(pattern: RegExp, start: number): LinkTargetMatch | null {
    const target = pattern.exec(this.text.slice(start, start + MAX_PATH_CHARS))?.[1]
    return target ? { target, end: start + target.length + 1 } : null
  }

  /**
   * Returns the index after the ")" that closes the link, or 0 if there is none. A title in quotes may come before the
   * ")".
   */
  private findIndexAfterLink(targetEnd: number): number {
    const cached = this.linkEnds.get(targetEnd)
    if (cached !== undefined) return cached
    const { text } = this
    let next = skipWhitespace(text, targetEnd)
    if (next > targetEnd && text[next] === '"') {
      const quote = text.indexOf('"', next + 1)
      next = quote < 0 ? text.length : skipWhitespace(text, quote + 1)
    }
    const end = text[next] === ')' ? next + 1 : 0
    this.linkEnds.set(targetEnd, end)
    return end
  }
}

/** Returns the index of the "]" for the index of each "[", except for brackets around a link. */
function findMatchingBrackets(text: string): Map<number, number> {
  const matches = new Map<number, number>()
  let open: number[] = []
  for (const { 0: bracket, index } of text.matchAll(/[[\]]/g)) {
    if (bracket === '[') open.push(index)
    else {
      const start = open.pop()
      if (start !== undefined) matches.set(start, index)
      if (text[index + 1] === '(') open = []
    }
  }
  return matches
}

/**
 * Returns a function that finds the next match at or after a position. Positions must be passed in ascending order. The
 * result is Infinity if there is no further match.
 */
function createForwardSearch(text: string, pattern: RegExp): (from: number) => number {
  let nextIndex = -1
  return from => {
    if (nextIndex < from) {
      pattern.lastIndex = from
      nextIndex = pattern.test(text) ? pattern.lastIndex - 1 : Number.POSITIVE_INFINITY
    }
    return nextIndex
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
