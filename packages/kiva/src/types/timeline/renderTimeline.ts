// Draws a timeline: periods on one side of the axis, and their events on the other.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { type MeasuredTimeline, measureTimeline, TIMELINE_BOX_GAP } from './measureTimeline.ts'
import type { TimelineModel } from './parseTimeline.ts'
import {
  timelineAxisToSvg,
  wrapInSectionGroup,
  writeEvent,
  writePeriod,
  writeSectionBar,
} from './writeTimeline.ts'

const TITLE_GAP = 16
const EVENT_GAP = 8
const ARROWHEAD_LENGTH = 7

export function renderTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  // A timeline with direction TD is vertical whatever `topDown` says. For LR, the callback has to
  // be able to draw both forms from the same model.
  return narrowestDrawing(
    options,
    model.direction === 'LR',
    ({ topDown }) => drawTimeline(model, config, options, topDown || model.direction === 'TD'),
    { mayCompact: false },
  )
}

interface TimelineBody {
  content: string
  /**
   * The y coordinate where the body ends, without the outer padding.
   */
  bottom: number
}

function drawTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
  isVertical: boolean,
): SvgDrawing {
  const { fontSize, padding } = resolveDrawingSettings(options)
  const timeline = measureTimeline(model, config, options, isVertical)
  const { title, bodyWidth } = timeline
  // The title can be wider than the body, which is then centered below it.
  const innerWidth = Math.max(bodyWidth, title.width)
  const left = padding + (innerWidth - bodyWidth) / 2
  // An empty title takes up no space, not even its gap.
  const top = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)
  const { content, bottom } = (isVertical ? drawVertical : drawHorizontal)(timeline, left, top)
  const width = Math.ceil(innerWidth + 2 * padding)
  const height = Math.ceil(Math.max(bottom + padding, 2 * padding))
  const heading = renderDiagramTitle(title, width / 2, padding + title.height / 2)
  const svg = writeSvgRoot('timeline', width, height, fontSize, options, model, heading + content)
  return { svg, width, height, links: [] }
}

/** Draws periods one below the other at the left of the axis, and their events at its right. */
function drawVertical(timeline: MeasuredTimeline, left: number, top: number): TimelineBody {
  const { sections, hasPeriods, periodWidth, eventWidth, bodyWidth, createSectionBox } = timeline
  const boxEnd = left + periodWidth
  // From here to `eventStart`, the distances must add up to the axis space in `measureTimeline`.
  // With a box that ends at 184, the axis is at 204, the elbow at 218 and the events start at 232.
  const axisX = boxEnd + TIMELINE_BOX_GAP
  const elbow = axisX + 14
  const eventStart = elbow + 14
  let y = top
  let groups = ''
  for (const section of sections) {
    let content = ''
    if (section.name !== undefined) {
      const bar = createSectionBox(section.name, bodyWidth)
      content += writeSectionBar(section, bar, left, y, bodyWidth)
      y += bar.height + 12
    }
    for (const period of section.periods) {
      const { height, color } = period
      const firstEventHeight = period.events[0]?.height ?? height
      // The period and its first event share this middle line, and the taller one starts at `y`.
      // With heights 40 and 37 and `y` = 8, the middle is 28 and the event starts at 9.5.
      const middle = y + Math.max(height, firstEventHeight) / 2
      let connector = formatSvgNumbers`M${boxEnd},${middle}H${axisX}`
      let eventTop = middle - firstEventHeight / 2
      let eventMiddle = middle
      let events = ''
      for (const event of period.events) {
        eventMiddle = eventTop + event.height / 2
        connector += formatSvgNumbers`M${elbow},${eventMiddle}H${eventStart}`
        events += writeEvent(event, color, eventStart, eventTop, eventWidth)
        eventTop += event.height + EVENT_GAP
      }
      // One line leaves the axis and runs down along the elbow to the last event, whose middle is
      // still in `eventMiddle`. The short lines from the elbow to each event were added in the
      // loop.
      if (events) connector += formatSvgNumbers`M${axisX},${middle}H${elbow}V${eventMiddle}`
      const box = [left, middle - height / 2, periodWidth, height] as const
      content += writePeriod(period, box, connector, [axisX, middle], events)
      // `eventTop` is one gap too far after the last event. Without events, the bottom of the
      // period's box is the larger value.
      y = Math.max(middle + height / 2, eventTop - EVENT_GAP) + TIMELINE_BOX_GAP
    }
    // Together with the 12 below the bar, this makes 20, the gap that is removed after the loop.
    // So a final section without periods ends exactly at its bar.
    if (section.periods.length === 0) y += EVENT_GAP
    groups += wrapInSectionGroup(section, content)
  }
  if (sections.length > 0) y -= TIMELINE_BOX_GAP
  if (!hasPeriods) return { content: groups, bottom: y }
  // The axis extends one gap beyond the last box, so that its arrowhead is visible. It comes
  // before the groups in the SVG, so that they are painted over it.
  y += TIMELINE_BOX_GAP
  return {
    content:
      timelineAxisToSvg(formatSvgNumbers`M${axisX},${top}V${y - ARROWHEAD_LENGTH}`, axisX, y, true) + groups,
    bottom: y,
  }
}

/** Draws periods next to each other above the axis, and their events below it. */
function drawHorizontal(timeline: MeasuredTimeline, left: number, top: number): TimelineBody {
  const { sections, hasPeriods, periodWidth, bodyWidth, createSectionBox } = timeline
  const columnDistance = periodWidth + TIMELINE_BOX_GAP
  // Width of a number of columns without the gap after the last one: two columns of 176 are 2 *
  // 196 - 20 = 372 wide. An empty section counts as one column, which must match `bodyWidth`.
  const widthOf = (count: number) => Math.max(count, 1) * columnDistance - TIMELINE_BOX_GAP
  // All bars are measured before drawing, because they share the height of the tallest. The list
  // keeps an entry for the unnamed section, so that its indexes match `sections`.
  const bars = sections.map(({ name, periods }) =>
    name === undefined ? undefined : createSectionBox(name, widthOf(periods.length)),
  )
  const barHeight = bars.reduce((max, bar) => Math.max(max, bar?.height ?? 0), 0)
  const boxHeight = sections
    .flatMap(({ periods }) => periods)
    .reduce((max, { height }) => Math.max(max, height), 0)
  const boxTop = top + (barHeight > 0 ? barHeight + 8 : 0)
  const axisY = boxTop + boxHeight + (boxHeight > 0 ? TIMELINE_BOX_GAP : 0)
  const eventStart = axisY + TIMELINE_BOX_GAP
  // Without periods there is no axis, and the drawing ends below the section bars.
  let bottom = hasPeriods ? axisY + 12 : top + barHeight
  let x = left
  let groups = ''
  for (const [at, section] of sections.entries()) {
    const bar = bars[at]
    const width = widthOf(section.periods.length)
    let content = bar ? writeSectionBar(section, { ...bar, height: barHeight }, x, top, width) : ''
    for (const [column, period] of section.periods.entries()) {
      const boxX = x + column * columnDistance
      const middle = boxX + periodWidth / 2
      // Runs from the period through the axis to its first event, or stops at the axis if there
      // are no events.
      let connector = formatSvgNumbers`M${middle},${boxTop + boxHeight}V${period.events.length > 0 ? eventStart : axisY}`
      let eventTop = eventStart
      let events = ''
      for (const event of period.events) {
        // Bridges the gap between two events. `events` is still empty at the first one, which the
        // connector already reaches.
        if (events) connector += formatSvgNumbers`M${middle},${eventTop - EVENT_GAP}V${eventTop}`
        events += writeEvent(event, period.color, boxX, eventTop, periodWidth)
        eventTop += event.height + EVENT_GAP
      }
      bottom = Math.max(bottom, eventTop - EVENT_GAP)
      // All periods get the height of the tallest, so their boxes end on one line and the
      // connectors start there.
      const box = [boxX, boxTop, periodWidth, boxHeight] as const
      content += writePeriod(period, box, connector, [middle, axisY], events)
    }
    groups += wrapInSectionGroup(section, content)
    x += width + TIMELINE_BOX_GAP
  }
  if (!hasPeriods) return { content: groups, bottom }
  // `bodyWidth` includes one gap after the last box, which leaves room for the arrowhead.
  const end = left + bodyWidth
  return {
    content:
      timelineAxisToSvg(formatSvgNumbers`M${left},${axisY}H${end - ARROWHEAD_LENGTH}`, end, axisY, false) +
      groups,
    bottom,
  }
}
