// What stands on and at the ends of messages.
import { escapeXml } from '../../../drawing/escape.ts'
import { path, rectAt } from '../../../shapes/outlines.ts'
import { writeMarker } from '../../../svg/edges.ts'
import { BADGE_SIZE } from '../layout/measures.ts'
import type { Badge } from '../layout/scene.ts'
import { HeadKind } from '../messageTypes.ts'

/**
 * Draws the heads of messages, the badges with their numbers and the central dots, and returns
 * each as SVG markup. A line and its head have to agree: headGap says how much shorter the line
 * must be, and drawArrowHead puts the tip at the full length.
 */
const HEAD_LENGTH = 8
const CHEVRON_HALF = 4.5
const STICK_HEIGHT = 5

/** How far before its head a line ends. */
export function headGap(head: HeadKind): number {
  // Arrows and crosses need the line to stop early. The other kinds let it run up to the tip.
  if (head === HeadKind.arrow) return 7
  return head === HeadKind.cross ? 4 : 0
}

/** Its tip is at (x, y). `direction` is 1 to the right; the barb of a half head lies below the line at `side` 1. */
export function drawArrowHead(
  head: HeadKind,
  x: number,
  y: number,
  direction: number,
  side: number,
  fill: string,
): string {
  // The end away from the tip: for a tip at 100 it is 92 when pointing right and 108 when pointing
  // left.
  const back = x - HEAD_LENGTH * direction
  if (head === HeadKind.arrow) return writeMarker('arrow_point', x, y, direction, 0, fill)
  if (head === HeadKind.cross) return writeMarker('arrow_cross', x, y, direction, 0, fill)
  if (head === HeadKind.chevron) {
    const d = path`M${back},${y - CHEVRON_HALF}L${x},${y}L${back},${y + CHEVRON_HALF}`
    return `<path class="kiva-marker" d="${d}" stroke-linejoin="round"/>`
  }
  if (head === HeadKind.half) {
    // With the tip at (100, 50), direction 1 and side 1, the triangle runs through (92, 54.5) and
    // (92, 50), so its flat edge lies on the line.
    const d = path`M${x},${y}L${back},${y + CHEVRON_HALF * side}V${y}Z`
    return `<path class="kiva-marker" d="${d}" fill="${fill}" stroke="none"/>`
  }
  if (head === HeadKind.stick)
    return `<path class="kiva-marker" d="${path`M${x},${y}L${back},${y + STICK_HEIGHT * side}`}"/>`
  return ''
}

export function drawNumberBadge({ text, w }: Badge, x: number, y: number, smallSize: number): string {
  const plate = rectAt(x - w / 2, y - BADGE_SIZE / 2, w, BADGE_SIZE, ' rx="8" fill="var(--_l)" stroke="none"')
  // The plate is centered on `y`, but text is placed by its baseline, hence the shift by 0.35 of
  // the font size.
  const place = path`x="${x}" y="${y + 0.35 * smallSize}" text-anchor="middle" font-size="${smallSize}"`
  const number = `<text ${place} fill="var(--_bg)" stroke="none">${escapeXml(text)}</text>`
  return `<g class="kiva-sequence-number">${plate}${number}</g>`
}

export const CENTRAL_RADIUS = 4

export function drawCentralDot(x: number, y: number, fill: string): string {
  return `<circle class="kiva-central" ${path`cx="${x}" cy="${y}" r="${CENTRAL_RADIUS}"`} fill="${fill}" stroke="none"/>`
}
