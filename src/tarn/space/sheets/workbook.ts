// Parses any text that may be a spreadsheet: the desktop's sheet document, tables in a page, JSON lists, or text with
// commas or tabs. Parsing never fails: text that doesn't match one format is read as a simpler one.
import {
  filledRows,
  type Grid,
  MOST_FILLED_CELLS,
  normalizeGrid,
  parseDelimitedGrid,
} from '@tarn/shared/delimitedText'
import { asText, isRecord, type UnknownRecord } from '../../tools/payloadValues'
import { parseMarkdownWorkbookTabs } from './markdownTabs'
import {
  cellFormula,
  cellPosition,
  createSheetEvaluator,
  formatEvaluatedNumber,
  type SheetCellEvaluator,
} from './sheetFormulas'

export type SheetGrid = Grid

/**
 * The ID stays undefined for tables from other JSON and for delimited text.
 */
export interface WorkbookSheet extends SheetGrid {
  /** Only sheets of the desktop's own document have an ID. */
  id?: string
  name: string
}

export interface Workbook {
  sheets: WorkbookSheet[]
}

const DEFAULT_SHEET_NAME = 'Sheet1'

/**
 * Tries JSON, then Markdown tables, then delimited text. Only null passes the text on to the next
 * format, so a document with an empty sheet list gives an empty workbook and isn't read as text.
 */
export function parseWorkbookFromContent(jsonMarkdownOrCsv: string): Workbook {
  const text = jsonMarkdownOrCsv.trim()
  if (!text) return { sheets: [] }
  const sheets = parseJsonSheets(text) ?? parseMarkdownWorkbookTabs(text)
  // The delimited parser gets the untrimmed text, because trimming would remove a leading tab and
  // with it an empty first cell, which would shift the first row.
  return { sheets: sheets ?? singleSheet(parseDelimitedGrid(jsonMarkdownOrCsv)) }
}

/** Returns the first sheet that isn't empty. */
export function parseSheetFromContent(jsonMarkdownOrCsv: string): SheetGrid {
  return firstFilledSheet(parseWorkbookFromContent(jsonMarkdownOrCsv))
}

export function firstFilledSheet({ sheets }: Workbook): SheetGrid {
  // Without a filled sheet, the first one is used even if it's empty, and a workbook without
  // sheets gives an empty grid. Callers therefore never have to handle a missing sheet.
  const { headers, rows } = sheets.find(isFilled) ?? sheets[0] ?? { headers: [], rows: [] }
  return { headers, rows }
}

const isFilled = ({ headers, rows }: SheetGrid) => headers.length > 0 || rows.length > 0

/**
 * An empty grid gives no sheet at all, so a line with only commas becomes an empty workbook.
 */
const singleSheet = (grid: SheetGrid) => (isFilled(grid) ? [{ name: DEFAULT_SHEET_NAME, ...grid }] : [])

/** The text of a value, as cells and slides show it. */
export function cellValueToString(value: unknown): string {
  if (value === undefined || value === null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function parseJsonSheets(text: string): WorkbookSheet[] | null {
  // Text that starts with neither a brace nor a bracket skips JSON parsing, so a lone number or
  // quoted string is read as delimited text.
  if (!/^[{[]/.test(text)) return null
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return null
  }
  if (isRecord(value) && Array.isArray(value.sheets))
    return value.sheets.filter(isRecord).map(sheetFromDocument)
  const grid = parseJsonSheet(value)
  // A null grid is passed on, which lets valid JSON without a table, such as [1, 2, 3], still be
  // read as comma-separated text.
  return grid && [{ name: DEFAULT_SHEET_NAME, ...grid }]
}

// ---- The desktop's sheet document

function sheetFromDocument(sheet: UnknownRecord, index: number): WorkbookSheet {
  // The index counts only the entries that are objects, since the others were filtered out before.
  // The second remaining sheet without an ID gets sheet-2.
  const id = typeof sheet.id === 'string' && sheet.id ? sheet.id : `sheet-${index + 1}`
  const name = asText(sheet.name) ?? `Sheet ${index + 1}`
  const cells = Array.isArray(sheet.cells) ? sheet.cells.filter(isRecord) : []
  return { id, name, ...gridOfCells(cells) }
}

function gridOfCells(cells: readonly UnknownRecord[]): SheetGrid {
  let evaluator: SheetCellEvaluator | undefined
  const rows: string[][] = []
  let width = 0
  for (const cell of cells) {
    const position = cellPosition(cell)
    if (!position) continue
    const text = cellText(cell, () => {
      // The evaluator is created at the first formula without a stored value and then shared by
      // the whole sheet. It receives all cells, so a formula can refer to cells that come later in
      // the list.
      evaluator ??= createSheetEvaluator(cells)
      return evaluator(position.row, position.column)
    })
    // Empty text is skipped before the grid grows, so blank cells don't widen it and don't erase
    // an earlier cell at the same position.
    if (!text) continue
    while (rows.length <= position.row) rows.push([])
    const row = rows[position.row] as string[]
    // Cells can come in any order, so the row is padded up to the column first, which avoids holes
    // in the array.
    while (row.length <= position.column) row.push('')
    row[position.column] = text
    width = Math.max(width, row.length)
  }
  return normalizeGrid(rows)
}

function cellText(cell: UnknownRecord, evaluate: () => number | null): string {
  // A stored value wins over the formula, and 0, false and empty text count as stored. Only null
  // or undefined leads to the formula, which is shown as it is if it can't be evaluated.
  if ((cell.v ?? null) !== null) return cellValueToString(cell.v)
  if (cellFormula(cell) === null) return cellValueToString(cell.f)
  const value = evaluate()
  return value === null ? (cell.f as string) : formatEvaluatedNumber(value)
}

// ---- Tables in other JSON

function parseJsonSheet(value: unknown): SheetGrid | null {
  if (isRecord(value)) {
    const headers = Array.isArray(value.headers) ? value.headers : value.columns
    if (!Array.isArray(headers) || !Array.isArray(value.rows)) return null
    const rows = value.rows.filter(Array.isArray).map(cellTexts)
    // Short rows are filled up towards the header count, so [1] under two headers becomes "1" and
    // an empty text. Longer rows keep their extra cells.
    return { headers: cellTexts(headers), rows: filledRows(rows, headers.length) }
  }
  if (!Array.isArray(value)) return null
  // The first element decides how the list is read, and later elements of another kind are
  // dropped.
  if (Array.isArray(value[0])) return normalizeGrid(value.filter(Array.isArray).map(cellTexts))
  if (!isRecord(value[0])) return null
  return gridOfRecords(value.filter(isRecord))
}

function gridOfRecords(records: readonly UnknownRecord[]): SheetGrid {
  const names = [...new Set(records.flatMap(Object.keys))]
  // The list has at least one record here, so this never divides by zero. The lower bound keeps
  // one column even if there are more records than the cell limit.
  const maxColumns = Math.max(1, Math.floor(MOST_FILLED_CELLS / records.length))
  const headers = names.slice(0, maxColumns)
  const rows = records.map(entry =>
    headers.map(name => (Object.hasOwn(entry, name) ? cellValueToString(entry[name]) : '')),
  )
  if (names.length <= maxColumns) return { headers, rows }
  // Put all keys that have no column of their own into the last column, together with their values.
  const columnNames = new Set(headers)
  const overflowTexts = records.map(entry =>
    Object.entries(entry)
      .filter(([name]) => !columnNames.has(name))
      .map(([name, cell]) => `${name}: ${cellValueToString(cell)}`)
      .join(', '),
  )
  // The overflow column comes on top of the allowed columns, and records without leftover keys get
  // an empty text there.
  return { headers: [...headers, '…'], rows: rows.map((row, at) => [...row, overflowTexts[at] ?? '']) }
}

const cellTexts = (row: readonly unknown[]) => row.map(cellValueToString)
