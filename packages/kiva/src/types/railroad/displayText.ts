// How texts of a grammar read in its drawing.
import { decodeEntities, ENTITY_MARKER_OPEN, restoreEntityMarkers } from '../../reading/entities.ts'

const ESCAPE_BY_CHAR = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
])

const PROTECTED_HTML_NUMBER = new RegExp(`&${ENTITY_MARKER_OPEN}\u00b0?\\w+\u00b6\u00df`, 'g')

/** Only entities as diagrams write them are decoded: a grammar of HTML speaks about "&amp;" itself. */
export function railroadDisplayText(text: string): string {
  const decoded = text.includes(ENTITY_MARKER_OPEN) ? decodeDiagramEntities(text) : text
  return decoded.replace(/[\n\r\t]/g, sign => ESCAPE_BY_CHAR.get(sign)!)
}

/** How often a loop is passed, where its line alone doesn't say it. */
export function repeatLabel(minCount: number, maxCount: number): string {
  const [minText, maxText] = [minCount, maxCount].map(count => (count === Infinity ? '∞' : String(count)))
  if (maxCount === Infinity && minCount <= 1) return ''
  if (minCount === maxCount) return `${minText}×`
  if (maxCount === Infinity) return `≥${minText}×`
  return minCount === 0 ? `≤${maxText}×` : `${minText}–${maxText}×`
}

function decodeDiagramEntities(text: string): string {
  const restored = text.replace(PROTECTED_HTML_NUMBER, restoreEntityMarkers)
  return restored.includes(ENTITY_MARKER_OPEN) ? decodeEntities(restored.replaceAll('&', '&amp;')) : restored
}
