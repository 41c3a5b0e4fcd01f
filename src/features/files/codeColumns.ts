// How much room a line of code takes, in characters of a typewriter face.

/** As browsers and phones set it at most. */
const TAB = 8

export function codeColumns(text: string): number {
  let columns = 0
  for (const character of text) columns += widthAt(columns, character)
  return columns
}

/** How many lines it takes when it wraps: exact for most code, nearly so for what has a face of its own. */
export function wrappedLines(text: string, room: number): number {
  if (text.length <= room && !MAY_BE_WIDER.test(text)) return 1
  let lines = 1
  let columns = 0
  /** Where the word began that goes to the next line as a whole. */
  let word = 0
  for (const character of text) {
    const width = character >= WIDE ? SQUARE : widthAt(columns, character)
    const end = columns + width
    const isBlank = character === ' ' || character === '\t'
    // Blanks hang over the edge.
    if (end > room && !isBlank) {
      lines++
      columns = width + (word > 0 ? columns - word : 0)
      word = 0
    } else columns = end
    if (isBlank || character === '-' || character >= WIDE) word = columns
  }
  return lines
}

const WIDE = '\u1100'
/** As wide as the letters are high, for which a page has to reckon with two. */
const SQUARE = 1.66
const MAY_BE_WIDER = /[\t\u1100-\uffff]/

function widthAt(column: number, character: string): number {
  if (character === '\t') return TAB - (column % TAB)
  return character >= WIDE ? 2 : 1
}
