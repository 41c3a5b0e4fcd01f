/**
 * Replaces curly quotation marks by straight ones. Phones insert curly ones while the user types, and agents use both
 * kinds.
 */
export const withStraightQuotes = (text: string): string => text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"')

/**
 * Prepares a text for searching, so that case and the kind of quotation marks don't matter. The length must stay the
 * same, because positions in the result are also used in the original text. "İ" is replaced first, because its
 * lower-case form is longer.
 */
export const normalizeForSearch = (text: string): string =>
  withStraightQuotes(text.replace(/İ/g, 'I').toLowerCase())
