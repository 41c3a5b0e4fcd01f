// Parses tables in text form, with commas, semicolons or tabs between the cells.

export interface Grid {
  headers: string[]
  rows: string[][]
}

/** Some programs declare the delimiter in an extra first line, such as "sep=;". */
const SEPARATOR_LINE = /^sep=(\t|[^\w\s"])(\r?\n|$)/i
/** The first row. Its quoted cells may contain line breaks. */
const HEADER_ROW = /^(?:(?:^|[,;\t])"[^"]*(?:""[^"]*)*"|[,;\t]|[^,;\t\r\n]+)*/

/**
 * Parses a table. Unless an extra first line declares the delimiter, it is detected from the header: a tab if there is
 * one, a semicolon if there are more semicolons than commas, otherwise a comma. If there are more lines, semicolons
 * only count if these contain some, too.
 */
export function parseDelimitedGrid(csvOrTsv: string): Grid {
  // Remove blank lines at the start, but no tabs: the first cell of the header may be empty.
  const body = csvOrTsv.replace(/^\uFEFF?(?:[^\S\r\n]*\r?\n)*/, '').trimEnd()
  const [line, declaredDelimiter] = SEPARATOR_LINE.exec(body) ?? []
  if (line !== undefined && declaredDelimiter)
    return normalizeGrid(parseDelimitedText(body.slice(line.length), declaredDelimiter))
  const [first = ''] = HEADER_ROW.exec(body) ?? []
  const unquotedHeader = first.replace(/"[^"]*"|\([^()]*\)/g, '')
  // A comma or semicolon before a space usually belongs to a name, as in "Wind, knots". First count the delimiters
  // without these, then with them.
  const hasSemicolons = [unquotedHeader.replace(/[,;] /g, ''), unquotedHeader].some(
    line => line.split(';').length > line.split(',').length,
  )
  const otherLines = body.slice(first.length)
  const delimiter = first.includes('\t') ? '\t' : hasSemicolons && /^$|;/.test(otherLines) ? ';' : ','
  return normalizeGrid(parseDelimitedText(body, delimiter))
}

/**
 * Splits the text into rows of cells. Quotes enclose a cell only if they are at its start. An unclosed quote extends to
 * the end of the text. `delimiter` is a single character.
 */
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
  // Copy everything up to the next delimiter at once, because long files have millions of characters but few
  // delimiters.
  const cellEndPattern = new RegExp(`[\\${delimiter}\\r\\n]`, 'g')
  while (at < text.length) {
    if (text[at] === '"' && field === '') at = readQuoted(at + 1)
    cellEndPattern.lastIndex = at
    const cellEnd = cellEndPattern.exec(text)
    if (!cellEnd) {
      field += text.slice(at)
      break
    }
    field += text.slice(at, cellEnd.index)
    at = cellEnd.index + 1
    if (cellEnd[0] === delimiter) endField()
    else {
      endRow()
      if (cellEnd[0] === '\r' && text[at] === '\n') at++
    }
  }
  if (field !== '' || row.length > 0) endRow()
  return rows

  /** Reads a quoted text, and returns the position after its closing quote. */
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
 * Removes blank rows, uses the first row as header, and makes all rows equally long. In very large tables, only the
 * header is extended, because the empty cells could fill the memory.
 */
export function normalizeGrid(rowsOfAnyLength: readonly (readonly string[])[]): Grid {
  const [header = [], ...rows] = rowsOfAnyLength.filter(row => row.some(cell => cell.trim() !== ''))
  const width = rows.reduce((max, row) => Math.max(max, row.length), header.length)
  return { headers: padRow(header, width), rows: filledRows(rows, width) }
}

/** Maximum number of cells in a table, including the empty cells that are added. Larger tables aren't padded. */
export const MOST_FILLED_CELLS = 1_000_000

export function filledRows(rowsToPad: readonly (readonly string[])[], columnCount: number): string[][] {
  return rowsToPad.map(row =>
    padRow(row, rowsToPad.length * columnCount > MOST_FILLED_CELLS ? 0 : columnCount),
  )
}

const padRow = (row: readonly string[], width: number): string[] =>
  row.length >= width ? [...row] : [...row, ...Array<string>(width - row.length).fill('')]
