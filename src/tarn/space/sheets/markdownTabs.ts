// Parses spreadsheets that are written as Markdown in a page, with one table under each second-level heading.
import { type Grid, normalizeGrid } from '@tarn/shared/delimitedText'
import { columnLetters } from './sheetFormulas'

interface Tab {
  name: string
  /** False for lines before the first heading. They form a tab only if they contain a table. */
  hasHeading: boolean
  lines: string[]
}

const HEADING = /^##\s+(\S.*)$/
const DIVIDER = /^:?-+:?$/
/** A heading that is followed by this text instead of a table stands for an empty sheet. */
const EMPTY_MARK = /（空）|\(empty\)/i

export function parseMarkdownWorkbookTabs(
  text: string,
): { name: string; headers: string[]; rows: string[][] }[] | null {
  const tabs: Tab[] = []
  for (const line of text.split(/\r\n?|\n/)) {
    const name = HEADING.exec(line.trim())?.[1]
    if (name !== undefined) tabs.push({ name, hasHeading: true, lines: [] })
    else {
      if (tabs.length === 0) tabs.push({ name: 'Sheet1', hasHeading: false, lines: [] })
      tabs.at(-1)?.lines.push(line)
    }
  }
  const sheets = tabs.flatMap(({ name, hasHeading, lines }) => {
    const table = parseMarkdownTableFromLines(lines)
    if (table) return [{ name, ...table }]
    return hasHeading && lines.some(line => EMPTY_MARK.test(line)) ? [{ name, headers: [], rows: [] }] : []
  })
  return sheets.length > 0 ? sheets : null
}

/** Parses only the first table. Blank lines don't end a table. */
function parseMarkdownTableFromLines(all: readonly string[]): Grid | null {
  const lines = all.map(line => line.trim()).filter(Boolean)
  const start = lines.findIndex((line, at) => line.includes('|') && isDivider(lines[at + 1]))
  if (start < 0) return null
  const after = lines.slice(start + 2)
  const end = after.findIndex(line => !line.includes('|'))
  const header = splitPipeRow(lines[start] as string)
  const body = (end < 0 ? after : after.slice(0, end)).map(splitPipeRow)
  return normalizeGrid(
    hasRowAndColumnLabels(header, body) ? body.map(row => row.slice(1)) : [header, ...body],
  )
}

const isDivider = (line = '') => line.includes('|') && splitPipeRow(line).every(cell => DIVIDER.test(cell))

/**
 * True if the first row and column only contain the labels of a spreadsheet: letters for the columns, and numbers for
 * the rows.
 */
const hasRowAndColumnLabels = ([corner, ...letters]: readonly string[], body: readonly string[][]) =>
  corner === '' &&
  letters.length > 0 &&
  letters.every((letter, at) => letter === columnLetters(at + 1)) &&
  body.length > 0 &&
  body.every(([number = '']) => /^\d+$/.test(number))

/**
 * Splits a table row into cells. A vertical bar after a backslash is part of its cell: "| a\|b | c |" → ["a|b", "c"].
 */
export function splitPipeRow(markdownTableRow: string): string[] {
  let row = markdownTableRow.trim()
  if (row.startsWith('|')) row = row.slice(1)
  if (/(?<!\\)(?:\\\\)*\|$/.test(row)) row = row.slice(0, -1)
  const cells: string[] = []
  let cell = ''
  let from = 0
  for (let bar = row.indexOf('|'); bar >= 0; bar = row.indexOf('|', from)) {
    const escaped = row[bar - 1] === '\\' && bar > from
    cell += row.slice(from, escaped ? bar - 1 : bar)
    from = bar + 1
    if (escaped) {
      cell += '|'
      continue
    }
    cells.push(cell.trim())
    cell = ''
  }
  return [...cells, (cell + row.slice(from)).trim()]
}
