// Listings as tools print them, with lines drawn in characters, become plain indented ones.
import { KivaError } from '../../contract/error.ts'
import { locateSourcePosition } from '../../reading/positions.ts'

interface NormalizedListing {
  text: string
  /** The place in the given text of one in the new text. */
  placeOf(offset: number): number
}

const BOX = /[─━│┃└┗├┣]/
const BRANCH = /[└┗├┣]/
const ONLY_BARS = /^[\s│┃]*$/
const ONLY_BOX = /^[\s─━│┃└┗├┣]*$/
const STROKES = /[─━]*\s*/y
const OWN_TEXT = /^\s*(?:$|%%|title[ \t]|accTitle[ \t]*:|accDescr[ \t]*[:{])/
const TAB = '    '

interface Line {
  text: string
  /** In the given text. */
  start: number
  /** From a column of this line to one of the given line. */
  columnOf?: (column: number) => number
}

export function normalizeBoxDrawing(source: string): NormalizedListing {
  const unchanged = { text: source, placeOf: (offset: number) => offset }
  if (!BOX.test(source)) return unchanged
  let offset = 0
  const given = source.split('\n').map((text): Line => {
    const start = offset
    offset += text.length + 1
    return { text, start }
  })
  const header = given.findIndex(({ text }) => text.trim() === 'treeView-beta')
  const below = header < 0 ? [] : given.slice(header + 1)
  const entries = below
    .filter(({ text }) => !OWN_TEXT.test(text) && !ONLY_BARS.test(text))
    .map(({ text }) => text.replaceAll('\t', TAB))
  if (!entries.some(text => BOX.test(text))) return unchanged
  const unit = boxIndentUnit(entries)
  const lines = [...given.slice(0, header + 1), ...below.flatMap(line => plainLine(line, unit, source))]
  return { text: lines.map(({ text }) => text).join('\n'), placeOf: at => placeIn(lines, at) }
}

function boxIndentUnit(entries: readonly string[]): number {
  for (const text of entries) {
    const column = text.search(BRANCH)
    if (column > 0) return column
  }
  return TAB.length
}

/** No line for those that only go on with the drawing. */
function plainLine(line: Line, unit: number, source: string): Line[] {
  const { text, start } = line
  if (OWN_TEXT.test(text)) return [line]
  if (ONLY_BARS.test(text)) return []
  const wide = text.replaceAll('\t', TAB)
  const branch = wide.search(BRANCH)
  if (branch < 0) {
    if (ONLY_BOX.test(text)) return []
    if (BOX.test(text) || !/^\s/.test(text)) return [line]
    const hint = 'In box-drawing format, use ├── or └── prefixes for indented nodes.'
    throw lineError(source, start, `Unexpected indentation without box-drawing characters. ${hint}`)
  }
  STROKES.lastIndex = branch + 1
  STROKES.test(wide)
  const nameStart = STROKES.lastIndex
  const name = wide.slice(nameStart).trimEnd()
  if (!name) {
    const hint = 'expected a filename or directory name after the box-drawing prefix'
    throw lineError(source, start, `Empty node — ${hint}`)
  }
  const indent = TAB.repeat(Math.round(branch / unit) + 1)
  const columnOf = (column: number) => columnAtWidth(text, nameStart + Math.max(column - indent.length, 0))
  return [{ text: indent + name, start, columnOf }]
}

function columnAtWidth(text: string, target: number): number {
  let width = 0
  let column = 0
  while (column < text.length && width < target) width += text[column++] === '\t' ? TAB.length : 1
  return column
}

function lineError(source: string, start: number, problem: string): KivaError {
  const { line } = locateSourcePosition(source, start)
  return new KivaError(`Line ${line}: ${problem}`, 'syntax', { type: 'treeView', line })
}

function placeIn(lines: readonly Line[], offset: number): number {
  let start = 0
  for (const { text, start: given, columnOf } of lines) {
    const column = offset - start
    if (column <= text.length) return given + (columnOf?.(column) ?? column)
    start += text.length + 1
  }
  const last = lines.at(-1)!
  return last.start + last.text.length
}
