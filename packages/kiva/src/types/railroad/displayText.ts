// How texts of a grammar read in its drawing.
import { decodeEntities, MARKER_OPEN } from '../../reading/entities.ts'

const SIGNS = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
])

/** Only entities as diagrams write them are decoded: a grammar of HTML speaks about "&amp;" itself. */
export function railroadDisplayText(text: string): string {
  const shown = text.includes(MARKER_OPEN) ? decodeEntities(text.replaceAll('&', '&amp;')) : text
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
