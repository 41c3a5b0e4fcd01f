/** Phones bend quotes while one types, and agents write both. */
export const withStraightQuotes = (text: string): string => text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"')

/**
 * A text as it is compared with what is searched for, letter by letter: neither case nor the kind of quotes matters. A
 * place in it is the same place in the text: only this letter would become two in lower case.
 */
export const normalizeForSearch = (text: string): string =>
  withStraightQuotes(text.replace(/İ/g, 'I').toLowerCase())
