// How wide a line of code is, in characters of a typewriter face.

/** As browsers and phones set it at most. */
const TAB = 8

export function codeColumns(text: string): number {
  let columns = 0
  for (const character of text) {
    if (character === '\t') columns += TAB - (columns % TAB)
    else columns += character >= '\u1100' ? 2 : 1
  }
  return columns
}
