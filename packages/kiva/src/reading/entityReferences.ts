// Decodes entity references in diagrams, such as "#quot;" and "&quot;". While a grammar reads the text, markers replace
// them, because "#", "&" and ";" often have other meanings there.
import { type EditLog, replaceAndRecord } from './edits.ts'
import { lookupNamedEntity } from './htmlEntities.ts'

export const ENTITY_MARKER_OPEN = '\ufb02\u00b0'
const ENTITY_MARKER_CLOSE = '\u00b6\u00df'

/**
 * Flags that can follow the start of a marker. `DECIMAL_FLAG` means a decimal number, `HTML_FLAG` a name that followed
 * "&".
 */
const DECIMAL_FLAG = '\u00b0'
const HTML_FLAG = '\u00b0\u00b0'

/** Replaces entity references by markers. If `includeHtml` is false, references with "&" stay unchanged. */
export function replaceEntitiesWithMarkers(text: string, editLog?: EditLog, includeHtml = true): string {
  return replaceAndRecord(text, includeHtml ? /[#&](\w+);/g : /#(\w+);/g, editLog, (reference, name) => {
    const isHtml = reference.startsWith('&')
    if (isHtml && lookupNamedEntity(name) === undefined) return reference
    return (
      ENTITY_MARKER_OPEN +
      (isHtml ? HTML_FLAG : /^\d+$/.test(name) ? DECIMAL_FLAG : '') +
      name +
      ENTITY_MARKER_CLOSE
    )
  })
}

/** Replaces markers by the references that the user wrote, for texts that the user will read. */
export function restoreEntityMarkers(textWithMarkersToReplace: string): string {
  if (!textWithMarkersToReplace.includes(ENTITY_MARKER_CLOSE)) return textWithMarkersToReplace
  return textWithMarkersToReplace.replace(/\ufb02\u00b0(\u00b0{0,2})(\w+)\u00b6\u00df/g, (_, kind, name) => {
    return `${kind === HTML_FLAG ? '&' : '#'}${name};`
  })
}

/**
 * Replaces markers, and references such as "&quot;", by the characters they represent. References such as "#quot;" are
 * decoded only if markers have replaced them. Unknown references stay unchanged.
 */
export function decodeEntities(text: string): string {
  return text.includes(ENTITY_MARKER_CLOSE) ? decodeMarkers(text) : decodeHtmlReferences(text)
}

function decodeHtmlReferences(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(
    /&(#\d+|#[xX][\da-fA-F]+|\w+);/g,
    (reference, name) => resolveReference(name) ?? reference,
  )
}

/** `name` is a name such as "quot", or "#" and a number such as "#35" or "#x23". */
function resolveReference(name: string): string | undefined {
  if (!name.startsWith('#')) return lookupNamedEntity(name)
  const code = Number(`0${name.slice(1)}`)
  const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff)
  return isCharacter ? String.fromCodePoint(code) : undefined
}

function isControlCode(code: number): boolean {
  return code < 32 || (code >= 127 && code < 160)
}

function decodeMarkers(text: string): string {
  let decoded = ''
  let done = 0
  let open = text.indexOf(ENTITY_MARKER_OPEN)
  while (open >= 0) {
    const close = text.indexOf('\u00b6', open + 2)
    if (close < 0) break
    if (text[close + 1] === '\u00df') {
      const before = text.slice(done, open)
      const hasHtmlFlag = text.startsWith(HTML_FLAG, open + 2)
      const isDecimal = !hasHtmlFlag && text[open + 2] === DECIMAL_FLAG
      const name = text.slice(open + (hasHtmlFlag ? 4 : isDecimal ? 3 : 2), close)
      // In HTML references such as "&#39;", the marker replaced only "#39;", so the "&" is still before it.
      const isNumericHtml = before.endsWith('&') && !hasHtmlFlag && (isDecimal || /^x[\da-f]+$/i.test(name))
      // "Fix #12; merge" contains a number, not an invisible control character.
      const isPlainNumber = isDecimal && !isNumericHtml && isControlCode(Number(name))
      const character = isPlainNumber
        ? undefined
        : resolveReference(isDecimal || isNumericHtml ? `#${name}` : name)
      decoded +=
        decodeHtmlReferences(isNumericHtml && character ? before.slice(0, -1) : before) +
        (character ?? `#${name};`)
      done = close + 2
    }
    open = text.indexOf(ENTITY_MARKER_OPEN, close + 1)
  }
  return decoded + decodeHtmlReferences(text.slice(done))
}
