// Text and attribute values of the drawing. Everything that comes from the diagram passes through here.
import { decodeEntities } from '../reading/entities.ts'

/** What XML can't carry. With the flag, halves of surrogate pairs match only where they stand alone. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
export const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/gu

// biome-ignore lint/suspicious/noControlCharactersInRegex: as above
const SPECIAL = /[&<>"\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/

export function escapeXml(text: string): string {
  if (!SPECIAL.test(text)) return text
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
