// Draws the markers at the ends of relations.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'

const INSET_BY_MARKER = new Map([
  ['extension', 12],
  ['composition', 16],
  ['aggregation', 16],
  ['lollipop', 10],
  ['dependency', 7],
])

/** Returns how far before the end of the relation its line stops, because the marker takes up the rest. */
export function relationMarkerInset(marker: string): number {
  return INSET_BY_MARKER.get(marker) ?? 0
}

/** Draws a marker with its tip at (x, y), pointing in the unit direction (dx, dy). Hollow markers ignore `fill`. */
export function drawRelationMarker(
  marker: string,
  x: number,
  y: number,
  dx: number,
  dy: number,
  fill: string,
): string {
  /** Returns the point `back` pixels behind the tip and `across` pixels beside the line. */
  const at = (back: number, across: number) =>
    formatSvgNumbers`${x - back * dx - across * dy},${y - back * dy + across * dx}`
  const outline = (corners: string[], attrs = '') =>
    `<path class="kiva-marker" d="M${corners.join('L')}Z" stroke-linejoin="round"${attrs}/>`
  switch (marker) {
    case 'extension':
      return outline([at(0, 0), at(12, 6), at(12, -6)])
    case 'composition':
    case 'aggregation': {
      const isSolid = marker === 'composition'
      return outline([at(0, 0), at(8, 5), at(16, 0), at(8, -5)], isSolid ? ` fill="${fill}"` : '')
    }
    case 'lollipop':
      return `<circle class="kiva-marker" ${formatSvgNumbers`cx="${x - 5 * dx}" cy="${y - 5 * dy}"`} r="5"/>`
    case 'dependency':
      return writeMarker('arrow_point', x, y, dx, dy, fill)
    default:
      return ''
  }
}
