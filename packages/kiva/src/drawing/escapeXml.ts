// Escapes text and attribute values for SVG. All text from a diagram must pass through these functions.
import { decodeEntities } from '../reading/entityReferences.ts'

/**
 * Control characters, and others that XML can't contain. Because of the `u` flag, surrogates match only if they are
 * unpaired.
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters to remove
export const CONTROL_CHARS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/gu

/** For a fast check. Without the `u` flag, this also matches emoji, which `escapeXml` then leaves unchanged. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these characters must be found to be removed
const NEEDS_ESCAPING = /[&<>"\0-\x08\x0b\x0c\x0e-\x1f\x7f\ud800-\udfff\ufffe\uffff]/

/** Cache of short texts that need no escaping, because drawings repeat the same few words many times. */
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

/** Decodes the entity references in a text from a diagram, such as "#quot;", and then escapes the text for SVG. */
export function decodeAndEscape(textWithEntities: string): string {
  return escapeXml(decodeEntities(textWithEntities))
}

/**
 * Cleans the user's class names and adds a leading space, so that the result can be appended to a `class` attribute.
 */
export function classListSuffix(classNamesToAppend: string): string {
  if (!classNamesToAppend) return ''
  const safe = (
    /[^\w -]| {2}/.test(classNamesToAppend) ? classNamesToAppend.replace(/[^\w-]+/g, ' ') : classNamesToAppend
  ).trim()
  return safe && ` ${safe}`
}

/**
 * Adds the corner radius to a shape's attributes. It is the first declaration in the style, so that the user's own
 * style can override it.
 */
export function withCornerRadius(svgAttributesWithoutRadius: string): string {
  return svgAttributesWithoutRadius.includes(' style="')
    ? svgAttributesWithoutRadius.replace(' style="', ' style="rx:var(--_r);')
    : `${svgAttributesWithoutRadius} style="rx:var(--_r)"`
}
