// Reads the sheets of a workbook as tables of text.
import { normalizeGrid } from '@tarn/shared/delimitedText'
import { readOfficePartRelationships, readOfficeXmlPart } from './office.ts'
import type { XmlElement } from './xml.ts'
import type { ReadZipEntry } from './zip.ts'

export const MAX_SHEET_ROWS = 500
const MAX_COLUMNS = 200
const WORKBOOK_PART = 'xl/workbook.xml'

export function readWorkbook(archive: ReadZipEntry) {
  const sheetElements = readOfficeXmlPart(archive, WORKBOOK_PART)
    ?.findChildByPath('workbook', 'sheets')
    ?.childrenNamed('sheet')
  if (!sheetElements) throw new Error('This isn’t a spreadsheet.')
  const parts = new Map(readOfficePartRelationships(archive, WORKBOOK_PART).map(({ id, part }) => [id, part]))
  const strings = [
    ...(readOfficeXmlPart(archive, 'xl/sharedStrings.xml')?.findChildByPath('sst')?.childrenNamed('si') ??
      []),
  ].map(plainText)
  const formats = dateFormatsByStyle(archive)
  const sheets = sheetElements.map(({ attributes }) => {
    const part = readOfficeXmlPart(archive, parts.get(attributes['r:id'] ?? '') ?? '')
    const grid = (part?.findChildByPath('worksheet', 'sheetData')?.childrenNamed('row') ?? []).map(row =>
      rowTexts(row, strings, formats),
    )
    const { headers, rows } = normalizeGrid(grid)
    return {
      name: attributes.name ?? '',
      headers,
      rows: rows.slice(0, MAX_SHEET_ROWS),
      totalRows: rows.length,
    }
  })
  return { kind: 'excel', sheets }
}

/** Returns a text without its formatting, and without the pronunciation hints that some files contain. */
const plainText = (item: XmlElement): string =>
  [...item.childrenNamed('t'), ...item.childrenNamed('r').flatMap(run => run.childrenNamed('t'))]
    .map(({ text }) => text)
    .join('')

/** A duration can have more than 24 hours. */
type DateFormat = 'date' | 'time' | 'both' | 'duration' | null

function rowTexts(row: XmlElement, strings: readonly string[], formats: readonly DateFormat[]): string[] {
  const cells: string[] = []
  for (const cell of row.childrenNamed('c')) {
    const column = columnIndex(cell.attributes.r ?? '') ?? cells.length
    if (column < MAX_COLUMNS) cells[column] = cellText(cell, strings, formats)
  }
  return Array.from(cells, text => text ?? '')
}

/** Converts a cell reference to a column index that starts at 0: "AB12" is in column 27. */
function columnIndex(reference: string): number | null {
  const letters = /^[A-Z]{1,3}/.exec(reference)?.[0]
  if (!letters) return null
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

function cellText(cell: XmlElement, strings: readonly string[], formats: readonly DateFormat[]): string {
  const value = cell.findChildByPath('v')?.text ?? ''
  switch (cell.attributes.t) {
    case 's':
      return strings[Number(value)] ?? ''
    case 'inlineStr': {
      const stringElement = cell.findChildByPath('is')
      return stringElement ? plainText(stringElement) : ''
    }
    case 'b':
      return value === '1' ? 'TRUE' : 'FALSE'
    case 'str':
    case 'e':
      return value
  }
  const format = formats[Number(cell.attributes.s ?? 0)]
  if (value === '') return ''
  // Round to 15 digits, because sums contain floating-point errors.
  return format ? formatDate(Number(value), format) : String(Number(Number(value).toPrecision(15)))
}

const DAY_MS = 86_400_000
/**
 * The date that workbooks store as 0. Dates before March 1900 are wrong by a day, because office programs treat 1900 as
 * a leap year.
 */
const DAY_ZERO = Date.UTC(1899, 11, 30)

function formatDate(days: number, format: Exclude<DateFormat, null>): string {
  if (format === 'duration') {
    const minutes = Math.floor(Math.round(days * 86_400) / 60)
    return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
  }
  const date = new Date(DAY_ZERO + Math.round(days * DAY_MS))
  if (Number.isNaN(date.getTime())) return String(days)
  const text = date.toISOString()
  const timeOfDay = text.slice(11, 16)
  if (format === 'time') return timeOfDay
  return format === 'date' ? text.slice(0, 10) : `${text.slice(0, 10)} ${timeOfDay}`
}

/**
 * Returns the date format of each cell style, in the order of the styles. Null means that cells with this style don't
 * contain dates.
 */
function dateFormatsByStyle(archive: ReadZipEntry): DateFormat[] {
  const styles = readOfficeXmlPart(archive, 'xl/styles.xml')?.findChildByPath('styleSheet')
  const customFormats = new Map(
    (styles?.findChildByPath('numFmts')?.childrenNamed('numFmt') ?? []).map(({ attributes }) => [
      Number(attributes.numFmtId),
      attributes.formatCode ?? '',
    ]),
  )
  return (styles?.findChildByPath('cellXfs')?.childrenNamed('xf') ?? []).map(({ attributes }) => {
    const id = Number(attributes.numFmtId ?? 0)
    if (id === 46 || /\[h+\]/i.test(customFormats.get(id) ?? '')) return 'duration'
    // Formats with these ids are built in, so the file doesn't contain their codes.
    if (id >= 14 && id <= 17) return 'date'
    if ((id >= 18 && id <= 21) || (id >= 45 && id <= 47)) return 'time'
    if (id === 22) return 'both'
    // Ignore quoted text and colors in brackets: the "d" in "[Red]" doesn't stand for a day.
    const code = (customFormats.get(id) ?? '').replace(/"[^"]*"|\[[^\]]*\]|\\./g, '').toLowerCase()
    // Ignore "m", which can stand for months or minutes.
    const hasDay = /[yd]/.test(code)
    const hasHour = /[hs]/.test(code)
    return hasDay ? (hasHour ? 'both' : 'date') : hasHour ? 'time' : null
  })
}
