// Tells by its first characters what a line may begin.
import { CODE, isWhitespace, runEnd, skipWhitespace } from '@/tarn/characters'
import { MARKDOWN_MATH } from './constants'

type LineKind =
  'blank' | 'break' | 'fence' | 'math' | 'heading' | 'rule' | 'quote' | 'table' | 'item' | 'text'

const BREAK_LINE = /^\s*<br\s*\/?>\s*$/i
const NEAR_MARGIN = ['', ' ', '  ', '   ']

/** What begins at a line. A table needs a look at the line after it. */
export function lineKind(lines: readonly string[], at: number): LineKind {
  const line = lines[at] ?? ''
  const lead = skipWhitespace(line, 0)
  if (lead === line.length) return 'blank'
  const code = line.charCodeAt(lead)
  const kind = markedKind(line, lead, code)
  if (kind) return kind
  if (line.includes('|') && isDelimiterRow(lines[at + 1])) return 'table'
  return itemMarkerEnd(line, lead) > 0 ? 'item' : 'text'
}

function markedKind(line: string, lead: number, code: number): LineKind | null {
  if (code === CODE.less) return BREAK_LINE.test(line) ? 'break' : null
  if (lead > 3 || (lead > 0 && !line.startsWith(NEAR_MARGIN[lead] ?? ''))) return null
  switch (code) {
    case CODE.backtick:
    case CODE.tilde:
      return FENCE_START.test(line) ? 'fence' : null
    case CODE.dollar:
      return line.startsWith(MARKDOWN_MATH.display, lead) && !line.includes(MARKDOWN_MATH.inline, lead + 2)
        ? 'math'
        : null
    case CODE.hash: {
      const end = runEnd(line, lead)
      return end - lead <= 6 && isWhitespace(line.charCodeAt(end)) ? 'heading' : null
    }
    case CODE.greater:
      return 'quote'
    case CODE.dash:
    case CODE.star:
    case CODE.underscore:
      return isRule(line, lead, code) ? 'rule' : null
    default:
      return null
  }
}

function isRule(line: string, lead: number, code: number): boolean {
  let marks = 0
  for (let at = lead; at < line.length; at++) {
    const here = line.charCodeAt(at)
    if (here === code) marks++
    else if (!isWhitespace(here)) return false
  }
  return marks >= 3
}

/** Where the marker of a list item ends that stands at `lead`; 0 when there is none. */
export function itemMarkerEnd(line: string, lead: number): number {
  let end = lead
  const code = line.charCodeAt(lead)
  if (code === CODE.dash || code === CODE.star || code === CODE.plus) end++
  else {
    while (end < lead + 9 && isDigit(line.charCodeAt(end))) end++
    const mark = line.charCodeAt(end)
    if (end === lead || (mark !== CODE.dot && mark !== CODE.closeParen)) return 0
    end++
  }
  return isWhitespace(line.charCodeAt(end)) ? end : 0
}

/** Also behind the marks of the quotes and items that it begins in. "```npm test```" is code within a line. */
export const FENCE_START = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t>]+)*(`{3,}(?!`|[^\n]*`)|~{3,})/

/**
 * The fence that is open after a line, when `open` was before it; empty for none. Only its own kind closes it, at least
 * as long: code may hold shorter and other fences, and quoted ones. One that began in a quote has its mark in front.
 */
export function fenceAfter(open: string, line: string): string {
  if (open === '') {
    const [start = '', fence = ''] = FENCE_START.exec(line) ?? []
    return start.includes('>') ? `>${fence}` : fence
  }
  const closer = open.startsWith('>') ? line.replace(/^[ \t>]+/, '>') : line.trimStart()
  return closer.startsWith(open) ? '' : open
}

export function isDigit(code: number): boolean {
  return code >= CODE.zero && code <= CODE.nine
}

const ONLY_DELIMITERS = /^[\s|:-]+$/
const DELIMITER_CELL = /^:?-+:?$/

function isDelimiterRow(line: string | undefined): boolean {
  if (line === undefined || !line.includes('|') || !ONLY_DELIMITERS.test(line)) return false
  const cells = rowCells(line)
  return cells.length > 1 && cells.every(cell => DELIMITER_CELL.test(cell))
}

const ESCAPED_BAR = /\\\|/g
const BETWEEN_CELLS = /(?<!\\)\|/

/** The trimmed texts between the bars of a table row. "\|" is a bar within one, in code too. */
export function rowCells(line: string): string[] {
  const row = line.trim()
  const start = row.startsWith('|') ? 1 : 0
  const end = row.length > start && row.endsWith('|') && !row.endsWith('\\|') ? row.length - 1 : row.length
  const cells = row.slice(start, end)
  if (!cells.includes('\\|')) return cells.split('|').map(cell => cell.trim())
  return cells.split(BETWEEN_CELLS).map(cell => cell.replace(ESCAPED_BAR, '|').trim())
}
