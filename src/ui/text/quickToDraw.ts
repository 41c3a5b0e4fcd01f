// Some texts take browsers the square of their length to lay out, up to minutes for a hundred thousand characters.

/** No script sets more marks over one letter. */
const MOST_MARKS = 16
const MAY_BE_PILED = new RegExp(`[^\\0-\\u02ff]{${MOST_MARKS + 1}}`)
const PILED = new RegExp(`([\\p{M}\\p{Emoji_Modifier}]{${MOST_MARKS}})[\\p{M}\\p{Emoji_Modifier}]+`, 'gu')

/** Hebrew or Arabic in one long piece is laid out whole for each of its lines. Where pieces meet, nothing shows. */
const PIECES = /.{1,1000}\s|.{1,1000}/gsu
const LONG = 1000
/** Whatever it holds, a short text is quick. */
const SHORT = 200

function withoutPiles(text: string): string {
  return text.length > SHORT && MAY_BE_PILED.test(text) ? text.replace(PILED, '$1') : text
}

/** The text as a child of a view, drawn in about the time that plain letters take. */
export function quickToDraw(text: string): string | string[] {
  const written = withoutPiles(text)
  return written.length > LONG ? (written.match(PIECES) ?? written) : written
}

/** Letters that are joined, piled up or written from right to left take ten times as long as others, and more. */
const DEAR = /\p{M}|[\u0590-\u1dff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/gu
/** Whatever it holds, a text of this length is laid out in a moment. */
export const PORTION = 10_000

/** Looked for from the begin of each word only: every letter asks for it. */
const ENDLESS_WORD = new RegExp(`(?<!\\S)\\S{${LONG + 1},}`, 'g')
/** So many in a thousand take no time, as the hearts in a Chinese letter. */
const FEW = 100

/** For fields, whose text is one piece: a word of so many letters, which nobody writes, has line ends in it. */
export function quickToEdit(text: string): string {
  const written = withoutPiles(text)
  if (written.length <= PORTION) return written
  return written.replace(ENDLESS_WORD, word => {
    const pieces = word.match(PIECES) ?? []
    const isDear = (piece: string) => (piece.match(DEAR)?.length ?? 0) > FEW
    return pieces.map((piece, i) => (i > 0 && isDear(pieces[i - 1]!) ? `\n${piece}` : piece)).join('')
  })
}

/** So much of a text as is drawn at once; the same text, where that is all of it. */
export function portionOf(text: string, portions: number): string {
  let room = 10 * PORTION * portions
  if (10 * text.length <= room) return text
  for (const { 0: piece, index } of text.matchAll(PIECES)) {
    room -= piece.length + 9 * (piece.match(DEAR)?.length ?? 0)
    if (room < 0) return text.slice(0, index)
  }
  return text
}
