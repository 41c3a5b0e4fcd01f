/**
 * Characters that are two columns wide, but only one UTF-16 unit long. Emoji aren't listed, because they already have
 * two units.
 */
const WIDE_CHARACTERS = /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7af\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60]/g

/** Approximate width of a text, measured in Latin letters. Chinese characters and emoji are two letters wide. */
export const columnsOf = (monospacedTextToMeasure: string): number =>
  monospacedTextToMeasure.length + (monospacedTextToMeasure.match(WIDE_CHARACTERS)?.length ?? 0)
