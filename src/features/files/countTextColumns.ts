// How much room a line of code takes, in characters of a typewriter face.

/** As browsers and phones set it at most. */
const TAB_WIDTH = 8

export function countTextColumns(text: string): number {
  let columns = 0
  for (const character of text) columns += charWidth(columns, character)
  return columns
}

/** How many lines it takes when it wraps: exact for most code, nearly so for what has a face of its own. */
export function countWrappedLines(text: string, maxColumns: number): number {
  if (text.length <= maxColumns && !TAB_OR_WIDE_CHAR.test(text)) return 1
  let lines = 1
  let columns = 0
  /** Where the word began that goes to the next line as a whole. */
  let wordStart = 0
  for (const character of text) {
    const width = character >= FIRST_WIDE_CHAR ? SQUARE_CHAR_WIDTH : charWidth(columns, character)
    const end = columns + width
    const isBlank = character === ' ' || character === '\t'
    // Blanks hang over the edge.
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
/** As wide as the letters are high, for which a page has to reckon with two. */
const SQUARE_CHAR_WIDTH = 1.66
const TAB_OR_WIDE_CHAR = /[\t\u1100-\uffff]/

function charWidth(column: number, character: string): number {
  if (character === '\t') return TAB_WIDTH - (column % TAB_WIDTH)
  return character >= FIRST_WIDE_CHAR ? 2 : 1
}
