/**
 * A text as it is compared with what is searched for, letter by letter. Case doesn't matter, nor quotes: phones bend
 * them while one types, and agents write both.
 */
export const asSearched = (text: string): string =>
  text.toLowerCase().replace(/[‘’]/g, "'").replace(/[“”]/g, '"')
