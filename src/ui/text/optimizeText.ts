// Some texts take browsers the square of their length to lay out, up to minutes for a hundred thousand characters.

/** No script sets more marks over one letter. */
const MAX_MARKS = 16
const POSSIBLE_EXCESS_MARKS = new RegExp(`[^\\0-\\u02ff]{${MAX_MARKS + 1}}`)
const EXCESS_MARKS = new RegExp(
  `([\\p{M}\\p{Emoji_Modifier}]{${MAX_MARKS}})[\\p{M}\\p{Emoji_Modifier}]+`,
  'gu',
)

/** Hebrew or Arabic in one long piece is laid out whole for each of its lines. Where pieces meet, nothing shows. */
const PIECES = /.{1,1000}\s|.{1,1000}/gsu
const PIECE_LENGTH = 1000
/** Whatever it holds, a short text is quick. */
const ALWAYS_FAST_LENGTH = 200

function limitMarks(text: string): string {
  return text.length > ALWAYS_FAST_LENGTH && POSSIBLE_EXCESS_MARKS.test(text)
    ? text.replace(EXCESS_MARKS, '$1')
    : text
}

/** The text as a child of a view, drawn in about the time that plain letters take. */
export function splitTextForFastRendering(text: string): string | string[] {
  const limited = limitMarks(text)
  return limited.length > PIECE_LENGTH ? (limited.match(PIECES) ?? limited) : limited
}

/** Letters that are joined, piled up or written from right to left take ten times as long as others, and more. */
const SLOW_CHARACTERS = /\p{M}|[\u0590-\u1dff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/gu
/** Whatever it holds, a text of this length is laid out in a moment. */
export const MAX_TEXT_PORTION_CHARACTERS = 10_000

/** Looked for from the begin of each word only: every letter asks for it. */
const ENDLESS_WORD = new RegExp(`(?<!\\S)\\S{${PIECE_LENGTH + 1},}`, 'g')
/** So many in a thousand take no time, as the hearts in a Chinese letter. */
const MAX_SLOW_PER_PIECE = 100

/** For fields, whose text is one piece: a word of so many letters, which nobody writes, has line ends in it. */
export function breakLongWordsForEditing(text: string): string {
  const limited = limitMarks(text)
  if (limited.length <= MAX_TEXT_PORTION_CHARACTERS) return limited
  return limited.replace(ENDLESS_WORD, word => {
    const pieces = word.match(PIECES) ?? []
    const isSlow = (piece: string) => (piece.match(SLOW_CHARACTERS)?.length ?? 0) > MAX_SLOW_PER_PIECE
    return pieces.map((piece, i) => (i > 0 && isSlow(pieces[i - 1]!) ? `\n${piece}` : piece)).join('')
  })
}

/** So much of a text as is drawn at once; the same text, where that is all of it. */
export function firstTextPortions(text: string, portionCount: number): string {
  let budget = 10 * MAX_TEXT_PORTION_CHARACTERS * portionCount
  if (10 * text.length <= budget) return text
  for (const { 0: piece, index } of text.matchAll(PIECES)) {
    budget -= piece.length + 9 * (piece.match(SLOW_CHARACTERS)?.length ?? 0)
    if (budget < 0) return text.slice(0, index)
  }
  return text
}
