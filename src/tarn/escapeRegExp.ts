/** Escapes a text so that a regular expression matches it literally. */
export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}

/** Returns a pattern that matches the text with curly and with straight quotation marks. Phones insert curly ones. */
export const patternWithAnyQuotes = (text: string): string =>
  escapeRegExp(text).replace(/['‘’]/g, "['‘’]").replace(/["“”]/g, '["“”]')
