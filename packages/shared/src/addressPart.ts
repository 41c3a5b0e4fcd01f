/** One half of a character that takes two: a text may be cut in the middle of it. */
const HALVES = /[\ud800-\udfff]/gu

/** For addresses, and for keys of stores. `encodeURIComponent` alone throws at a half character. */
export const addressPart = (text: string): string => encodeURIComponent(text.replace(HALVES, '\ufffd'))
