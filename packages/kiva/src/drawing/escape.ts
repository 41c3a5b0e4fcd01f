// Text and attribute values of the drawing. Everything that comes from the diagram passes through here.
import { decodeEntities } from '../reading/entities.ts'

/** What XML can't carry. With the flag, halves of surrogate pairs match only where they stand alone. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
export const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/gu

// biome-ignore lint/suspicious/noControlCharactersInRegex: as above
const SPECIAL = /[&<>"\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/

/** Drawings say the same short words again and again, and few of them have anything to escape. */
const plainWords = new Set<string>()
const MOST_WORDS = 1000
const LONGEST_WORD = 40

export function escapeXml(text: string): string {
  if (plainWords.has(text)) return text
  if (!SPECIAL.test(text)) {
    if (plainWords.size >= MOST_WORDS) plainWords.clear()
    if (text.length <= LONGEST_WORD) plainWords.add(text)
    return text
  }
  return text
    .replace(CONTROL_CHARS, '')
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')
    .replace(/"/g, '&quot;')
}

/** For text as written in the diagram: its entity references become characters first. */
export function decodeAndEscape(text: string): string {
  return escapeXml(decodeEntities(text))
}

/** What to append to a `class` attribute for classes that the user named. */
export function classListSuffix(classes: string): string {
  if (!classes) return ''
  const safe = (/[^\w -]| {2}/.test(classes) ? classes.replace(/[^\w-]+/g, ' ') : classes).trim()
  return safe && ` ${safe}`
}

/** The attributes of a shape, with the corner radius added to their style. */
export function withCornerRadius(attrs: string): string {
  return attrs.includes(' style="')
    ? attrs.replace(' style="', ' style="rx:var(--_r);')
    : `${attrs} style="rx:var(--_r)"`
}
