/** Matches half of a surrogate pair, which remains if a text is cut in the middle of an emoji. */
const LONE_SURROGATES = /[\ud800-\udfff]/gu

/**
 * Encodes a text for URLs and storage keys. `encodeURIComponent` alone throws an error for half of a surrogate pair.
 */
export const addressPart = (textToUrlEncode: string): string =>
  encodeURIComponent(textToUrlEncode.replace(LONE_SURROGATES, '\ufffd'))
