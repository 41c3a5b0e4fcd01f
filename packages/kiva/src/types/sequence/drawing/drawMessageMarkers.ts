// Draws arrowheads, numbers and dots on messages.
import { escapeXml } from '../../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../../shapes/shapeSvgElements.ts'
import { writeMarker } from '../../../svg/edgeMarkersAndLabels.ts'
import type { SequenceNumberBadge } from '../layout/sequenceDiagramLayout.ts'
import { NUMBER_BADGE_SIZE } from '../layout/sequenceDiagramSettings.ts'
import { HeadKind } from '../sequenceMessageTypes.ts'

const HEAD_LENGTH = 8
const HALF_CHEVRON_HEIGHT = 4.5
const STICK_HEIGHT = 5

/** Distance between the end of a line and the tip of its arrowhead. */
export function gapBeforeArrowTip(head: HeadKind): number {
  if (head === HeadKind.arrow) return 7
  return head === HeadKind.cross ? 4 : 0
}

/**
 * Draws an arrowhead with its tip at (`x`, `y`). `direction` is 1 for right and -1 for left. For half arrowheads,
 * `side` is 1 for the half below the line and -1 for the half above it.
 */
export function drawArrowHead(
  head: HeadKind,
  x: number,
  y: number,
  direction: number,
  side: number,
  fill: string,
  stroke = 'none',
): string {
  const baseX = x - HEAD_LENGTH * direction
  if (head === HeadKind.arrow) return writeMarker('arrow_point', x, y, direction, 0, fill, stroke)
  if (head === HeadKind.cross) return writeMarker('arrow_cross', x, y, direction, 0, fill, stroke)
  if (head === HeadKind.chevron) {
    const d = formatSvgNumbers`M${baseX},${y - HALF_CHEVRON_HEIGHT}L${x},${y}L${baseX},${y + HALF_CHEVRON_HEIGHT}`
    return `<path class="kiva-marker" d="${d}" stroke-linejoin="round"/>`
  }
  if (head === HeadKind.half) {
    const d = formatSvgNumbers`M${x},${y}L${baseX},${y + HALF_CHEVRON_HEIGHT * side}V${y}Z`
    return `<path class="kiva-marker" d="${d}" fill="${fill}" stroke="${stroke}"/>`
  }
  if (head === HeadKind.stick)
    return `<path class="kiva-marker" d="${formatSvgNumbers`M${x},${y}L${baseX},${y + STICK_HEIGHT * side}`}"/>`
  return ''
}

export function drawNumberBadge(
  { text, w }: SequenceNumberBadge,
  x: number,
  y: number,
  fontSize: number,
): string {
  const backgroundRect = rectElement(
    x - w / 2,
    y - NUMBER_BADGE_SIZE / 2,
    w,
    NUMBER_BADGE_SIZE,
    ' rx="8" fill="var(--_l)" stroke="none"',
  )
  const textAttrs = formatSvgNumbers`x="${x}" y="${y + 0.35 * fontSize}" text-anchor="middle" font-size="${fontSize}"`
  const number = `<text ${textAttrs} fill="var(--_bg)" stroke="none">${escapeXml(text)}</text>`
  return `<g class="kiva-sequence-number">${backgroundRect}${number}</g>`
}

export const CENTRAL_CONNECTION_DOT_RADIUS = 4

/** Draws the dot on a lifeline that "()" adds to one end of a message, as in "A->>()B". */
export function drawCentralDot(lifelineX: number, y: number, fill: string, stroke = 'none'): string {
  return `<circle class="kiva-central" ${formatSvgNumbers`cx="${lifelineX}" cy="${y}" r="${CENTRAL_CONNECTION_DOT_RADIUS}"`} fill="${fill}" stroke="${stroke}"/>`
}
