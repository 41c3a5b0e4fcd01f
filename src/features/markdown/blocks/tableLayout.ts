// Gives the columns of a table their widths by what they hold, without measuring text.
import { Dimensions } from 'react-native'
import { sizes, space } from '@/ui/theme/theme'
import { inlinePlainText } from '../text/plainText'
import type { MarkdownInline } from '../text/tree'

type CellKind = 'empty' | 'numeric' | 'short' | 'text'
type ColumnKind = Exclude<CellKind, 'empty'>
export type TableRows = readonly (readonly (readonly MarkdownInline[])[])[]

export interface TableLayout {
  widths: number[]
  kinds: ColumnKind[]
}

const NUMBER = String.raw`\d[\d,.']*\s?(?:[%×]|[A-Za-zµμ]{1,8}(?:\/[A-Za-zµμ]{1,8})?)?`
const NUMERIC = new RegExp(
  String.raw`^\(?[~≈<>≤≥±+\-−]?\s?[$€£¥]?${NUMBER}(?:\s?[–—-]\s?~?${NUMBER})?\)?(?:\s\([^()]{1,16}\))?$`,
)
const EMPTY = /^(?:[-–—?]|n\/?a)?$/i

export function classifyTableCell(written: string): CellKind {
  const text = written.replace(/\s+/g, ' ').trim()
  if (EMPTY.test(text)) return 'empty'
  // No figure is longer; a long text would be searched for one in vain.
  if (text.length <= 80 && NUMERIC.test(text)) return 'numeric'
  return text.length <= 24 && text.split(' ').length <= 3 ? 'short' : 'text'
}

/** Natural widths stay within these; `floor` is the least when a table shrinks to fit. */
const BOUNDS: Record<ColumnKind, { least: number; most: number; floor: number }> = {
  numeric: { least: 60, most: 128, floor: 52 },
  short: { least: 76, most: 168, floor: 64 },
  text: { least: 136, most: 280, floor: 88 },
}

/** Wider tables scroll instead. */
const MOST_SHRINKING_COLUMNS = 3

export function estimateTextWidthPx(text: string): number {
  let characters = 0
  for (const character of text) characters += character.charCodeAt(0) > 255 ? 1.75 : 1
  return Math.ceil(characters * 8) + 2 * space.lg
}

interface Column {
  natural: number
  kinds: readonly CellKind[]
}

function withRow(columns: readonly Column[], row: TableRows[number], isHeader: boolean): readonly Column[] {
  const missing = row.slice(columns.length).map((): Column => ({ natural: 0, kinds: [] }))
  return columns.concat(missing).map((column, i) => {
    const cell = row[i]
    if (!cell) return column
    const text = inlinePlainText(cell)
    const natural = Math.max(column.natural, estimateTextWidthPx(text))
    // The header tells nothing about the cells below it.
    const kind = isHeader ? 'empty' : classifyTableCell(text)
    return { natural, kinds: column.kinds.includes(kind) ? column.kinds : [...column.kinds, kind] }
  })
}

/** By its first row, what a table that may still grow has been measured to be, up to its last two rows. */
const measured = new WeakMap<
  TableRows[number],
  { columns: readonly Column[]; count: number; last: TableRows[number] | undefined }
>()

function columnsOf(rows: TableRows): readonly Column[] {
  const [header] = rows
  if (!header) return []
  const known = measured.get(header)
  const begun = known && rows[known.count - 1] === known.last ? known : { columns: [], count: 0 }
  let { columns } = begun
  for (let at = begun.count; at < rows.length; at++) {
    if (at > 0 && at === rows.length - 2) measured.set(header, { columns, count: at, last: rows[at - 1] })
    columns = withRow(columns, rows[at] ?? [], at === 0 && rows.length > 1)
  }
  return columns
}

/** An available width of 0 or less is unknown: the columns keep their natural widths. */
export function computeTableColumnWidths(rows: TableRows, available: number): TableLayout {
  const columns = columnsOf(rows)
  const kinds = columns.map(column => columnKind(column.kinds))
  const widths = columns.map(({ natural }, i) => {
    const { least, most } = BOUNDS[kinds[i]!]
    return Math.min(Math.max(natural, least), most)
  })
  const excess = sum(widths) - available
  if (available <= 0 || excess === 0) return { widths, kinds }
  return { widths: excess > 0 ? shrunk(widths, kinds, excess) : grown(widths, kinds, -excess), kinds }
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

function columnKind(cells: readonly CellKind[]): ColumnKind {
  if (cells.includes('text')) return 'text'
  return cells.includes('numeric') && !cells.includes('short') ? 'numeric' : 'short'
}

function shrunk(widths: readonly number[], kinds: readonly ColumnKind[], excess: number): number[] {
  const rooms = widths.map((width, i) => Math.max(0, width - BOUNDS[kinds[i]!].floor))
  const room = sum(rooms)
  if (widths.length > MOST_SHRINKING_COLUMNS || room < excess) return [...widths]
  const cuts = rooms.map(own => Math.floor((excess * own) / room))
  let left = excess - sum(cuts)
  // What rounding left over goes to the last column, and only then to the others.
  for (const i of [cuts.length - 1, ...cuts.keys()]) {
    const more = Math.min(rooms[i]! - cuts[i]!, left)
    cuts[i]! += more
    left -= more
  }
  return widths.map((width, i) => width - cuts[i]!)
}

function grown(widths: readonly number[], kinds: readonly ColumnKind[], spare: number): number[] {
  const share = Math.floor(spare / Math.max(1, kinds.filter(kind => kind === 'text').length))
  return widths.map((width, i) => (kinds[i] === 'text' ? width + share : width))
}

const layouts = new WeakMap<TableRows, { available: number; scale: number; layout: TableLayout }>()

/** `scale` is that of the text. */
export function tableLayout(rows: TableRows, available: number, scale: number): TableLayout {
  const known = layouts.get(rows)
  if (known?.available === available && known.scale === scale) return known.layout
  const { widths, kinds } = computeTableColumnWidths(rows, available / scale)
  const layout = { widths: widths.map(width => Math.floor(width * scale)), kinds }
  layouts.set(rows, { available, scale, layout })
  return layout
}

/** What a table has room for before it is measured; 0 when that can't be told. */
export function initialTableWidth(): number {
  const { width } = Dimensions.get('window')
  return width > 0 && Number.isFinite(width) ? Math.max(0, Math.round(width - 2 * sizes.screenPadding)) : 0
}
