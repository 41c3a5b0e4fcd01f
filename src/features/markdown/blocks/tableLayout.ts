// Estimates the column widths of a table from the texts of its cells, without measuring rendered text.
import { Dimensions } from 'react-native'
import { sizes, space } from '@/ui/theme/theme'
import type { MarkdownInline } from '../text/markdownTree'
import { inlinePlainText } from '../text/plainText'

type CellKind = 'empty' | 'numeric' | 'short' | 'text'
type ColumnKind = Exclude<CellKind, 'empty'>
export type MarkdownTableRows = readonly (readonly (readonly MarkdownInline[])[])[]

export interface MarkdownTableLayout {
  widths: number[]
  kinds: ColumnKind[]
}

const NUMBER = String.raw`\d[\d,.']*\s?(?:[%×]|[A-Za-zµμ]{1,8}(?:\/[A-Za-zµμ]{1,8})?)?`
const NUMERIC = new RegExp(
  String.raw`^\(?[~≈<>≤≥±+\-−]?\s?[$€£¥]?${NUMBER}(?:\s?[–—-]\s?~?${NUMBER})?\)?(?:\s\([^()]{1,16}\))?$`,
)
const EMPTY = /^(?:[-–—?]|n\/?a)?$/i

export function classifyTableCell(cellText: string): CellKind {
  const text = cellText.replace(/\s+/g, ' ').trim()
  if (EMPTY.test(text)) return 'empty'
  // No number is longer than this, so don't run the pattern on long texts.
  if (text.length <= 80 && NUMERIC.test(text)) return 'numeric'
  return text.length <= 24 && text.split(' ').length <= 3 ? 'short' : 'text'
}

/**
 * `min` and `max` limit the natural width of a column. `minShrunk` is its minimum width in a table that is shrunk to
 * fit the screen.
 */
const COLUMN_WIDTHS: Record<ColumnKind, { min: number; max: number; minShrunk: number }> = {
  numeric: { min: 60, max: 128, minShrunk: 52 },
  short: { min: 76, max: 168, minShrunk: 64 },
  text: { min: 136, max: 280, minShrunk: 88 },
}

/** Tables with more columns scroll instead of shrinking. */
const MAX_SHRINKING_COLUMNS = 3

/** Estimates the width of a table cell with this text, including the cell's padding. */
export function estimateTextWidthPx(text: string): number {
  let characters = 0
  for (const character of text) characters += character.charCodeAt(0) > 255 ? 1.75 : 1
  return Math.ceil(characters * 8) + 2 * space.lg
}

interface Column {
  /** Estimated width of the widest cell. */
  natural: number
  kinds: readonly CellKind[]
}

function addRow(
  columns: readonly Column[],
  row: MarkdownTableRows[number],
  isHeader: boolean,
): readonly Column[] {
  const newColumns = row.slice(columns.length).map((): Column => ({ natural: 0, kinds: [] }))
  return columns.concat(newColumns).map((column, i) => {
    const cell = row[i]
    if (!cell) return column
    const text = inlinePlainText(cell)
    const natural = Math.max(column.natural, estimateTextWidthPx(text))
    // Ignore the header, because it says nothing about the kind of the cells below it.
    const kind = isHeader ? 'empty' : classifyTableCell(text)
    return { natural, kinds: column.kinds.includes(kind) ? column.kinds : [...column.kinds, kind] }
  })
}

/**
 * Caches the columns of a growing table by its header row. The last two rows aren't included, because they may still
 * change.
 */
const columnCache = new WeakMap<
  MarkdownTableRows[number],
  { columns: readonly Column[]; count: number; last: MarkdownTableRows[number] | undefined }
>()

function measureColumns(rows: MarkdownTableRows): readonly Column[] {
  const [header] = rows
  if (!header) return []
  const cached = columnCache.get(header)
  const initial = cached && rows[cached.count - 1] === cached.last ? cached : { columns: [], count: 0 }
  let { columns } = initial
  for (let rowIndex = initial.count; rowIndex < rows.length; rowIndex++) {
    if (rowIndex > 0 && rowIndex === rows.length - 2)
      columnCache.set(header, { columns, count: rowIndex, last: rows[rowIndex - 1] })
    columns = addRow(columns, rows[rowIndex] ?? [], rowIndex === 0 && rows.length > 1)
  }
  return columns
}

/** If `availableWidth` is 0 or less, the width is unknown and the columns keep their natural widths. */
export function computeTableColumnWidths(
  rows: MarkdownTableRows,
  availableWidth: number,
): MarkdownTableLayout {
  const columns = measureColumns(rows)
  const kinds = columns.map(column => columnKind(column.kinds))
  const widths = columns.map(({ natural }, i) => {
    const { min, max } = COLUMN_WIDTHS[kinds[i]!]
    return Math.min(Math.max(natural, min), max)
  })
  const excess = sum(widths) - availableWidth
  if (availableWidth <= 0 || excess === 0) return { widths, kinds }
  return {
    widths: excess > 0 ? shrinkColumns(widths, kinds, excess) : growColumns(widths, kinds, -excess),
    kinds,
  }
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

function columnKind(cells: readonly CellKind[]): ColumnKind {
  if (cells.includes('text')) return 'text'
  return cells.includes('numeric') && !cells.includes('short') ? 'numeric' : 'short'
}

function shrinkColumns(widths: readonly number[], kinds: readonly ColumnKind[], excess: number): number[] {
  const slacks = widths.map((width, i) => Math.max(0, width - COLUMN_WIDTHS[kinds[i]!].minShrunk))
  const totalSlack = sum(slacks)
  if (widths.length > MAX_SHRINKING_COLUMNS || totalSlack < excess) return [...widths]
  const cuts = slacks.map(slack => Math.floor((excess * slack) / totalSlack))
  let remaining = excess - sum(cuts)
  // Rounding leaves a few pixels. Take them from the last column first, then from the others.
  for (const i of [cuts.length - 1, ...cuts.keys()]) {
    const more = Math.min(slacks[i]! - cuts[i]!, remaining)
    cuts[i]! += more
    remaining -= more
  }
  return widths.map((width, i) => width - cuts[i]!)
}

function growColumns(widths: readonly number[], kinds: readonly ColumnKind[], spare: number): number[] {
  const share = Math.floor(spare / Math.max(1, kinds.filter(kind => kind === 'text').length))
  return widths.map((width, i) => (kinds[i] === 'text' ? width + share : width))
}

const layoutCache = new WeakMap<
  MarkdownTableRows,
  { available: number; scale: number; layout: MarkdownTableLayout }
>()

export function cachedTableLayout(
  rows: MarkdownTableRows,
  available: number,
  fontScale: number,
): MarkdownTableLayout {
  const cached = layoutCache.get(rows)
  if (cached?.available === available && cached.scale === fontScale) return cached.layout
  const { widths, kinds } = computeTableColumnWidths(rows, available / fontScale)
  const layout = { widths: widths.map(width => Math.floor(width * fontScale)), kinds }
  layoutCache.set(rows, { available, scale: fontScale, layout })
  return layout
}

/** Estimates the width available for a table before it is measured. Returns 0 if the window size is unknown. */
export function initialTableWidth(): number {
  const { width } = Dimensions.get('window')
  return width > 0 && Number.isFinite(width) ? Math.max(0, Math.round(width - 2 * sizes.screenPadding)) : 0
}
