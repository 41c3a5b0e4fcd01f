// Determines which kind of Markdown block begins at a line, such as a heading or a list item.
import { CHARACTER_CODES, endOfRepeatedCharacter, isWhitespace, skipWhitespace } from '@/tarn/characters'
import { MARKDOWN_MATH } from './markdownConstants'

/** "break" is a line that contains only `<br>`. "rule" is a horizontal line. */
type LineKind =
  'blank' | 'break' | 'fence' | 'math' | 'heading' | 'rule' | 'quote' | 'table' | 'item' | 'text'

const BREAK_LINE = /^\s*<br\s*\/?>\s*$/i
/** Most markers may follow up to three spaces, but no tab. */
const ALLOWED_INDENTS = ['', ' ', '  ', '   ']

/** Returns the kind of block that begins at a line. To recognize a table, the next line is checked, too. */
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
    const charCode = line.charCodeAt(at)
    if (charCode === code) marks++
    else if (!isWhitespace(charCode)) return false
  }
  return marks >= 3
}

/** Returns the end of the list marker after the indentation, or 0 if there is no list marker. */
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

/**
 * Matches the opening fence of a code block, which may follow the markers of quotes and list items. Doesn't match
 * "```npm test```" on a single line, because that is inline code.
 */
export const CODE_FENCE_START = /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t>]+)*(`{3,}(?!`|[^\n]*`)|~{3,})/

/**
 * Returns the fence of the code block that is still open after `line`, or an empty string. `previousFence` is the fence
 * that was open before the line. A fence that was opened in a quote is returned with a ">" in front.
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

/** Returns the trimmed cells of a table row. "\|" is a bar within a cell, also in code. */
export function splitTableRow(line: string): string[] {
  const row = line.trim()
  const start = row.startsWith('|') ? 1 : 0
  const end = row.length > start && row.endsWith('|') && !row.endsWith('\\|') ? row.length - 1 : row.length
  const cells = row.slice(start, end)
  if (!cells.includes('\\|')) return cells.split('|').map(cell => cell.trim())
  return cells.split(BETWEEN_CELLS).map(cell => cell.replace(ESCAPED_BAR, '|').trim())
}
