// Writes the elements of horizontal and vertical timelines.
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, pathElement, rectElement } from '../../shapes/shapeSvgElements.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { MeasuredTimelinePeriod, MeasuredTimelineSection, TimelineTextBox } from './measureTimeline.ts'

const ROUNDED_STYLE = ' style="rx:var(--_r)"'
const LINE_COLOR = 'var(--_l)'

function writeBox(
  { label, height }: TimelineTextBox,
  x: number,
  y: number,
  width: number,
  fill: string,
  textAttrs: string,
): string {
  const text = writeLabelText(label, x + width / 2, y + height / 2, textAttrs)
  return rectElement(x, y, width, height, ` fill="${fill}"${ROUNDED_STYLE}`) + text
}

export function writeSectionBar(
  { color, ink }: MeasuredTimelineSection,
  box: TimelineTextBox,
  x: number,
  y: number,
  width: number,
): string {
  return writeBox(box, x, y, width, color, ` font-weight="var(--_hw)"${ink}`)
}

/** Groups the name of a section and its periods in one element. Periods before the first section aren't grouped. */
export function wrapInSectionGroup({ name }: MeasuredTimelineSection, content: string): string {
  if (name === undefined) return content
  return `<g class="kiva-cluster kiva-section" data-id="${decodeAndEscape(name.trim())}">${content}</g>`
}

export function writeEvent(
  { label, height }: TimelineTextBox,
  color: string,
  x: number,
  y: number,
  width: number,
): string {
  const box = rectElement(x, y, width, height, ` fill="${color}" fill-opacity="0.16"${ROUNDED_STYLE}`)
  const text = writeLabelText(
    label,
    x + width / 2,
    y + height / 2,
    formatSvgNumbers` font-size="${label.size}"`,
  )
  return `<g class="kiva-node kiva-event">${box}${text}</g>`
}

/** `connector` is the line from the period's box to its events. It crosses the axis at the dot. */
export function writePeriod(
  measured: MeasuredTimelinePeriod,
  [x, y, width, height]: readonly [x: number, y: number, width: number, height: number],
  connector: string,
  [dotX, dotY]: readonly [x: number, y: number],
  events: string,
): string {
  const { period, label, color, ink } = measured
  const box = writeBox({ label, height }, x, y, width, color, ink)
  const line = pathElement(connector, ' class="kiva-edge" fill="none" stroke="var(--_b)"')
  const dot = `<circle class="kiva-dot" ${formatSvgNumbers`cx="${dotX}" cy="${dotY}"`} r="4" fill="${color}" stroke="var(--_bg)" stroke-width="2"/>`
  const id = decodeAndEscape(period.text.trim())
  return `<g class="kiva-node kiva-period" data-id="${id}">${box}${line}${dot}${events}</g>`
}

/** Writes the axis with an arrowhead at its end, which points to the right or down. */
export function timelineAxisToSvg(pathData: string, endX: number, endY: number, isVertical: boolean): string {
  const axis = pathElement(pathData, ` class="kiva-axis" fill="none" stroke="${LINE_COLOR}"`)
  return axis + writeMarker('arrow_point', endX, endY, isVertical ? 0 : 1, isVertical ? 1 : 0, LINE_COLOR)
}
