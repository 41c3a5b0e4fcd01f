// References to characters in diagram text: "#quot;" and "#35;" as diagrams write them, "&quot;" and "&#35;" as
// HTML does. The first kind stands as markers while a grammar reads the text, so that none takes "#" or ";" for
// its own.
import { type EditCollector, replaceRecorded } from './edits.ts'
import { lookupNamedEntity } from './namedEntities.ts'

export const MARKER_OPEN = '\ufb02\u00b0'
const MARKER_CLOSE = '\u00b6\u00df'

export function protectEntities(text: string, edits?: EditCollector): string {
  return replaceRecorded(text, /#(\w+);/g, edits, (_, name) => {
    return MARKER_OPEN + (/^\d+$/.test(name) ? '\u00b0' : '') + name + MARKER_CLOSE
  })
}

/** For people: references as the user wrote them. */
export function restoreEntityMarkers(text: string): string {
  if (!text.includes(MARKER_CLOSE)) return text
  return text.replace(/\ufb02\u00b0\u00b0?(\w+)\u00b6\u00df/g, '#$1;')
}

/** For drawings: the characters that references of both kinds stand for. What it doesn't know stays as written. */
export function decodeEntities(text: string): string {
  const references = text.includes(MARKER_CLOSE) ? markersToReferences(text) : text
  if (!references.includes('&')) return references
  return references.replace(/&(?:#(?:(\d+)|[xX]([\da-fA-F]+))|(\w+));/g, (written, decimal, hex, name) => {
    if (name) return lookupNamedEntity(name) ?? written
    const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex, 16)
    const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff)
    return isCharacter ? String.fromCodePoint(code) : written
  })
}

function markersToReferences(text: string): string {
  let references = ''
  let done = 0
  let open = text.indexOf(MARKER_OPEN)
  while (open >= 0) {
    const close = text.indexOf('\u00b6', open + 2)
    if (close < 0) break
    if (text[close + 1] === '\u00df') {
      const isNumber = text[open + 2] === '\u00b0'
      references += `${text.slice(done, open)}&${isNumber ? '#' : ''}${text.slice(open + (isNumber ? 3 : 2), close)};`
      done = close + 2
    }
    open = text.indexOf(MARKER_OPEN, close + 1)
  }
  return references + text.slice(done)
}
