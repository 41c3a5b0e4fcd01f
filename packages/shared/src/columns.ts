/** Emoji are two units long, and need no place here. */
const WIDE_CHARACTERS = /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60]/g

/** The room that a text takes, in Latin letters: Chinese ones and emoji take two. */
export const columnsOf = (monospacedText: string): number =>
  monospacedText.length + (monospacedText.match(WIDE_CHARACTERS)?.length ?? 0)
