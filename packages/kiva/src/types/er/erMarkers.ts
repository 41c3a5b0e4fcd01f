// Draws crow's feet, bars and circles, which show the cardinalities of a relationship.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'

const CIRCLE = ' r="3.5" fill="var(--_bg)"'

/**
 * Draws the marker of a cardinality, such as "only_one". (`x`, `y`) is the point where the line meets the box, and
 * (`dx`, `dy`) is the direction towards the box.
 */
export function drawErMarker(cardinality: string, x: number, y: number, dx: number, dy: number): string {
  /** Returns a bar across the line. `back` is its distance from the box. */
  const bar = (back: number) => {
    const [atX, atY] = [x - back * dx, y - back * dy]
    return formatSvgNumbers`M${atX + 5 * dy},${atY - 5 * dx}L${atX - 5 * dy},${atY + 5 * dx}`
  }
  const strokes = (d: string) => `<path class="kiva-marker" d="${d}"/>`
  const circle = (back: number) =>
    `<circle class="kiva-marker" ${formatSvgNumbers`cx="${x - back * dx}" cy="${y - back * dy}"`}${CIRCLE}/>`
  const crowsFoot = () =>
    formatSvgNumbers`M${x + 6 * dy},${y - 6 * dx}L${x - 10 * dx},${y - 10 * dy}L${x - 6 * dy},${y + 6 * dx}`
  switch (cardinality) {
    case 'only_one':
      return strokes(bar(6) + bar(10))
    case 'zero_or_one':
      return strokes(bar(6)) + circle(13.5)
    case 'one_or_more':
      return strokes(crowsFoot() + bar(13.5))
    case 'zero_or_more':
      return strokes(crowsFoot()) + circle(14)
    case 'md_parent': {
      const [atX, atY] = [x - 6 * dx, y - 6 * dy]
      const [left, right] = [
        formatSvgNumbers`${atX - 4 * dy},${atY + 4 * dx}`,
        formatSvgNumbers`${atX + 4 * dy},${atY - 4 * dx}`,
      ]
      const d =
        formatSvgNumbers`M${x},${y}L` + left + formatSvgNumbers`L${x - 12 * dx},${y - 12 * dy}L` + right
      return `<path class="kiva-marker" d="${d}Z" fill="var(--_bg)"/>`
    }
    default:
      return ''
  }
}
