// Converts the tildes of generic types to angle brackets. Diagrams write tildes, because angle brackets have another
// meaning there.

/** Converts "List~int~" to "List<int>". */
export function genericTypeText(tildeNotation: string): string {
  // In texts such as "~5 to ~10", no tilde can close a type.
  if (!tildeNotation.includes('~') || !/\S~/.test(tildeNotation)) return tildeNotation
  const converted = convertNestedTypes(tildeNotation)
  if (converted !== undefined) return converted
  const parts = tildeNotation.split(',')
  const pieces: string[] = []
  for (let at = 0; at < parts.length; at++) {
    const [piece, next] = [parts[at]!, parts[at + 1]]
    // In "Map~K,V~", the comma is part of the type.
    const isOneType = next !== undefined && countTildes(piece) === 1 && countTildes(next) === 1
    pieces.push(pairTildes(isOneType ? `${piece},${next}` : piece))
    if (isOneType) at++
  }
  return pieces.join(',')
}

const countTildes = (text: string) => text.split('~').length - 1

/** A tilde before one of these characters, or at the end of the text, closes a type. */
const CHAR_AFTER_TYPE = /[\s~,)[\]|&;:?=.*]/

/**
 * Converts a text in which each tilde clearly opens or closes a type, or returns undefined. Types with more than two
 * parameters keep their tildes.
 */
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

/** Replaces tildes by angle brackets in pairs, from the outside in. A tilde without a partner is kept. */
function pairTildes(piece: string): string {
  const parts = piece.split('~')
  const count = parts.length - 1
  if (count < 2) return piece
  const first = count % 2 === 1 && piece.startsWith('~') ? 1 : 0
  const rest = count - first
  const converted = parts.map((part, index) => {
    const mark = index - 1 - first
    if (index === 0) return part
    if (mark < 0 || (rest % 2 === 1 && mark === (rest - 1) / 2)) return `~${part}`
    return `${mark < rest / 2 ? '<' : '>'}${part}`
  })
  return converted.join('')
}
