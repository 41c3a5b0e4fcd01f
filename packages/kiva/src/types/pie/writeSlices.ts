// Writes the slices of a pie and their percentages.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { seriesInkAttr } from '../../drawing/renderContext.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { PieRadii, PieSlice } from './layoutSlices.ts'

/**
 * Slightly less than a full turn, so that rounding errors in the angles can't send a full slice to
 * the single arc below. Its start and end would coincide, and SVG draws nothing for such an arc.
 */
const FULL_CIRCLE = 2 * Math.PI - 1e-9

/** `translation` is the value of the `transform` attribute that moves (0, 0) to the center of the pie. */
export function writeSlices(
  labels: readonly string[],
  slices: readonly PieSlice[],
  pie: PieRadii,
  translation: string,
  fontSize: number,
): string {
  const paths = slices.map(slice => {
    // `slice.index` counts all sections, while `slices` leaves out the tiny ones, so the position
    // in this array would give wrong labels.
    const id = decodeAndEscape(labels[slice.index]!)
    return `<path class="kiva-slice" data-id="${id}" d="${slicePath(slice, pie)}" fill="${seriesColor(slice.index)}"/>`
  })
  const outline = `<circle class="kiva-slice" r="${pie.radius}" fill="none" stroke="var(--_b)"/>`
  const slicesSvg = paths.join('') || outline
  const attrs = `transform="${translation}" stroke="var(--_bg)" stroke-width="1" stroke-linejoin="round"`
  // Percentages inside get their own ink color, which overrides the fill of the group. Those
  // outside stand on the background and inherit the text color.
  const writePercentages = (isOutside: boolean, fill: string) => {
    const texts = slices
      .filter(slice => slice.outside === isOutside)
      .map(slice => {
        // y is the baseline in SVG, so it is moved down to center the digits around the computed
        // point.
        const positionAttrs = `x="${formatNumber(slice.x)}" y="${formatNumber(slice.y + 0.35 * fontSize)}"`
        return `<text ${positionAttrs}${isOutside ? '' : seriesInkAttr(slice.index)}>${slice.percentage}</text>`
      })
    if (texts.length === 0) return ''
    const font = `transform="${translation}" font-size="${fontSize}" text-anchor="middle"`
    return `<g class="kiva-slice-labels" ${font}${fill}>${texts.join('')}</g>`
  }
  // Percentages come after all slices, so that no neighboring slice is painted over them.
  return (
    `<g class="kiva-slices" ${attrs}>${slicesSvg}</g>` +
    writePercentages(false, ' fill="var(--_bg)"') +
    writePercentages(true, '')
  )
}

/**
 * Angle 0 points up and angles grow clockwise: a quarter turn with radius 120 gives 120,0.
 */
function pieArcPoint(angle: number, radius: number): string {
  return `${formatNumber(Math.sin(angle) * radius)},${formatNumber(-Math.cos(angle) * radius)}`
}

function slicePath({ start, end }: PieSlice, { radius, hole }: PieRadii): string {
  const r = formatNumber(radius)
  const h = formatNumber(hole)
  if (end - start >= FULL_CIRCLE) {
    // Two half circles, because one arc can't end where it starts. The hole runs in the opposite
    // direction, so the nonzero fill rule leaves it empty.
    const circle = (size: string, sweep: 0 | 1) =>
      `M0,-${size}A${size},${size} 0 1 ${sweep} 0,${size}A${size},${size} 0 1 ${sweep} 0,-${size}Z`
    return circle(r, 1) + (hole > 0 ? circle(h, 0) : '')
  }
  // Two arcs of this radius connect the points in this direction. A share of 0.75 spans 1.5π and
  // needs the large one.
  const isLarge = end - start > Math.PI ? 1 : 0
  const outerArc = `A${r},${r} 0 ${isLarge} 1 ${pieArcPoint(end, radius)}`
  if (hole === 0) return `M0,0L${pieArcPoint(start, radius)}${outerArc}Z`
  // Goes back from the end to the start along the hole, hence the sweep flag 0.
  const innerEdge = `L${pieArcPoint(end, hole)}A${h},${h} 0 ${isLarge} 0 ${pieArcPoint(start, hole)}`
  return `M${pieArcPoint(start, radius)}${outerArc}${innerEdge}Z`
}
