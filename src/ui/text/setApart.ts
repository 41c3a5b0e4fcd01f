// Thin spaces that set a tinted or underlined piece of text apart. A line never breaks between them and it.
export const APART_BEFORE = '\u2009\u2060'
export const APART_AFTER = '\u2060\u2009'

export function setApart(text: string): string {
  return APART_BEFORE + text + APART_AFTER
}
