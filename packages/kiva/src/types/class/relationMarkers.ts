// Draws the markers at the ends of relations.
import { LINE_WITHOUT_MARKER, type MarkerSize } from '../../scene/linkEnds.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'

const MARKER_SIZES = new Map<string, MarkerSize>([
  ['none', LINE_WITHOUT_MARKER],
  ['extension', { width: 12, length: 12, inset: 12 }],
  ['composition', { width: 10, length: 16, inset: 16 }],
  ['aggregation', { width: 10, length: 16, inset: 16 }],
  ['lollipop', { width: 10, length: 10, inset: 10 }],
  ['dependency', { width: 6.75, length: 8, inset: 7 }],
])
const MARKERS = [...MARKER_SIZES.keys()]

/** The sizes of all markers. Their indices are the numbers in `LineMarkers`. */
export const RELATION_MARKER_SIZES = [...MARKER_SIZES.values()]

export const relationMarkerKind = (marker: string) => Math.max(0, MARKERS.indexOf(marker))

/** Returns how far before the end of the relation its line stops, because the marker takes up the rest. */
export function relationMarkerInset(marker: string): number {
  return MARKER_SIZES.get(marker)?.inset ?? 0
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
