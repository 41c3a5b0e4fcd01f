// The crow's feet, bars and circles that say how many of an entity there are.
import { path } from '../../shapes/outlines.ts'

const CIRCLE = ' r="3.5" fill="var(--_bg)"'

/** `kind` is a cardinality in small letters. (dx, dy) points along the line into the box, which it meets at (x, y). */
export function drawErMarker(kind: string, x: number, y: number, dx: number, dy: number): string {
  /** `back` along the line, and `across` it. */
  const at = (back: number, across: number) =>
    path`${x - back * dx - across * dy},${y - back * dy + across * dx}`
  const bar = (back: number) => `M${at(back, -5)}L${at(back, 5)}`
  const strokes = (d: string) => `<path class="kiva-marker" d="${d}"/>`
  const circle = (back: number) =>
    `<circle class="kiva-marker" ${path`cx="${x - back * dx}" cy="${y - back * dy}"`}${CIRCLE}/>`
  const foot = () => `M${at(0, -6)}L${at(10, 0)}L${at(0, 6)}`
  switch (kind) {
    case 'only_one':
      return strokes(bar(6) + bar(10))
    case 'zero_or_one':
      return strokes(bar(6)) + circle(13.5)
    case 'one_or_more':
      return strokes(foot() + bar(13.5))
    case 'zero_or_more':
      return strokes(foot()) + circle(14)
    case 'md_parent':
      return `<path class="kiva-marker" d="M${at(0, 0)}L${at(6, 4)}L${at(12, 0)}L${at(6, -4)}Z" fill="var(--_bg)"/>`
    default:
      return ''
  }
}
