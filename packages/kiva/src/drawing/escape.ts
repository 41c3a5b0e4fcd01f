// Text and attribute values of the drawing. Everything that comes from the diagram passes through here.
import { decodeEntities } from '../reading/entities.ts'

/** What XML can't carry. With the flag, halves of surrogate pairs match only where they stand alone. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
export const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/gu

// biome-ignore lint/suspicious/noControlCharactersInRegex: as above
const NEEDS_ESCAPING = /[&<>"\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/

/** Drawings say the same short words again and again, and few of them have anything to escape. */
const textsWithoutEscapes = new Set<string>()
const MAX_CACHED_TEXTS = 1000
const MAX_CACHED_LENGTH = 40

export function escapeXml(text: string): string {
  if (textsWithoutEscapes.has(text)) return text
  if (!NEEDS_ESCAPING.test(text)) {
    if (textsWithoutEscapes.size >= MAX_CACHED_TEXTS) textsWithoutEscapes.clear()
    if (text.length <= MAX_CACHED_LENGTH) textsWithoutEscapes.add(text)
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
export function decodeAndEscape(textWithEntities: string): string {
  return escapeXml(decodeEntities(textWithEntities))
}

/** What to append to a `class` attribute for classes that the user named. */
export function classListSuffix(classNames: string): string {
  if (!classNames) return ''
  const safe = (/[^\w -]| {2}/.test(classNames) ? classNames.replace(/[^\w-]+/g, ' ') : classNames).trim()
  return safe && ` ${safe}`
}

/** The attributes of a shape, with the corner radius added to their style. */
export function withCornerRadius(svgAttributes: string): string {
  return svgAttributes.includes(' style="')
    ? svgAttributes.replace(' style="', ' style="rx:var(--_r);')
    : `${svgAttributes} style="rx:var(--_r)"`
}
