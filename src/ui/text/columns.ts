const IS_WIDE =
  /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\u{1f300}-\u{3ffff}]/u

/** The room that characters take, in Latin letters: Chinese ones and emoji take two. */
export function columnsOf(characters: Iterable<string>): number {
  let columns = 0
  for (const character of characters) columns += IS_WIDE.test(character) ? 2 : 1
  return columns
}
