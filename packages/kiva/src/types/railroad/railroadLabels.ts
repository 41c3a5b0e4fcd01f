// Converts texts of a grammar to the form that its drawing shows.
import { decodeEntities, ENTITY_MARKER_OPEN, restoreEntityMarkers } from '../../reading/entityReferences.ts'

const ESCAPE_BY_CHAR = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
])

/** Matches a numeric HTML reference such as "&#39;", in which a marker has replaced "#39;". */
const NUMERIC_HTML_REFERENCE = new RegExp(`&${ENTITY_MARKER_OPEN}\u00b0?\\w+\u00b6\u00df`, 'g')

/**
 * Decodes only references in the diagram syntax, such as "#quot;". HTML references such as "&amp;" stay as written,
 * because a grammar of HTML means them literally.
 */
export function railroadDisplayText(textToDecode: string): string {
  const decoded = textToDecode.includes(ENTITY_MARKER_OPEN)
    ? decodeDiagramEntities(textToDecode)
    : textToDecode
  return decoded.replace(/[\n\r\t]/g, sign => ESCAPE_BY_CHAR.get(sign)!)
}

/**
 * Returns how often a loop may repeat, such as "2–5×". Returns an empty text for "any number of times" and "at least
 * once", because the lines already show that.
 */
export function repeatLabel(minRepetitions: number, maxRepetitions: number): string {
  const [minText, maxText] = [minRepetitions, maxRepetitions].map(count =>
    count === Infinity ? '∞' : String(count),
  )
  if (maxRepetitions === Infinity && minRepetitions <= 1) return ''
  if (minRepetitions === maxRepetitions) return `${minText}×`
  if (maxRepetitions === Infinity) return `≥${minText}×`
  return minRepetitions === 0 ? `≤${maxText}×` : `${minText}–${maxText}×`
}

function decodeDiagramEntities(text: string): string {
  const restored = text.replace(NUMERIC_HTML_REFERENCE, restoreEntityMarkers)
  return restored.includes(ENTITY_MARKER_OPEN) ? decodeEntities(restored.replaceAll('&', '&amp;')) : restored
}
