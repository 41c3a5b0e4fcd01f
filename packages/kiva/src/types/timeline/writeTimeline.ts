// The elements that timelines are made of, whichever way they run.
import { decodeAndEscape } from '../../drawing/escape.ts'
import { outlinePath, path, rectAt } from '../../shapes/outlines.ts'
import { writeMarker } from '../../svg/edges.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { MeasuredPeriod, MeasuredSection, TimelineBox } from './measureTimeline.ts'

const ROUNDED = ' style="rx:var(--_r)"'
const LINE = 'var(--_l)'

function writeBox(
  { label, height }: TimelineBox,
  x: number,
  y: number,
  width: number,
  fill: string,
  textAttrs: string,
): string {
  const text = writeLabelText(label, x + width / 2, y + height / 2, textAttrs)
  return rectAt(x, y, width, height, ` fill="${fill}"${ROUNDED}`) + text
}

export function writeSectionBar(
  { color, ink }: MeasuredSection,
  box: TimelineBox,
  x: number,
  y: number,
  width: number,
): string {
  return writeBox(box, x, y, width, color, ` font-weight="var(--_hw)"${ink}`)
}

/** Around the bar of a section and its periods. Periods before the first section have none. */
export function wrapSection({ name }: MeasuredSection, content: string): string {
  if (name === undefined) return content
  return `<g class="kiva-cluster kiva-section" data-id="${decodeAndEscape(name.trim())}">${content}</g>`
}

export function writeEvent(
  { label, height }: TimelineBox,
  color: string,
  x: number,
  y: number,
  width: number,
): string {
  const box = rectAt(x, y, width, height, ` fill="${color}" fill-opacity="0.16"${ROUNDED}`)
  const text = writeLabelText(label, x + width / 2, y + height / 2, path` font-size="${label.size}"`)
  return `<g class="kiva-node kiva-event">${box}${text}</g>`
}

/** `connector` leads from the box over the dot on the axis to the events. */
export function writePeriod(
  measured: MeasuredPeriod,
  [x, y, width, height]: readonly [x: number, y: number, width: number, height: number],
  connector: string,
  [dotX, dotY]: readonly [x: number, y: number],
  events: string,
): string {
  const { period, label, color, ink } = measured
  const box = writeBox({ label, height }, x, y, width, color, ink)
  const line = outlinePath(connector, ' class="kiva-edge" fill="none" stroke="var(--_b)"')
  const dot = `<circle class="kiva-dot" ${path`cx="${dotX}" cy="${dotY}"`} r="4" fill="${color}" stroke="var(--_bg)" stroke-width="2"/>`
  const id = decodeAndEscape(period.text.trim())
  return `<g class="kiva-node kiva-period" data-id="${id}">${box}${line}${dot}${events}</g>`
}

/** With an arrowhead at its end, pointing right or down. */
export function writeAxis(line: string, endX: number, endY: number, isVertical: boolean): string {
  const axis = outlinePath(line, ` class="kiva-axis" fill="none" stroke="${LINE}"`)
  return axis + writeMarker('arrow_point', endX, endY, isVertical ? 0 : 1, isVertical ? 1 : 0, LINE)
}
