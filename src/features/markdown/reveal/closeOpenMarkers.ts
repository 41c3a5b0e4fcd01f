// Closes the Markdown markers that are still open at the end of a growing text: `"some **bold"` → `"some **bold**"`.
// The text then already looks as it will when it is complete.
import { CHARACTER_CODES, endOfRepeatedCharacter, isWhitespace, isWordCharacter } from '@/tarn/characters'
import { LINK_PATTERN } from '@/tarn/files/markdownLinkReader'
import { CODE_FENCE_START, isDigit, splitTableRow, unclosedFenceAfter } from '../text/markdownLines'
import {
  findArgumentsEnd,
  isPriceOrShellVariable,
  isWithinWord,
  TEX_START_PATTERN,
} from '../text/parseInline'

const FENCES = new RegExp(CODE_FENCE_START, 'gm')
/** Matches code and escaped markers, inside which markers have no effect. */
const LITERAL = /(`{2,32})(?!`)[^\n]*?\1|`[^`]*`|\\[\\`*_~[\]$]/g
const EMPHASIS = /[*_~]/g
/** Matches a line that has only the marker of a code block, list item, heading, quote or table so far. */
const ONLY_MARKER = /^(?=.*\S)[ \t>]*(?:[-*+#|]+|\d{1,9}[.)]|`{1,2}|~{1,2}|(?:`{3,}|~{3,})[\w+-]*)?$/

export function closeOpenMarkers(markdown: string): string {
  const lineStart = markdown.lastIndexOf('\n') + 1
  const line = markdown.slice(lineStart)
  const inFence = endsInsideFence(markdown)
  const gap = markdown.lastIndexOf('\n\n')
  const paragraph = markdown.slice(gap < 0 ? 0 : gap + 2)
  const row = inFence ? null : completeTableHeader(paragraph.split('\n').slice(-3))
  if (row !== null) return markdown.slice(0, lineStart) + row
  if (ONLY_MARKER.test(line)) return markdown.slice(0, lineStart)
  if (inFence) return markdown
  const formula = findUnclosedFormula(paragraph)
  if (formula !== null) {
    // Leave out a "\" or "$" at the end of the formula. Directly after it, "$$" wouldn't close the formula.
    const end = formula.endsWith('$') ? markdown.length - 1 : endBeforeMarkers(markdown, lineStart)
    const visibleText = markdown.slice(0, endBeforeSpaces(markdown, lineStart, end))
    // Show nothing of a formula that has no content yet.
    if (visibleText.endsWith('$$')) return closeOpenMarkers(visibleText.slice(0, -2))
    return visibleText + (formula.includes('\n') ? '\n$$' : '$$')
  }

  const trimmedLine = line.trimEnd()
  if (trimmedLine === '') return markdown
  const trailingSpace = line.slice(trimmedLine.length)
  const end = trailingSpace === '' ? endBeforeMarkers(markdown, lineStart) : lineStart + trimmedLine.length
  const start = isTableRow(line) ? markdown.lastIndexOf('|') + 1 : lastTextBlockStart(markdown, lineStart)
  const plain = markdown.slice(start, end).replace(LITERAL, piece => maskMarkers(piece))
  const { at, visibleEnd, completion } = findUnfinishedPiece(plain, trailingSpace !== '')
  // Include the first character of the unfinished piece. In "**[label", the "**" begins emphasis only because the "["
  // follows it.
  const emphasis = closingEmphasis(
    maskFormulas(plain.slice(0, at + 1)).replace(LINK, piece => maskMarkers(piece)),
  )
  const closing = completion + emphasis
  const contentEnd =
    closing === '' ? start + visibleEnd : endBeforeSpaces(markdown, lineStart, start + visibleEnd)
  return markdown.slice(0, contentEnd) + closing + trailingSpace
}

/** Complete links and web addresses. Names such as "_layout.tsx" in them don't begin emphasis. */
const LINK = new RegExp(String.raw`${LINK_PATTERN}|https?://[^\s*)]*[^\s*_~)]`, 'g')
const STARTS_TEXT_BLOCK = /^[ \t>]*(?:[-*+]|\d{1,9}[.)]|#{1,6})[ \t]/
const NOT_PART_OF_TEXT = /^[ \t>]*(?:$|#{1,6}[ \t]|`{3}|~{3}|\||(?:[*_][ \t]*){3,}$)/

/**
 * Returns the start of the paragraph, list item or heading that contains the last line. Open markers before it don't
 * matter.
 */
function lastTextBlockStart(text: string, lineStart: number): number {
  let start = lineStart
  let line = text.slice(start)
  while (start > 0 && !STARTS_TEXT_BLOCK.test(line)) {
    const above = text.lastIndexOf('\n', start - 2) + 1
    line = text.slice(above, start - 1)
    if (NOT_PART_OF_TEXT.test(line)) break
    start = above
  }
  return start
}

/**
 * Returns the end of the text without the markers at its end, because they may still change, such as "*" into "**".
 * `closeOpenMarkers` adds the closing markers itself.
 */
function endBeforeMarkers(text: string, lineStart: number): number {
  let end = text.length
  while (end > lineStart && '*_~\\'.includes(text.charAt(end - 1))) end--
  return end
}

/** Returns the end of the text without white space, because a marker after white space closes nothing. */
function endBeforeSpaces(text: string, lineStart: number, end: number): number {
  while (end > lineStart && isWhitespace(text.charCodeAt(end - 1))) end--
  return end
}

/**
 * Replaces code or a formula with dots, because markers inside it have no effect: `"x*y"` → `"···"`. Dots count neither
 * as spaces nor as letters, so they don't change the markers next to them. Line breaks stay.
 */
function maskMarkers(piece: string): string {
  return piece.replace(/[^\n]/g, '·')
}

/**
 * Replaces formulas with dots. Text between two prices isn't a formula, so its markers do have an effect: "**$12**
 * instead of $10".
 */
function maskFormulas(text: string): string {
  let done = ''
  let from = 0
  let isSingleUnclosed = false
  let at = text.indexOf('$')
  while (at >= 0) {
    const delimiter = text[at + 1] === '$' ? '$$' : '$'
    // Search only once for a missing dollar sign, because the text may contain thousands of them.
    let close = delimiter === '$' && isSingleUnclosed ? -1 : text.indexOf(delimiter, at + delimiter.length)
    // A single dollar sign doesn't end at a longer run, as in "$ (cheap), $$ (mid)".
    while (delimiter === '$' && close >= 0 && text[close + 1] === '$')
      close = text.indexOf('$', endOfRepeatedCharacter(text, close))
    if (close < 0) {
      // After a price such as "$5" or "5 $", there may still be formulas between "$$".
      isSingleUnclosed = delimiter === '$'
      at = isSingleUnclosed ? text.indexOf('$$', at + 1) : -1
    } else if (isPriceAt(text, delimiter, at + delimiter.length, close)) at = close
    else {
      done += text.slice(from, at) + maskMarkers(text.slice(at, close + delimiter.length))
      from = close + delimiter.length
      at = text.indexOf('$', from)
    }
  }
  return done + text.slice(from)
}

function isPriceAt(text: string, delimiter: string, start: number, close: number): boolean {
  if (delimiter === '$') {
    // In "$5 to $", the second dollar sign begins another price.
    if (close === text.length - 1 && isDigit(text.charCodeAt(start))) return true
    if (text.slice(start, close).includes('\n')) return true
  }
  return isPriceOrShellVariable(text, delimiter, start, close)
}

function endsInsideFence(text: string): boolean {
  return (text.match(FENCES) ?? []).reduce(unclosedFenceAfter, '') !== ''
}

/** Returns the text after a "$$" that is still open, or null if there is none. */
function findUnclosedFormula(paragraph: string): string | null {
  if (!paragraph.includes('$$')) return null
  const text = paragraph.replace(LITERAL, '')
  let at = text.indexOf('$$')
  while (at >= 0) {
    let end = endOfRepeatedCharacter(text, at)
    // The dollar signs in "Lunch ($$), dinner ($$$)" are price levels, which don't begin formulas.
    if (end === at + 2 && !'),;'.includes(text[end] ?? ' ')) {
      const close = text.indexOf('$$', end)
      if (close < 0) return text.slice(end)
      end = close + 2
    }
    at = text.indexOf('$$', end)
  }
  return null
}

/**
 * If the last line is the header of a table, or its incomplete delimiter row, returns the text that replaces this line:
 * with a complete delimiter row, or empty if the header has only one column so far. Otherwise returns null.
 */
function completeTableHeader(lines: readonly string[]): string | null {
  const last = lines.at(-1) ?? ''
  const [before = '', above = ''] = ['', '', ...lines].slice(-3)
  if (isTableRow(last) && !isTableRow(above)) {
    const columns = splitTableRow(last).length
    return columns > 1 ? `${last}\n${'|-'.repeat(columns)}` : ''
  }
  const header = isTableRow(above) || (above.includes('|') && last.includes('--'))
  const underHeader = header && !isTableRow(before) && /^[ |:-]*$/.test(last)
  return underHeader && splitTableRow(above).length > 1 ? '|-'.repeat(splitTableRow(above).length) : null
}

function isTableRow(line: string): boolean {
  return /^[ \t]*\|/.test(line)
}

interface UnfinishedPiece {
  /** Where the piece begins. */
  at: number
  /** Where the visible part of the text ends. */
  visibleEnd: number
  /** The text that completes the piece. */
  completion: string
}

/** Finds code, a picture, a link or a formula that is incomplete at the end of the text. */
function findUnfinishedPiece(text: string, spaceFollows: boolean): UnfinishedPiece {
  /** Shows the text up to `end`, and completes nothing. */
  const upTo = (end: number) => ({ at: end, visibleEnd: end, completion: '' })
  const last = text.length - 1
  const lineStart = text.lastIndexOf('\n') + 1
  const code = text.indexOf('`')
  if (code >= 0) {
    // The code may be in the label of an unfinished link, because agents write links to files as
    // "[`app.ts`](src/app.ts)".
    const label = findUnfinishedLink(text.slice(lineStart, code), false)
    const inLabel = label !== null && !text.slice(lineStart + label.at, code).includes(']')
    if (code === last) return upTo(inLabel ? lineStart + label.at : code)
    return { at: code, visibleEnd: text.length, completion: inLabel ? '`](#)' : '`' }
  }

  const link = findUnfinishedLink(text.slice(lineStart), spaceFollows)
  if (link) {
    const at = lineStart + link.at
    // Leave out an unfinished picture or visual, because it would be loaded from an incomplete address. Also leave out
    // "[!", which begins an alert.
    const begins = text[at - 1] === '!' ? at - 1 : at
    if (begins < at || text[at + 1] === '!' || link.labelEnd === link.at + 1) return upTo(begins)
    if (APP_SCHEMES.some(scheme => scheme.startsWith(link.target) || link.target.startsWith(scheme))) {
      return { at, visibleEnd: lineStart + link.labelEnd, completion: '](#)' }
    }
    if (/^<[^>]*$/.test(link.target)) return { at, visibleEnd: text.length, completion: '#>)' }
    return { at, visibleEnd: text.length, completion: /\([^)]*$/.test(link.target) ? '))' : ')' }
  }

  // Only the last dollar sign can begin an unfinished formula. Earlier ones belong to prices.
  const dollar = maskFormulas(text).lastIndexOf('$')
  if (dollar < lineStart || (isWordBefore(text, dollar) && !TEX_START_PATTERN.test(text.slice(dollar + 1))))
    return upTo(text.length)
  if (dollar === last && !spaceFollows) return upTo(dollar)
  // This is a price or a variable, not a formula.
  if (!/^\$(?:[^\s\d$.,:;!?/)]|\.\d)/.test(text.slice(dollar)) || VARIABLE_NAME.test(text.slice(dollar)))
    return upTo(text.length)
  return { at: dollar, visibleEnd: text.length, completion: '$' }
}

/** Matches variables such as "$HOME to" and "$user->name", but not the formulas "$ABC = " and "$max(a". */
const VARIABLE_NAME = /^\$[A-Za-z]{3}\w*(?:\s+\w|\s*[^\w\s=\\^+<>({])/

const APP_SCHEMES = ['tarn:', 'thread:']

/** A link target up to the end of the line. It may contain brackets, and the last of them may still be open. */
const targetPattern = (character: string) =>
  String.raw`${character}*(?:\(${character}*\)${character}*)*(?:\(${character}*)?`
const UNFINISHED_TARGET = String.raw`<[^<>]*>?|(?:\.{0,2}\/|~\/)${targetPattern('[^()]')}|${targetPattern(String.raw`[^\s()]`)}`
/** A label may contain pairs of brackets, as in "app/[id]/page.tsx". After a space, a bracket begins another link. */
const UNFINISHED_LABEL = String.raw`(?:[^[\]]|(?<=\S)\[[^[\]]*\])*(?:(?<=\S)\[[^[\]]*)?`
const UNFINISHED_LINK = new RegExp(String.raw`\[(${UNFINISHED_LABEL})(\](?:\((${UNFINISHED_TARGET}))?)?$`)

/** Finds a "[label", "[label]" or "[label](target" at the end of a line. The label may still be empty. */
function findUnfinishedLink(
  line: string,
  spaceFollows: boolean,
): { at: number; labelEnd: number; target: string } | null {
  const match = UNFINISHED_LINK.exec(line)
  if (!match || isWordBefore(line, match.index)) return null
  const { index: at, 1: label = '', 2: closed = '', 3: target = '' } = match
  // A label in brackets is a link only if "(" follows it directly.
  if (closed === ']' && (spaceFollows || label.trim() === '')) return null
  // The checkbox of a task appears only once it is complete.
  if (label.length < 2 && /^\s*[-*+]\s+$/.test(line.slice(0, at))) {
    return closed === '' ? { at, labelEnd: at + 1, target } : null
  }
  return { at, labelEnd: at + 1 + label.length, target }
}

function isWordBefore(text: string, at: number): boolean {
  return at > 0 && isWordCharacter(text.charCodeAt(at - 1))
}

/** Returns the markers that close all open emphasis, starting with the innermost: `"**a _b"` → `"_**"`. */
function closingEmphasis(text: string): string {
  const open: string[] = []
  EMPHASIS.lastIndex = 0
  while (EMPHASIS.test(text)) {
    const at = EMPHASIS.lastIndex - 1
    const code = text.charCodeAt(at)
    // In "***both***", the first of the three closing markers closes the inner emphasis.
    const single = open.at(-1) === text[at] && text.charCodeAt(at + 2) === code
    const double = text.charCodeAt(at + 1) === code && !single
    if (!double && code === CHARACTER_CODES.tilde) continue
    const next = at + (double ? 2 : 1)
    EMPHASIS.lastIndex = next
    const marker = text.slice(at, next)
    const opened = open.indexOf(marker)
    const argumentsEnd = findArgumentsEnd(text, at, next)
    // In "f(*args) or", the asterisk is text. In "(**recommended)", the marker that ends the emphasis may still follow.
    const textFollows = argumentsEnd < text.length && text[argumentsEnd] !== '*'
    if (argumentsEnd >= 0 && (isWordBefore(text, at - 1) || (opened < 0 && textFollows))) {
      EMPHASIS.lastIndex = argumentsEnd
      continue
    }
    const isUnderscore = code === CHARACTER_CODES.underscore
    if (opened >= 0) {
      const isInsideWord = isUnderscore && isWordCharacter(text.charCodeAt(next))
      // Also drop unclosed emphasis inside this one, such as the "*" in "**a *b**", because it can no longer be closed.
      if (!isInsideWord && !isWhitespace(text.charCodeAt(at - 1))) open.length = opened
    } else if (next < text.length && !isWhitespace(text.charCodeAt(next))) {
      const isAfterWord = isUnderscore && (isWordBefore(text, at) || isWithinWord(text, at))
      if (!isAfterWord) open.push(marker)
    }
  }
  return open.reverse().join('')
}
