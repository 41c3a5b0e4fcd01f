// Draws the score of a task as a face.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'

export const JOURNEY_FACE_RADIUS = 11

/**
 * Paths relative to the center of the face. The arcs differ in their sweep flag, which turns the
 * mouth up or down.
 */
const MOUTH_BY_MOOD = {
  happy: 'M-5,2A6,6 0 0 0 5,2',
  neutral: 'M-4.5,4.5H4.5',
  sad: 'M-5,6.5A6,6 0 0 1 5,6.5',
}

/**
 * Only exactly 3 is neutral among numbers. NaN is neutral too, since both comparisons are false.
 */
function moodOf(score: number): keyof typeof MOUTH_BY_MOOD {
  if (score > 3) return 'happy'
  return score < 3 ? 'sad' : 'neutral'
}

/**
 * The parts are drawn around the origin and moved to `x`, `y` as a group.
 */
export function drawJourneyFace(x: number, y: number, score: number): string {
  const mood = moodOf(score)
  const eye = (cx: number) => `<circle cx="${cx}" cy="-2.8" r="1.3"/>`
  return (
    `<g class="kiva-face kiva-face-${mood}" transform="${formatSvgNumbers`translate(${x},${y})`}">` +
    `<circle r="${JOURNEY_FACE_RADIUS}" fill="var(--_bg)" stroke="var(--_l)"/>` +
    `<g fill="var(--_l)">${eye(-3.6)}${eye(3.6)}</g>` +
    `<path d="${MOUTH_BY_MOOD[mood]}" fill="none" stroke="var(--_l)" stroke-linecap="round"/></g>`
  )
}
