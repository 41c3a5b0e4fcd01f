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

/** The text as a child of a view, drawn in about the time that plain letters take. */
export function quickToDraw(text: string): string | string[] {
  if (text.length <= SHORT) return text
  const written = MAY_BE_PILED.test(text) ? text.replace(PILED, '$1') : text
  return written.length > LONG ? (written.match(PIECES) ?? written) : written
}
