// Measures code in columns, which are as wide as a character of a monospace font.

/** The largest tab width that browsers and phones use. */
const TAB_WIDTH = 8

export function countMonospaceColumns(text: string): number {
  let columns = 0
  for (const character of text) columns += charWidth(columns, character)
  return columns
}

/**
 * Returns how many lines the text takes when it wraps. Exact for most code, and nearly exact for characters that come
 * from another font.
 */
export function countWrappedLines(text: string, maxColumns: number): number {
  if (text.length <= maxColumns && !TAB_OR_WIDE_CHAR.test(text)) return 1
  let lines = 1
  let columns = 0
  /**
   * The column at which the current word starts. If the word doesn't fit, all of it moves to the next line. At the
   * start of a line, it is split instead.
   */
  let wordStart = 0
  for (const character of text) {
    const width = character >= FIRST_WIDE_CHAR ? SQUARE_CHAR_WIDTH : charWidth(columns, character)
    const end = columns + width
    const isBlank = character === ' ' || character === '\t'
    // A space that doesn't fit at the end of a line doesn't start a new line.
    if (end > maxColumns && !isBlank) {
      lines++
      columns = width + (wordStart > 0 ? columns - wordStart : 0)
      wordStart = 0
    } else columns = end
    if (isBlank || character === '-' || character >= FIRST_WIDE_CHAR) wordStart = columns
  }
  return lines
}

const FIRST_WIDE_CHAR = '\u1100'
/**
 * Actual width of square characters, such as Chinese ones, in columns. `charWidth` returns 2 for them instead, so that
 * a page is never too narrow for its code.
 */
const SQUARE_CHAR_WIDTH = 1.66
const TAB_OR_WIDE_CHAR = /[\t\u1100-\uffff]/

function charWidth(column: number, character: string): number {
  if (character === '\t') return TAB_WIDTH - (column % TAB_WIDTH)
  return character >= FIRST_WIDE_CHAR ? 2 : 1
}
