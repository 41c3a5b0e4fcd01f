// A workbook's sheets as the texts of their cells.
import { normalizeGrid } from '@tarn/shared/delimitedText'
import { partOf, relationsOf } from './office.ts'
import type { Element } from './xml.ts'
import type { Archive } from './zip.ts'

export const MOST_ROWS = 500
const MOST_COLUMNS = 200
const WORKBOOK = 'xl/workbook.xml'

export function readWorkbook(archive: Archive) {
  const listed = partOf(archive, WORKBOOK)?.first('workbook', 'sheets')?.all('sheet')
  if (!listed) throw new Error('This isn’t a spreadsheet.')
  const parts = new Map(relationsOf(archive, WORKBOOK).map(({ id, part }) => [id, part]))
  const strings = [...(partOf(archive, 'xl/sharedStrings.xml')?.first('sst')?.all('si') ?? [])].map(richText)
  const formats = dateFormats(archive)
  const sheets = listed.map(({ attributes }) => {
    const part = partOf(archive, parts.get(attributes['r:id'] ?? '') ?? '')
    const all = (part?.first('worksheet', 'sheetData')?.all('row') ?? []).map(row =>
      cellsOf(row, strings, formats),
    )
    const { headers, rows } = normalizeGrid(all)
    return { name: attributes.name ?? '', headers, rows: rows.slice(0, MOST_ROWS), totalRows: rows.length }
  })
  return { kind: 'excel', sheets }
}

/** A text may consist of parts that look different; how it is pronounced stands beside them. */
const richText = (item: Element): string =>
  [...item.all('t'), ...item.all('r').flatMap(run => run.all('t'))].map(({ text }) => text).join('')

type DateFormat = 'date' | 'time' | 'both' | null

function cellsOf(row: Element, strings: readonly string[], formats: readonly DateFormat[]): string[] {
  const cells: string[] = []
  for (const cell of row.all('c')) {
    const column = columnOf(cell.attributes.r ?? '') ?? cells.length
    if (column < MOST_COLUMNS) cells[column] = cellText(cell, strings, formats)
  }
  return Array.from(cells, text => text ?? '')
}

/** "AB12" stands in column 27. */
function columnOf(reference: string): number | null {
  const letters = /^[A-Z]{1,3}/.exec(reference)?.[0]
  if (!letters) return null
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

function cellText(cell: Element, strings: readonly string[], formats: readonly DateFormat[]): string {
  const value = cell.first('v')?.text ?? ''
  switch (cell.attributes.t) {
    case 's':
      return strings[Number(value)] ?? ''
    case 'inlineStr': {
      const text = cell.first('is')
      return text ? richText(text) : ''
    }
    case 'b':
      return value === '1' ? 'TRUE' : 'FALSE'
    case 'str':
    case 'e':
      return value
  }
  const format = formats[Number(cell.attributes.s ?? 0)]
  if (value === '') return ''
  // Sums carry the traces of binary fractions.
  return format ? dateText(Number(value), format) : String(Number(Number(value).toPrecision(15)))
}

const DAY_MS = 86_400_000
/** Day 0 of a workbook; it believes that 1900 was a leap year, so this is right from March of that year on. */
const FIRST_DAY = Date.UTC(1899, 11, 30)

function dateText(days: number, format: Exclude<DateFormat, null>): string {
  const time = new Date(FIRST_DAY + Math.round(days * DAY_MS))
  if (Number.isNaN(time.getTime())) return String(days)
  const text = time.toISOString()
  const clock = text.slice(11, 16)
  if (format === 'time') return clock
  return format === 'date' ? text.slice(0, 10) : `${text.slice(0, 10)} ${clock}`
}

/** For each cell style, whether its numbers are days. */
function dateFormats(archive: Archive): DateFormat[] {
  const styles = partOf(archive, 'xl/styles.xml')?.first('styleSheet')
  const own = new Map(
    (styles?.first('numFmts')?.all('numFmt') ?? []).map(({ attributes }) => [
      Number(attributes.numFmtId),
      attributes.formatCode ?? '',
    ]),
  )
  return (styles?.first('cellXfs')?.all('xf') ?? []).map(({ attributes }) => {
    const id = Number(attributes.numFmtId ?? 0)
    if (id >= 14 && id <= 17) return 'date'
    if ((id >= 18 && id <= 21) || (id >= 45 && id <= 47)) return 'time'
    if (id === 22) return 'both'
    // Texts in quotes and colours in brackets may hold any letter.
    const code = (own.get(id) ?? '').replace(/"[^"]*"|\[[^\]]*\]|\\./g, '').toLowerCase()
    const hasDay = /[yd]/.test(code)
    const hasHour = /[hs]/.test(code)
    return hasDay ? (hasHour ? 'both' : 'date') : hasHour ? 'time' : null
  })
}
