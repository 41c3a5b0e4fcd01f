// Converts file trees that are drawn with characters such as "├──", as many tools print them, to indented lines.
import { KivaError } from '../../contract/diagramError.ts'
import { locateSourcePosition } from '../../reading/positions.ts'

interface IndentedTreeText {
  text: string
  /** Converts an offset in `text` to the matching offset in the original text. */
  toSourceOffset(offset: number): number
}

const BOX_DRAWING_CHAR = /[─━│┃└┗├┣]/
const BRANCH_CHAR = /[└┗├┣]/
const ONLY_VERTICAL_LINES = /^[\s│┃]*$/
const ONLY_BOX_DRAWING = /^[\s─━│┃└┗├┣]*$/
const HORIZONTAL_LINE = /[─━]*\s*/y
const NOT_AN_ENTRY = /^\s*(?:$|%%|title[ \t]|accTitle[ \t]*:|accDescr[ \t]*[:{])/
const INDENT = '    '

interface Listing {
  source: string
  /** The first entry. It can be indented, even if the other lines aren't. */
  root: ListingLine
  /** Width of the indentation that all entries have in common. */
  margin: number
  /** Width of one level. */
  indentWidth: number
}

interface ListingLine {
  text: string
  /** Offset of the line in the original text. */
  sourceStart: number
  /** Maps a column of this line to the original line. Undefined if the line is unchanged. */
  toSourceColumn?: (column: number) => number
}

export function normalizeBoxDrawing(source: string): IndentedTreeText {
  const unchanged = { text: source, toSourceOffset: (offset: number) => offset }
  if (!BOX_DRAWING_CHAR.test(source)) return unchanged
  let offset = 0
  const sourceLines = source.split('\n').map((text): ListingLine => {
    const start = offset
    offset += text.length + 1
    return { text, sourceStart: start }
  })
  const header = sourceLines.findIndex(({ text }) => text.trim() === 'treeView-beta')
  const linesAfterHeader = header < 0 ? [] : sourceLines.slice(header + 1)
  const entryLines = linesAfterHeader.filter(
    ({ text }) => !NOT_AN_ENTRY.test(text) && !ONLY_VERTICAL_LINES.test(text),
  )
  const entries = entryLines.map(({ text }) => text.replaceAll('\t', INDENT))
  if (!entries.some(text => BOX_DRAWING_CHAR.test(text))) return unchanged
  const margin = entries.reduce((min, text) => Math.min(min, text.search(/\S/)), Number.POSITIVE_INFINITY)
  const listing = { source, root: entryLines[0]!, margin, indentWidth: boxIndentUnit(entries, margin) }
  const lines = [
    ...sourceLines.slice(0, header + 1),
    ...linesAfterHeader.flatMap(line => toIndentedLine(line, listing)),
  ]
  return { text: lines.map(({ text }) => text).join('\n'), toSourceOffset: at => findSourceOffset(lines, at) }
}

/** Returns the width of one level: the position of the first branch that isn't at the start of its line. */
function boxIndentUnit(entries: readonly string[], margin: number): number {
  for (const text of entries) {
    const column = text.search(BRANCH_CHAR)
    if (column > margin) return column - margin
  }
  return INDENT.length
}

/**
 * Converts a line such as "├── src" to an indented "src". Returns an empty list if the line only contains a part of the
 * drawing, such as "│".
 */
function toIndentedLine(line: ListingLine, { source, root, margin, indentWidth }: Listing): ListingLine[] {
  const { text, sourceStart } = line
  if (NOT_AN_ENTRY.test(text)) return [line]
  if (ONLY_VERTICAL_LINES.test(text)) return []
  const withoutTabs = text.replaceAll('\t', INDENT)
  const branchColumn = withoutTabs.search(BRANCH_CHAR)
  if (branchColumn < 0) {
    if (ONLY_BOX_DRAWING.test(text)) return []
    const name = line === root ? text.trimStart() : text.slice(columnAtWidth(text, margin))
    if (BOX_DRAWING_CHAR.test(text) || !/^\s/.test(name))
      return [{ text: name, sourceStart: sourceStart + text.length - name.length }]
    const hint = 'In box-drawing format, use ├── or └── prefixes for indented nodes.'
    throw createLineError(
      source,
      sourceStart,
      `Unexpected indentation without box-drawing characters. ${hint}`,
    )
  }
  HORIZONTAL_LINE.lastIndex = branchColumn + 1
  HORIZONTAL_LINE.test(withoutTabs)
  const nameStart = HORIZONTAL_LINE.lastIndex
  const name = withoutTabs.slice(nameStart).trimEnd()
  if (!name) {
    const hint = 'expected a filename or directory name after the box-drawing prefix'
    throw createLineError(source, sourceStart, `Empty node — ${hint}`)
  }
  const indent = INDENT.repeat(Math.round((branchColumn - margin) / indentWidth) + 1)
  const toSourceColumn = (column: number) =>
    columnAtWidth(text, nameStart + Math.max(column - indent.length, 0))
  return [{ text: indent + name, sourceStart, toSourceColumn }]
}

/** Returns the column at which the text before it is `target` characters wide. A tab counts as four characters. */
function columnAtWidth(text: string, target: number): number {
  let width = 0
  let column = 0
  while (column < text.length && width < target) width += text[column++] === '\t' ? INDENT.length : 1
  return column
}

function createLineError(source: string, start: number, problem: string): KivaError {
  const { line } = locateSourcePosition(source, start)
  return new KivaError(`Line ${line}: ${problem}`, 'syntax', { type: 'treeView', line })
}

function findSourceOffset(lines: readonly ListingLine[], offset: number): number {
  let start = 0
  for (const { text, sourceStart, toSourceColumn } of lines) {
    const column = offset - start
    if (column <= text.length) return sourceStart + (toSourceColumn?.(column) ?? column)
    start += text.length + 1
  }
  const last = lines.at(-1)!
  return last.sourceStart + last.text.length
}
