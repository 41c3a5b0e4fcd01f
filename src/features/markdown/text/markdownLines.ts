// Tells by its first characters what a line may begin.
import { CHARACTER_CODES, endOfRepeatedCharacter, isWhitespace, skipWhitespace } from '@/tarn/characters'
import { MARKDOWN_MATH } from './markdownConstants'

type LineKind =
  'blank' | 'break' | 'fence' | 'math' | 'heading' | 'rule' | 'quote' | 'table' | 'item' | 'text'

const BREAK_LINE = /^\s*<br\s*\/?>\s*$/i
const ALLOWED_INDENTS = ['', ' ', '  ', '   ']

/** What begins at a line. A table needs a look at the line after it. */
export function markdownLineKind(lines: readonly string[], lineIndex: number): LineKind {
  const line = lines[lineIndex] ?? ''
  const indent = skipWhitespace(line, 0)
  if (indent === line.length) return 'blank'
  const code = line.charCodeAt(indent)
  const kind = kindFromMarker(line, indent, code)
  if (kind) return kind
  if (line.includes('|') && isDelimiterRow(lines[lineIndex + 1])) return 'table'
  return listMarkerEnd(line, indent) > 0 ? 'item' : 'text'
}

function kindFromMarker(line: string, indent: number, code: number): LineKind | null {
  if (code === CHARACTER_CODES.less) return BREAK_LINE.test(line) ? 'break' : null
  if (indent > 3 || (indent > 0 && !line.startsWith(ALLOWED_INDENTS[indent] ?? ''))) return null
  switch (code) {
    case CHARACTER_CODES.backtick:
    case CHARACTER_CODES.tilde:
      return CODE_FENCE_START.test(line) ? 'fence' : null
    case CHARACTER_CODES.dollar:
      return line.startsWith(MARKDOWN_MATH.display, indent) &&
        !line.includes(MARKDOWN_MATH.inline, indent + 2)
        ? 'math'
        : null
    case CHARACTER_CODES.hash: {
      const end = endOfRepeatedCharacter(line, indent)
      return end - indent <= 6 && isWhitespace(line.charCodeAt(end)) ? 'heading' : null
    }
    case CHARACTER_CODES.greater:
      return 'quote'
    case CHARACTER_CODES.dash:
    case CHARACTER_CODES.star:
    case CHARACTER_CODES.underscore:
      return isRule(line, indent, code) ? 'rule' : null
    default:
      return null
  }
}

function isRule(line: string, indent: number, code: number): boolean {
  let marks = 0
  for (let at = indent; at < line.length; at++) {
    const here = line.charCodeAt(at)
    if (here === code) marks++
    else if (!isWhitespace(here)) return false
  }
  return marks >= 3
}

/** Where the marker of a list item ends that stands at `indent`; 0 when there is none. */
export function listMarkerEnd(line: string, indent: number): number {
  let end = indent
  const code = line.charCodeAt(indent)
  if (code === CHARACTER_CODES.dash || code === CHARACTER_CODES.star || code === CHARACTER_CODES.plus) end++
  else {
    while (end < indent + 9 && isDigit(line.charCodeAt(end))) end++
    const mark = line.charCodeAt(end)
    if (end === indent || (mark !== CHARACTER_CODES.dot && mark !== CHARACTER_CODES.closeParen)) return 0
    end++
  }
  return isWhitespace(line.charCodeAt(end)) ? end : 0
}

/** Also behind the marks of the quotes and items that it begins in. "```npm test```" is code within a line. */
export const CODE_FENCE_START = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t>]+)*(`{3,}(?!`|[^\n]*`)|~{3,})/

/**
 * The fence that is open after a line, when `previousFence` was before it; empty for none. Only its own kind closes it, at least
 * as long: code may hold shorter and other fences, and quoted ones. One that began in a quote has its mark in front.
 */
export function unclosedFenceAfter(previousFence: string, line: string): string {
  if (previousFence === '') {
    const [start = '', fence = ''] = CODE_FENCE_START.exec(line) ?? []
    return start.includes('>') ? `>${fence}` : fence
  }
  const closer = previousFence.startsWith('>') ? line.replace(/^[ \t>]+/, '>') : line.trimStart()
  return closer.startsWith(previousFence) ? '' : previousFence
}

export function isDigit(code: number): boolean {
  return code >= CHARACTER_CODES.zero && code <= CHARACTER_CODES.nine
}

const ONLY_DELIMITERS = /^[\s|:-]+$/
const DELIMITER_CELL = /^:?-+:?$/

function isDelimiterRow(line: string | undefined): boolean {
  if (line === undefined || !line.includes('|') || !ONLY_DELIMITERS.test(line)) return false
  const cells = splitTableRow(line)
  return cells.length > 1 && cells.every(cell => DELIMITER_CELL.test(cell))
}

const ESCAPED_BAR = /\\\|/g
const BETWEEN_CELLS = /(?<!\\)\|/

/** The trimmed texts between the bars of a table row. "\|" is a bar within one, in code too. */
export function splitTableRow(line: string): string[] {
  const row = line.trim()
  const start = row.startsWith('|') ? 1 : 0
  const end = row.length > start && row.endsWith('|') && !row.endsWith('\\|') ? row.length - 1 : row.length
  const cells = row.slice(start, end)
  if (!cells.includes('\\|')) return cells.split('|').map(cell => cell.trim())
  return cells.split(BETWEEN_CELLS).map(cell => cell.replace(ESCAPED_BAR, '|').trim())
}
