// Completes the markdown that a growing text has only begun, so that it already reads as it will in the end:
// nothing flickers from raw marks to what they mean.
import { CODE, isWhitespace, isWordCharacter } from '@/tarn/characters'
import { isPrice, isWithinWord, ONLY_TEX } from '../text/inline'
import { FENCE_START, fenceAfter, isDigit, rowCells } from '../text/lines'

const FENCES = new RegExp(FENCE_START, 'gm')
/** Code and escaped marks. */
const LITERAL = /(`{2,32})(?!`)[^\n]*?\1|`[^`]*`|\\[\\`*_~[\]$]/g
const EMPHASIS = /[*_~]/g
/** The marks of a fence, item, heading, quote or table before anything follows them. */
const ONLY_MARKS = /^(?=.*\S)[ \t>]*(?:[-*+#|]+|\d{1,9}[.)]|`{1,2}|~{1,2}|(?:`{3,}|~{3,})[\w+-]*)?$/

export function closeOpenMarkers(text: string): string {
  const lineStart = text.lastIndexOf('\n') + 1
  const line = text.slice(lineStart)
  const inFence = endsInsideFence(text)
  const gap = text.lastIndexOf('\n\n')
  const paragraph = text.slice(gap < 0 ? 0 : gap + 2)
  const row = inFence ? null : begunTable(paragraph.split('\n').slice(-3))
  if (row !== null) return text.slice(0, lineStart) + row
  if (ONLY_MARKS.test(line)) return text.slice(0, lineStart)
  if (inFence) return text
  const formula = openFormula(paragraph)
  if (formula !== null) {
    // Behind half a command or half its own end, a formula wouldn't close.
    const end = formula.endsWith('$') ? text.length - 1 : withoutLastMarks(text, lineStart)
    const begun = text.slice(0, withoutLastBlanks(text, lineStart, end))
    // Of a formula that has only its marks nothing shows.
    if (begun.endsWith('$$')) return closeOpenMarkers(begun.slice(0, -2))
    return begun + (formula.includes('\n') ? '\n$$' : '$$')
  }

  const words = line.trimEnd()
  if (words === '') return text
  const space = line.slice(words.length)
  const end = space === '' ? withoutLastMarks(text, lineStart) : lineStart + words.length
  const start = isRow(line) ? text.lastIndexOf('|') + 1 : lastTextStart(text, lineStart)
  const plain = text.slice(start, end).replace(LITERAL, piece => filled(piece))
  const { at, keep, ending } = unfinishedPiece(plain, space !== '')
  // Emphasis opens before a piece too, so the piece's first character counts.
  const emphasis = openEmphasis(filledFormulas(plain.slice(0, at + 1)))
  const closing = ending + emphasis
  const shown = closing === '' ? start + keep : withoutLastBlanks(text, lineStart, start + keep)
  return text.slice(0, shown) + closing + space
}

const BEGINS_TEXT = /^[ \t>]*(?:[-*+]|\d{1,9}[.)]|#{1,6})[ \t]/
const ENDS_TEXT = /^[ \t>]*(?:$|#{1,6}[ \t]|`{3}|~{3}|\||(?:[*_][ \t]*){3,}$)/

/** Where the paragraph, item or heading of the last line begins: marks that stay open before it never close. */
function lastTextStart(text: string, lineStart: number): number {
  let start = lineStart
  let line = text.slice(start)
  while (start > 0 && !BEGINS_TEXT.test(line)) {
    const above = text.lastIndexOf('\n', start - 2) + 1
    line = text.slice(above, start - 1)
    if (ENDS_TEXT.test(line)) break
    start = above
  }
  return start
}

/** Marks at the very end may still become others, and what they close is closed anyway. */
function withoutLastMarks(text: string, lineStart: number): number {
  let end = text.length
  while (end > lineStart && '*_~\\'.includes(text.charAt(end - 1))) end--
  return end
}

/** Nothing closes behind a blank. */
function withoutLastBlanks(text: string, lineStart: number, end: number): number {
  while (end > lineStart && isWhitespace(text.charCodeAt(end - 1))) end--
  return end
}

/** Takes the place of literal pieces and formulas, whose marks mean nothing: neither spaces nor letters, line by line. */
function filled(piece: string): string {
  return piece.replace(/[^\n]/g, '·')
}

/** The marks between two prices do mean something: "**$12** instead of $10". */
function filledFormulas(text: string): string {
  let done = ''
  let from = 0
  let at = text.indexOf('$')
  while (at >= 0) {
    const fence = text[at + 1] === '$' ? '$$' : '$'
    const close = text.indexOf(fence, at + fence.length)
    if (close < 0) break
    if (fence === '$' && beginsPrice(text, at, close)) at = close
    else {
      done += text.slice(from, at) + filled(text.slice(at, close + fence.length))
      from = close + fence.length
      at = text.indexOf('$', from)
    }
  }
  return done + text.slice(from)
}

function beginsPrice(text: string, at: number, close: number): boolean {
  const tex = text.slice(at + 1, close)
  // Behind "$5 to $" comes another price.
  if (close === text.length - 1 && isDigit(tex.charCodeAt(0))) return true
  return tex.includes('\n') || isPrice(tex, text[at - 1], text[close + 1])
}

function endsInsideFence(text: string): boolean {
  return (text.match(FENCES) ?? []).reduce(fenceAfter, '') !== ''
}

/** What stands behind the "$$" that is still open; null without one. */
function openFormula(paragraph: string): string | null {
  if (!paragraph.includes('$$')) return null
  const pieces = paragraph.replace(LITERAL, '').split('$$')
  return pieces.length % 2 === 0 ? (pieces.at(-1) ?? '') : null
}

/** The last line as part of a table that has only its header yet; null when it is none. */
function begunTable(lines: readonly string[]): string | null {
  const last = lines.at(-1) ?? ''
  const [before = '', above = ''] = ['', '', ...lines].slice(-3)
  if (isRow(last) && !isRow(above)) {
    const columns = rowCells(last).length
    return columns > 1 ? `${last}\n${'|-'.repeat(columns)}` : ''
  }
  const header = isRow(above) || (above.includes('|') && last.includes('--'))
  const underHeader = header && !isRow(before) && /^[ |:-]*$/.test(last)
  return underHeader && rowCells(above).length > 1 ? '|-'.repeat(rowCells(above).length) : null
}

function isRow(line: string): boolean {
  return /^[ \t]*\|/.test(line)
}

interface Piece {
  /** Where the piece begins. */
  at: number
  /** Up to where the text can be shown. */
  keep: number
  /** What completes it. */
  ending: string
}

/** The code, picture, link or formula that a text ends in, when it is not complete. */
function unfinishedPiece(text: string, spaceFollows: boolean): Piece {
  const upTo = (end: number) => ({ at: end, keep: end, ending: '' })
  const last = text.length - 1
  const lineStart = text.lastIndexOf('\n') + 1
  const code = text.indexOf('`')
  if (code >= 0) {
    // Agents name files as "[`app.ts`](src/app.ts)".
    const label = openLink(text.slice(lineStart, code), false)
    const inLabel = label !== null && !text.slice(lineStart + label.at, code).includes(']')
    if (code === last) return upTo(inLabel ? lineStart + label.at : code)
    return { at: code, keep: text.length, ending: inLabel ? '`](#)' : '`' }
  }

  const link = openLink(text.slice(lineStart), spaceFollows)
  if (link) {
    const at = lineStart + link.at
    // Half an address leads nowhere: no picture and no visual is fetched from it. "[!" begins a callout.
    const begins = text[at - 1] === '!' ? at - 1 : at
    if (begins < at || text[at + 1] === '!' || link.labelEnd === link.at + 1) return upTo(begins)
    if (OF_THE_APP.some(scheme => scheme.startsWith(link.target) || link.target.startsWith(scheme))) {
      return { at, keep: lineStart + link.labelEnd, ending: '](#)' }
    }
    if (/^<[^>]*$/.test(link.target)) return { at, keep: text.length, ending: '#>)' }
    return { at, keep: text.length, ending: /\([^)]*$/.test(link.target) ? '))' : ')' }
  }

  // Those before the last one belong to prices.
  const dollar = filledFormulas(text).lastIndexOf('$')
  if (dollar < lineStart || (isWordBefore(text, dollar) && !ONLY_TEX.test(text.slice(dollar + 1))))
    return upTo(text.length)
  if (dollar === last && !spaceFollows) return upTo(dollar)
  // A price is no formula.
  if (!/^\$[^\s\d$]/.test(text.slice(dollar)) || BEGINS_NAME.test(text.slice(dollar)))
    return upTo(text.length)
  return { at: dollar, keep: text.length, ending: '$' }
}

/** "$HOME to" and "$user->name", but not "$ABC = " or "$max(a". */
const BEGINS_NAME = /^\$[A-Za-z]{3}\w*(?:\s+\w|\s*[^\w\s=\\^+<>({])/

const OF_THE_APP = ['tarn:', 'thread:']

/** Up to the end of the line, with brackets of its own; the last of them may still be open. */
const targetOf = (character: string) =>
  String.raw`${character}*(?:\(${character}*\)${character}*)*(?:\(${character}*)?`
const BEGUN_TARGET = String.raw`<[^<>]*>?|(?:\.{0,2}\/|~\/)${targetOf('[^()]')}|${targetOf(String.raw`[^\s()]`)}`
const BEGUN_LINK = new RegExp(String.raw`^\[([^\]]*)(\](?:\((${BEGUN_TARGET}))?)?$`)

/** The "[label", "[label]" or "[label](target" that a line ends in. A label may still be empty. */
function openLink(
  line: string,
  spaceFollows: boolean,
): { at: number; labelEnd: number; target: string } | null {
  const at = line.lastIndexOf('[')
  const found = BEGUN_LINK.exec(line.slice(at))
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
function openEmphasis(text: string): string {
  const open: string[] = []
  EMPHASIS.lastIndex = 0
  while (EMPHASIS.test(text)) {
    const at = EMPHASIS.lastIndex - 1
    const code = text.charCodeAt(at)
    // "***both***": the first of the three closes what stands within.
    const single = open.at(-1) === text[at] && text.charCodeAt(at + 2) === code
    const double = text.charCodeAt(at + 1) === code && !single
    if (!double && code === CODE.tilde) continue
    const next = at + (double ? 2 : 1)
    EMPHASIS.lastIndex = next
    const marker = text.slice(at, next)
    const opened = open.indexOf(marker)
    const isUnderscore = code === CODE.underscore
    if (opened >= 0) {
      const goesOn = isUnderscore && isWordCharacter(text.charCodeAt(next))
      // What was opened within and is still open there never closes.
      if (!goesOn && !isWhitespace(text.charCodeAt(at - 1))) open.length = opened
    } else if (next < text.length && !isWhitespace(text.charCodeAt(next))) {
      const endsWord = isUnderscore && (isWordBefore(text, at) || isWithinWord(text, at))
      if (!endsWord) open.push(marker)
    }
  }
  return open.reverse().join('')
}
