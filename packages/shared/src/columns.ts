/** Emoji are two units long, and need no place here. */
const WIDE = /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60]/g

/** The room that a text takes, in Latin letters: Chinese ones and emoji take two. */
export const columnsOf = (text: string): number => text.length + (text.match(WIDE)?.length ?? 0)
