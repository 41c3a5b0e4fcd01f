// Completes the markdown that a growing text has only begun, so that it already reads as it will in the end:
// nothing flickers from raw marks to what they mean.
import { CHARACTER_CODES, isWhitespace, isWordCharacter } from '@/tarn/characters'
import { CODE_FENCE_START, isDigit, splitTableRow, unclosedFenceAfter } from '../text/markdownLines'
import { isPriceOrShellVariable, isWithinWord, TEX_START_PATTERN } from '../text/parseInline'

const FENCES = new RegExp(CODE_FENCE_START, 'gm')
/** Code and escaped marks. */
const LITERAL = /(`{2,32})(?!`)[^\n]*?\1|`[^`]*`|\\[\\`*_~[\]$]/g
const EMPHASIS = /[*_~]/g
/** The marks of a fence, item, heading, quote or table before anything follows them. */
const ONLY_MARKER = /^(?=.*\S)[ \t>]*(?:[-*+#|]+|\d{1,9}[.)]|`{1,2}|~{1,2}|(?:`{3,}|~{3,})[\w+-]*)?$/

export function closeOpenMarkers(text: string): string {
  const lineStart = text.lastIndexOf('\n') + 1
  const line = text.slice(lineStart)
  const inFence = endsInsideFence(text)
  const gap = text.lastIndexOf('\n\n')
  const paragraph = text.slice(gap < 0 ? 0 : gap + 2)
  const row = inFence ? null : completeTableHeader(paragraph.split('\n').slice(-3))
  if (row !== null) return text.slice(0, lineStart) + row
  if (ONLY_MARKER.test(line)) return text.slice(0, lineStart)
  if (inFence) return text
  const formula = findUnclosedFormula(paragraph)
  if (formula !== null) {
    // Behind half a command or half its own end, a formula wouldn't close.
    const end = formula.endsWith('$') ? text.length - 1 : endBeforeMarkers(text, lineStart)
    const visibleText = text.slice(0, endBeforeSpaces(text, lineStart, end))
    // Of a formula that has only its marks nothing shows.
    if (visibleText.endsWith('$$')) return closeOpenMarkers(visibleText.slice(0, -2))
    return visibleText + (formula.includes('\n') ? '\n$$' : '$$')
  }

  const words = line.trimEnd()
  if (words === '') return text
  const trailingSpace = line.slice(words.length)
  const end = trailingSpace === '' ? endBeforeMarkers(text, lineStart) : lineStart + words.length
  const start = isTableRow(line) ? text.lastIndexOf('|') + 1 : lastTextBlockStart(text, lineStart)
  const plain = text.slice(start, end).replace(LITERAL, piece => maskMarkers(piece))
  const { at, visibleEnd, completion } = findUnfinishedPiece(plain, trailingSpace !== '')
  // Emphasis opens before a piece too, so the piece's first character counts.
  const emphasis = closingEmphasis(maskFormulas(plain.slice(0, at + 1)))
  const closing = completion + emphasis
  const contentEnd =
    closing === '' ? start + visibleEnd : endBeforeSpaces(text, lineStart, start + visibleEnd)
  return text.slice(0, contentEnd) + closing + trailingSpace
}

const STARTS_TEXT_BLOCK = /^[ \t>]*(?:[-*+]|\d{1,9}[.)]|#{1,6})[ \t]/
const NOT_PART_OF_TEXT = /^[ \t>]*(?:$|#{1,6}[ \t]|`{3}|~{3}|\||(?:[*_][ \t]*){3,}$)/

/** Where the paragraph, item or heading of the last line begins: marks that stay open before it never close. */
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

/** Marks at the very end may still become others, and what they close is closed anyway. */
function endBeforeMarkers(text: string, lineStart: number): number {
  let end = text.length
  while (end > lineStart && '*_~\\'.includes(text.charAt(end - 1))) end--
  return end
}

/** Nothing closes behind a blank. */
function endBeforeSpaces(text: string, lineStart: number, end: number): number {
  while (end > lineStart && isWhitespace(text.charCodeAt(end - 1))) end--
  return end
}

/** Takes the place of literal pieces and formulas, whose marks mean nothing: neither spaces nor letters, line by line. */
function maskMarkers(piece: string): string {
  return piece.replace(/[^\n]/g, '·')
}

/** The marks between two prices do mean something: "**$12** instead of $10". */
function maskFormulas(text: string): string {
  let done = ''
  let from = 0
  let at = text.indexOf('$')
  while (at >= 0) {
    const fence = text[at + 1] === '$' ? '$$' : '$'
    const close = text.indexOf(fence, at + fence.length)
    if (close < 0) break
    if (fence === '$' && isPriceAt(text, at, close)) at = close
    else {
      done += text.slice(from, at) + maskMarkers(text.slice(at, close + fence.length))
      from = close + fence.length
      at = text.indexOf('$', from)
    }
  }
  return done + text.slice(from)
}

function isPriceAt(text: string, at: number, close: number): boolean {
  const tex = text.slice(at + 1, close)
  // Behind "$5 to $" comes another price.
  if (close === text.length - 1 && isDigit(tex.charCodeAt(0))) return true
  return tex.includes('\n') || isPriceOrShellVariable(tex, text[at - 1], text[close + 1])
}

function endsInsideFence(text: string): boolean {
  return (text.match(FENCES) ?? []).reduce(unclosedFenceAfter, '') !== ''
}

/** What stands behind the "$$" that is still open; null without one. */
function findUnclosedFormula(paragraph: string): string | null {
  if (!paragraph.includes('$$')) return null
  const pieces = paragraph.replace(LITERAL, '').split('$$')
  return pieces.length % 2 === 0 ? (pieces.at(-1) ?? '') : null
}

/** The last line as part of a table that has only its header yet; null when it is none. */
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
  /** Up to where the text can be shown. */
  visibleEnd: number
  /** What completes it. */
  completion: string
}

/** The code, picture, link or formula that a text ends in, when it is not complete. */
function findUnfinishedPiece(text: string, spaceFollows: boolean): UnfinishedPiece {
  const upTo = (end: number) => ({ at: end, visibleEnd: end, completion: '' })
  const last = text.length - 1
  const lineStart = text.lastIndexOf('\n') + 1
  const code = text.indexOf('`')
  if (code >= 0) {
    // Agents name files as "[`app.ts`](src/app.ts)".
    const label = findUnfinishedLink(text.slice(lineStart, code), false)
    const inLabel = label !== null && !text.slice(lineStart + label.at, code).includes(']')
    if (code === last) return upTo(inLabel ? lineStart + label.at : code)
    return { at: code, visibleEnd: text.length, completion: inLabel ? '`](#)' : '`' }
  }

  const link = findUnfinishedLink(text.slice(lineStart), spaceFollows)
  if (link) {
    const at = lineStart + link.at
    // Half an address leads nowhere: no picture and no visual is fetched from it. "[!" begins a callout.
    const begins = text[at - 1] === '!' ? at - 1 : at
    if (begins < at || text[at + 1] === '!' || link.labelEnd === link.at + 1) return upTo(begins)
    if (APP_SCHEMES.some(scheme => scheme.startsWith(link.target) || link.target.startsWith(scheme))) {
      return { at, visibleEnd: lineStart + link.labelEnd, completion: '](#)' }
    }
    if (/^<[^>]*$/.test(link.target)) return { at, visibleEnd: text.length, completion: '#>)' }
    return { at, visibleEnd: text.length, completion: /\([^)]*$/.test(link.target) ? '))' : ')' }
  }

  // Those before the last one belong to prices.
  const dollar = maskFormulas(text).lastIndexOf('$')
  if (dollar < lineStart || (isWordBefore(text, dollar) && !TEX_START_PATTERN.test(text.slice(dollar + 1))))
    return upTo(text.length)
  if (dollar === last && !spaceFollows) return upTo(dollar)
  // A price is no formula.
  if (!/^\$[^\s\d$]/.test(text.slice(dollar)) || VARIABLE_NAME.test(text.slice(dollar)))
    return upTo(text.length)
  return { at: dollar, visibleEnd: text.length, completion: '$' }
}

/** "$HOME to" and "$user->name", but not "$ABC = " or "$max(a". */
const VARIABLE_NAME = /^\$[A-Za-z]{3}\w*(?:\s+\w|\s*[^\w\s=\\^+<>({])/

const APP_SCHEMES = ['tarn:', 'thread:']

/** Up to the end of the line, with brackets of its own; the last of them may still be open. */
const targetPattern = (character: string) =>
  String.raw`${character}*(?:\(${character}*\)${character}*)*(?:\(${character}*)?`
const UNFINISHED_TARGET = String.raw`<[^<>]*>?|(?:\.{0,2}\/|~\/)${targetPattern('[^()]')}|${targetPattern(String.raw`[^\s()]`)}`
const UNFINISHED_LINK = new RegExp(String.raw`^\[([^\]]*)(\](?:\((${UNFINISHED_TARGET}))?)?$`)

/** The "[label", "[label]" or "[label](target" that a line ends in. A label may still be empty. */
function findUnfinishedLink(
  line: string,
  spaceFollows: boolean,
): { at: number; labelEnd: number; target: string } | null {
  const at = line.lastIndexOf('[')
  const found = UNFINISHED_LINK.exec(line.slice(at))
  if (at < 0 || !found || isWordBefore(line, at)) return null
  const [, label = '', closed = '', target = ''] = found
  // Only "(" right behind it makes a closed label a link.
  if (closed === ']' && (spaceFollows || label.trim() === '')) return null
  // The box of a task: nothing shows of it until it is whole.
  if (label.length < 2 && /^\s*[-*+]\s+$/.test(line.slice(0, at))) {
    return closed === '' ? { at, labelEnd: at + 1, target } : null
  }
  return { at, labelEnd: at + 1 + label.length, target }
}

function isWordBefore(text: string, at: number): boolean {
  return at > 0 && isWordCharacter(text.charCodeAt(at - 1))
}

/** Closes the emphasis that is still open at the end, the innermost first. */
function closingEmphasis(text: string): string {
  const open: string[] = []
  EMPHASIS.lastIndex = 0
  while (EMPHASIS.test(text)) {
    const at = EMPHASIS.lastIndex - 1
    const code = text.charCodeAt(at)
    // "***both***": the first of the three closes what stands within.
    const single = open.at(-1) === text[at] && text.charCodeAt(at + 2) === code
    const double = text.charCodeAt(at + 1) === code && !single
    if (!double && code === CHARACTER_CODES.tilde) continue
    const next = at + (double ? 2 : 1)
    EMPHASIS.lastIndex = next
    const marker = text.slice(at, next)
    const opened = open.indexOf(marker)
    const isUnderscore = code === CHARACTER_CODES.underscore
    if (opened >= 0) {
      const isInsideWord = isUnderscore && isWordCharacter(text.charCodeAt(next))
      // What was opened within and is still open there never closes.
      if (!isInsideWord && !isWhitespace(text.charCodeAt(at - 1))) open.length = opened
    } else if (next < text.length && !isWhitespace(text.charCodeAt(next))) {
      const endsWord = isUnderscore && (isWordBefore(text, at) || isWithinWord(text, at))
      if (!endsWord) open.push(marker)
    }
  }
  return open.reverse().join('')
}
