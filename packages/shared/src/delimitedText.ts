// Tables written as text, with commas, semicolons or tabs between their cells.

export interface Grid {
  headers: string[]
  rows: string[][]
}

/** Some programs write what stands between the cells into a line of its own, before all others. */
const SEPARATOR_LINE = /^sep=(\t|[^\w\s"])(\r?\n|$)/i

/** The first line decides. Where commas stand in words and numbers, semicolons stand between cells, in every line. */
export function parseDelimitedGrid(text: string): Grid {
  // A first cell may be empty: only lines before it are, not tabs.
  const body = text.replace(/^\uFEFF?(?:[^\S\r\n]*\r?\n)*/, '').trimEnd()
  const [line, declaredDelimiter] = SEPARATOR_LINE.exec(body) ?? []
  if (line !== undefined && declaredDelimiter)
    return normalizeGrid(parseDelimitedText(body.slice(line.length), declaredDelimiter))
  const [first = ''] = body.split(/\r?\n/, 1)
  const unquotedHeader = first.replace(/"[^"]*"|\([^()]*\)/g, '')
  // Marks before a blank are mostly those of a name, as in "Wind, knots".
  const hasSemicolons = [unquotedHeader.replace(/[,;] /g, ''), unquotedHeader].some(
    line => line.split(';').length > line.split(',').length,
  )
  const others = body.slice(first.length)
  const delimiter = first.includes('\t') ? '\t' : hasSemicolons && /^$|;/.test(others) ? ';' : ','
  return normalizeGrid(parseDelimitedText(body, delimiter))
}

/** Quotes enclose a cell only when they begin it; an unclosed one runs to the end. `delimiter` is one sign. */
export function parseDelimitedText(text: string, delimiter: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let at = 0
  let field = ''
  const endField = () => {
    row.push(field.trim())
    field = ''
  }
  const endRow = () => {
    endField()
    rows.push(row)
    row = []
  }
  // Plain stretches are taken whole: long files have millions of characters and few marks.
  const marks = new RegExp(`[\\${delimiter}\\r\\n]`, 'g')
  while (at < text.length) {
    if (text[at] === '"' && field === '') at = readQuoted(at + 1)
    marks.lastIndex = at
    const mark = marks.exec(text)
    if (!mark) {
      field += text.slice(at)
      break
    }
    field += text.slice(at, mark.index)
    at = mark.index + 1
    if (mark[0] === delimiter) endField()
    else {
      endRow()
      if (mark[0] === '\r' && text[at] === '\n') at++
    }
  }
  if (field !== '' || row.length > 0) endRow()
  return rows

  /** Reads up to behind the closing quote. */
  function readQuoted(from: number): number {
    for (;;) {
      const quote = text.indexOf('"', from)
      if (quote < 0) {
        field += text.slice(from)
        return text.length
      }
      field += text.slice(from, quote)
      if (text[quote + 1] !== '"') return quote + 1
      field += '"'
      from = quote + 2
    }
  }
}

/**
 * Without blank rows, all equally long; the first one is the header. Of a table whose empty cells would fill the memory
 * only the header is filled up.
 */
export function normalizeGrid(rawRows: readonly (readonly string[])[]): Grid {
  const [header = [], ...rows] = rawRows.filter(row => row.some(cell => cell.trim() !== ''))
  const width = rows.reduce((most, row) => Math.max(most, row.length), header.length)
  return { headers: padRow(header, width), rows: filledRows(rows, width) }
}

/** More cells than these a table has only when they stand in its text. */
export const MOST_FILLED_CELLS = 1_000_000

export function filledRows(rows: readonly (readonly string[])[], columnCount: number): string[][] {
  return rows.map(row => padRow(row, rows.length * columnCount > MOST_FILLED_CELLS ? 0 : columnCount))
}

const padRow = (row: readonly string[], width: number): string[] =>
  row.length >= width ? [...row] : [...row, ...Array<string>(width - row.length).fill('')]
