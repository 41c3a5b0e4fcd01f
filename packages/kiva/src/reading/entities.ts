// References to characters in diagram text: "#quot;" and "#35;" as diagrams write them, "&quot;" and "&#35;" as
// HTML does. They stand as markers while a grammar reads the text, so that none takes "#", "&" or ";" for its own.
import { type EditsByStep, replaceAndRecord } from './edits.ts'
import { lookupNamedEntity } from './namedEntities.ts'

export const ENTITY_MARKER_OPEN = '\ufb02\u00b0'
const ENTITY_MARKER_CLOSE = '\u00b6\u00df'

/** Behind the opening: a decimal number, or a name that stood behind "&". */
const DECIMAL_FLAG = '\u00b0'
const HTML_FLAG = '\u00b0\u00b0'

/** `includeHtml` tells whether names behind "&" are references, too. */
export function replaceEntitiesWithMarkers(text: string, edits?: EditsByStep, includeHtml = true): string {
  return replaceAndRecord(text, includeHtml ? /[#&](\w+);/g : /#(\w+);/g, edits, (written, name) => {
    const isHtml = written.startsWith('&')
    if (isHtml && lookupNamedEntity(name) === undefined) return written
    return (
      ENTITY_MARKER_OPEN +
      (isHtml ? HTML_FLAG : /^\d+$/.test(name) ? DECIMAL_FLAG : '') +
      name +
      ENTITY_MARKER_CLOSE
    )
  })
}

/** For people: references as the user wrote them. */
export function restoreEntityMarkers(text: string): string {
  if (!text.includes(ENTITY_MARKER_CLOSE)) return text
  return text.replace(/\ufb02\u00b0(\u00b0{0,2})(\w+)\u00b6\u00df/g, (_, kind, name) => {
    return `${kind === HTML_FLAG ? '&' : '#'}${name};`
  })
}

/** For drawings: the characters that references of both kinds stand for. What it doesn't know stays as written. */
export function decodeEntities(text: string): string {
  return text.includes(ENTITY_MARKER_CLOSE) ? decodeMarkers(text) : decodeHtmlReferences(text)
}

function decodeHtmlReferences(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(#\d+|#[xX][\da-fA-F]+|\w+);/g, (written, name) => resolveReference(name) ?? written)
}

/** Of a name, or of a number behind "#". */
function resolveReference(name: string): string | undefined {
  if (!name.startsWith('#')) return lookupNamedEntity(name)
  const code = Number(`0${name.slice(1)}`)
  const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff)
  return isCharacter ? String.fromCodePoint(code) : undefined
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
      const isNamed = text.startsWith(HTML_FLAG, open + 2)
      const isDecimal = !isNamed && text[open + 2] === DECIMAL_FLAG
      const name = text.slice(open + (isNamed ? 4 : isDecimal ? 3 : 2), close)
      // "&#39;" as HTML has it: only what begins with "#" was taken for a reference.
      const isHtml = before.endsWith('&') && !isNamed && (isDecimal || /^x[\da-f]+$/i.test(name))
      const character = resolveReference(isDecimal || isHtml ? `#${name}` : name)
      decoded +=
        decodeHtmlReferences(isHtml && character ? before.slice(0, -1) : before) + (character ?? `#${name};`)
      done = close + 2
    }
    open = text.indexOf(ENTITY_MARKER_OPEN, close + 1)
  }
  return decoded + decodeHtmlReferences(text.slice(done))
}
