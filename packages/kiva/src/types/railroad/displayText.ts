// How texts of a grammar read in its drawing.
import { decodeEntities, MARKER_OPEN, restoreEntityMarkers } from '../../reading/entities.ts'

const SIGNS = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
])

const HTML_NUMBER = new RegExp(`&${MARKER_OPEN}\u00b0?\\w+\u00b6\u00df`, 'g')

/** Only entities as diagrams write them are decoded: a grammar of HTML speaks about "&amp;" itself. */
export function railroadDisplayText(text: string): string {
  const shown = text.includes(MARKER_OPEN) ? decodeWritten(text) : text
  return shown.replace(/[\n\r\t]/g, sign => SIGNS.get(sign)!)
}

/** How often a loop is passed, where its line alone doesn't say it. */
export function repeatLabel(min: number, max: number): string {
  const [least, most] = [min, max].map(count => (count === Infinity ? '∞' : String(count)))
  if (max === Infinity && min <= 1) return ''
  if (min === max) return `${least}×`
  if (max === Infinity) return `≥${least}×`
  return min === 0 ? `≤${most}×` : `${least}–${most}×`
}

function decodeWritten(text: string): string {
  const written = text.replace(HTML_NUMBER, restoreEntityMarkers)
  return written.includes(MARKER_OPEN) ? decodeEntities(written.replaceAll('&', '&amp;')) : written
}
