/** One half of a character that takes two: a text may be cut in the middle of it. */
const LONE_SURROGATES = /[\ud800-\udfff]/gu

/** For addresses, and for keys of stores. `encodeURIComponent` alone throws at a half character. */
export const addressPart = (textToEncode: string): string =>
  encodeURIComponent(textToEncode.replace(LONE_SURROGATES, '\ufffd'))
