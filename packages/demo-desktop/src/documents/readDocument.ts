// What phones are shown of a document that they can't read themselves.
import path from 'node:path'
import { parseDelimitedGrid } from '@tarn/shared/delimitedText'
import { Refusal } from '../service/refusal.ts'
import { readSlides } from './slides.ts'
import { readWord } from './word.ts'
import { readWorkbook } from './workbook.ts'
import { openZip } from './zip.ts'

const MOST_TABLE_ROWS = 5000

const readers = new Map<string, (bytes: Buffer) => object>([
  ['.docx', bytes => readWord(openZip(bytes))],
  ['.xlsx', bytes => readWorkbook(openZip(bytes))],
  ['.xlsm', bytes => readWorkbook(openZip(bytes))],
  ['.pptx', bytes => readSlides(openZip(bytes))],
  ['.csv', readTable],
  ['.tsv', readTable],
])

/**
 * Called through the map above, which works because function declarations are hoisted. A file with
 * 6000 rows returns 5000 of them and a `totalRows` of 6000.
 */
function readTable(bytes: Buffer) {
  const { headers, rows } = parseDelimitedGrid(bytes.toString('utf8'))
  return { kind: 'csv', headers, rows: rows.slice(0, MOST_TABLE_ROWS), totalRows: rows.length }
}

export function readDocument(name: string, bytes: Buffer): object {
  const read = readers.get(path.extname(name).toLowerCase())
  // Status 415 means that no reader exists for the extension, and 422 below that the reader failed
  // on this content.
  if (!read) throw new Refusal(`${name} can't be read.`, { status: 415 })
  try {
    // The readers are synchronous, so this `try` catches all their errors. A reader that returned
    // a promise would need an `await` here.
    return read(bytes)
  } catch (error) {
    throw new Refusal(`${name} can't be read: ${error instanceof Error ? error.message : error}`, {
      status: 422,
    })
  }
}
