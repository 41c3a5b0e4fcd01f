// Extracts the content of documents that phones can't read themselves.
import path from 'node:path'
import { parseDelimitedGrid } from '@tarn/shared/delimitedText'
import { RequestError } from '../service/requestError.ts'
import { readPresentationSlides } from './slides.ts'
import { readWordDocument } from './word.ts'
import { readWorkbook } from './workbook.ts'
import { openZipArchive } from './zip.ts'

/**
 * Limits only the rows that are returned. The whole file is still parsed, because `totalRows`
 * needs the complete count.
 */
const MAX_TABLE_ROWS = 5000

/**
 * Keys are in lower case and include the dot, as the lookup in `extractDocumentContent` expects.
 */
const readersByExtension = new Map<string, (bytes: Buffer) => object>([
  ['.docx', bytes => readWordDocument(openZipArchive(bytes))],
  ['.xlsx', bytes => readWorkbook(openZipArchive(bytes))],
  ['.xlsm', bytes => readWorkbook(openZipArchive(bytes))],
  ['.pptx', bytes => readPresentationSlides(openZipArchive(bytes))],
  ['.csv', readTable],
  ['.tsv', readTable],
])

function readTable(bytes: Buffer) {
  const { headers, rows } = parseDelimitedGrid(bytes.toString('utf8'))
  return { kind: 'csv', headers, rows: rows.slice(0, MAX_TABLE_ROWS), totalRows: rows.length }
}

export function extractDocumentContent(fileName: string, bytes: Buffer): object {
  // "Plan.DOCX" finds the reader for ".docx". A file named just ".docx" has no extension by the
  // rules of `path.extname` and is refused.
  const readDocument = readersByExtension.get(path.extname(fileName).toLowerCase())
  if (!readDocument) throw new RequestError(`${fileName} can't be read.`, { status: 415 })
  try {
    return readDocument(bytes)
  } catch (error) {
    // Wraps whatever a reader throws, because `documentThread.ts` passes on only a `RequestError`.
    // Any other error would end the thread and be reported as a file that is too large.
    throw new RequestError(`${fileName} can't be read: ${error instanceof Error ? error.message : error}`, {
      status: 422,
    })
  }
}
