// Generic types as diagrams write them, "List~int~", since angle brackets mean something else there.

/** "List~int~" as "List<int>". */
export function genericTypeText(textWithTildes: string): string {
  // "~5 to ~10" names no type.
  if (!textWithTildes.includes('~') || !/\S~/.test(textWithTildes)) return textWithTildes
  const known = convertNestedTypes(textWithTildes)
  if (known !== undefined) return known
  const written = textWithTildes.split(',')
  const pieces: string[] = []
  for (let at = 0; at < written.length; at++) {
    const [piece, next] = [written[at]!, written[at + 1]]
    // The comma of "Map~K,V~" belongs to the type.
    const isOneType = next !== undefined && countTildes(piece) === 1 && countTildes(next) === 1
    pieces.push(pairTildes(isOneType ? `${piece},${next}` : piece))
    if (isOneType) at++
  }
  return pieces.join(',')
}

const countTildes = (text: string) => text.split('~').length - 1

/** A tilde before one of these, or at the end, closes a type. */
const CHAR_AFTER_TYPE = /[\s~,)[\]|&;:?=.*]/

/** Where each tilde shows whether it opens or closes a type. A type of three others keeps its tildes. Else nothing. */
function convertNestedTypes(text: string): string | undefined {
  const parts = text.split('~')
  const openTypes: { at: number; commas: number }[] = []
  const marks: string[] = ['']
  for (let at = 1; at < parts.length; at++) {
    const part = parts[at]!
    const isOpening = part !== '' && !CHAR_AFTER_TYPE.test(part[0]!)
    marks.push('~')
    if (isOpening) openTypes.push({ at, commas: 0 })
    else {
      const type = openTypes.pop()
      if (!type) return undefined
      if (type.commas < 2) [marks[type.at], marks[at]] = ['<', '>']
    }
    const outerType = openTypes.at(-1)
    if (outerType) outerType.commas += part.split(',').length - 1
  }
  return openTypes.length === 0 ? parts.map((part, at) => marks[at]! + part).join('') : undefined
}

/** Pairs the tildes from the outside in. One that is left over stays. */
function pairTildes(piece: string): string {
  const parts = piece.split('~')
  const count = parts.length - 1
  if (count < 2) return piece
  const first = count % 2 === 1 && piece.startsWith('~') ? 1 : 0
  const rest = count - first
  const written = parts.map((part, index) => {
    const mark = index - 1 - first
    if (index === 0) return part
    if (mark < 0 || (rest % 2 === 1 && mark === (rest - 1) / 2)) return `~${part}`
    return `${mark < rest / 2 ? '<' : '>'}${part}`
  })
  return written.join('')
}
