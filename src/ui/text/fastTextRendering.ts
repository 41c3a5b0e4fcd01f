// Makes texts fast to lay out. With some characters, layout time in browsers grows with the square of the text's
// length, up to minutes for 100,000 characters.

/** Maximum number of marks, such as accents, on one letter. No script uses more. */
const MAX_MARKS = 16
/** A fast first check. All marks are above U+02FF, so most texts need no further check. */
const POSSIBLE_EXCESS_MARKS = new RegExp(`[^\\0-\\u02ff]{${MAX_MARKS + 1}}`)
const EXCESS_MARKS = new RegExp(
  `([\\p{M}\\p{Emoji_Modifier}]{${MAX_MARKS}})[\\p{M}\\p{Emoji_Modifier}]+`,
  'gu',
)

/**
 * Matches pieces of about 1000 characters, which end at a space if possible. Browsers lay out a long piece of Hebrew or
 * Arabic again for each of its lines, so short pieces are much faster.
 */
const PIECES = /.{1,1000}\s|.{1,1000}/gsu
const PIECE_LENGTH = 1000
/** Shorter texts are always fast, so their marks aren't limited. */
const ALWAYS_FAST_LENGTH = 200

function limitMarks(text: string): string {
  return text.length > ALWAYS_FAST_LENGTH && POSSIBLE_EXCESS_MARKS.test(text)
    ? text.replace(EXCESS_MARKS, '$1')
    : text
}

/** Returns the text as children for a text view, in a form that is fast to render. */
export function splitTextForFastRendering(text: string): string | string[] {
  const limited = limitMarks(text)
  return limited.length > PIECE_LENGTH ? (limited.match(PIECES) ?? limited) : limited
}

/** Letters that are joined, carry marks or are written from right to left take at least ten times as long as others. */
const SLOW_CHARACTERS = /\p{M}|[\u0590-\u1dff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/gu
/** A text of this length can always be rendered at once, even if all of its characters are slow. */
export const MAX_TEXT_CHUNK_LENGTH = 10_000

/** Matches a word of more than 1000 characters. The lookbehind makes the search fast enough for every keystroke. */
const ENDLESS_WORD = new RegExp(`(?<!\\S)\\S{${PIECE_LENGTH + 1},}`, 'g')
/**
 * With more slow characters than this, a piece takes noticeable time. A Chinese text with some heart emoji stays below
 * this limit.
 */
const MAX_SLOW_PER_PIECE = 100

/**
 * For text fields, which can't render a text in pieces. Adds line breaks to extremely long words that would be slow.
 * Nobody types such words.
 */
export function insertBreaksInLongWords(text: string): string {
  const limited = limitMarks(text)
  if (limited.length <= MAX_TEXT_CHUNK_LENGTH) return limited
  return limited.replace(ENDLESS_WORD, word => {
    const pieces = word.match(PIECES) ?? []
    const isSlow = (piece: string) => (piece.match(SLOW_CHARACTERS)?.length ?? 0) > MAX_SLOW_PER_PIECE
    return pieces.map((piece, i) => (i > 0 && isSlow(pieces[i - 1]!) ? `\n${piece}` : piece)).join('')
  })
}

/** Returns the first `maxChunks` chunks of a text, or the text itself if they include everything. */
export function truncateToChunks(text: string, maxChunks: number): string {
  // An ordinary character costs 1, and a slow one 10. A chunk may cost as much as if all of its characters were slow.
  let budget = 10 * MAX_TEXT_CHUNK_LENGTH * maxChunks
  if (10 * text.length <= budget) return text
  for (const { 0: piece, index } of text.matchAll(PIECES)) {
    budget -= piece.length + 9 * (piece.match(SLOW_CHARACTERS)?.length ?? 0)
    if (budget < 0) return text.slice(0, index)
  }
  return text
}
