// Draws periods along an axis, each with its events on the other side.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { GAP, type MeasuredTimeline, measureTimeline } from './measureTimeline.ts'
import type { TimelineModel } from './parseTimeline.ts'
import { wrapSection, writeAxis, writeEvent, writePeriod, writeSectionBar } from './writeTimeline.ts'

const TITLE_GAP = 16
const EVENT_GAP = 8
/** The length of the axis' arrowhead. */
const HEAD = 7

export function renderTimeline(model: TimelineModel, config: DiagramConfig, options: RenderOptions): Drawing {
  return narrowestDrawing(
    options,
    model.direction === 'LR',
    ({ topDown }) => drawTimeline(model, config, options, topDown || model.direction === 'TD'),
    { mayCompact: false },
  )
}

interface Body {
  content: string
  bottom: number
}

function drawTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
  isVertical: boolean,
): Drawing {
  const { fontSize, padding } = drawingBasics(options)
  const timeline = measureTimeline(model, config, options, isVertical)
  const { title, bodyWidth } = timeline
  const innerWidth = Math.max(bodyWidth, title.width)
  const left = padding + (innerWidth - bodyWidth) / 2
  const top = padding + (title.height > 0 ? title.height + TITLE_GAP : 0)
  const { content, bottom } = (isVertical ? drawDown : drawAcross)(timeline, left, top)
  const width = Math.ceil(innerWidth + 2 * padding)
  const height = Math.ceil(Math.max(bottom + padding, 2 * padding))
  const heading = writeTitle(title, width / 2, padding + title.height / 2)
  const svg = writeSvgRoot('timeline', width, height, fontSize, options, model, heading + content)
  return { svg, width, height, links: [] }
}

/** Periods below each other at the left of the axis, their events at its right. */
function drawDown(timeline: MeasuredTimeline, left: number, top: number): Body {
  const { sections, hasPeriods, periodWidth, eventWidth, bodyWidth, sectionBox } = timeline
  const boxEnd = left + periodWidth
  const axis = boxEnd + GAP
  const elbow = axis + 14
  const eventStart = elbow + 14
  let y = top
  let groups = ''
  for (const section of sections) {
    let content = ''
    if (section.name !== undefined) {
      const bar = sectionBox(section.name, bodyWidth)
      content += writeSectionBar(section, bar, left, y, bodyWidth)
      y += bar.height + 12
    }
    for (const period of section.periods) {
      const { height, color } = period
      const first = period.events[0]?.height ?? height
      const middle = y + Math.max(height, first) / 2
      let connector = path`M${boxEnd},${middle}H${axis}`
      let eventTop = middle - first / 2
      let eventMiddle = middle
      let events = ''
      for (const event of period.events) {
        eventMiddle = eventTop + event.height / 2
        connector += path`M${elbow},${eventMiddle}H${eventStart}`
        events += writeEvent(event, color, eventStart, eventTop, eventWidth)
        eventTop += event.height + EVENT_GAP
      }
      if (events) connector += path`M${axis},${middle}H${elbow}V${eventMiddle}`
      const box = [left, middle - height / 2, periodWidth, height] as const
      content += writePeriod(period, box, connector, [axis, middle], events)
      y = Math.max(middle + height / 2, eventTop - EVENT_GAP) + GAP
    }
    if (section.periods.length === 0) y += EVENT_GAP
    groups += wrapSection(section, content)
  }
  if (sections.length > 0) y -= GAP
  if (!hasPeriods) return { content: groups, bottom: y }
  y += GAP
  return { content: writeAxis(path`M${axis},${top}V${y - HEAD}`, axis, y, true) + groups, bottom: y }
}

/** Periods beside each other above the axis, their events below it. */
function drawAcross(timeline: MeasuredTimeline, left: number, top: number): Body {
  const { sections, hasPeriods, periodWidth, bodyWidth, sectionBox } = timeline
  const pitch = periodWidth + GAP
  const widthOf = (count: number) => Math.max(count, 1) * pitch - GAP
  const bars = sections.map(({ name, periods }) =>
    name === undefined ? undefined : sectionBox(name, widthOf(periods.length)),
  )
  const barHeight = bars.reduce((most, bar) => Math.max(most, bar?.height ?? 0), 0)
  const boxHeight = sections
    .flatMap(({ periods }) => periods)
    .reduce((most, { height }) => Math.max(most, height), 0)
  const boxTop = top + (barHeight > 0 ? barHeight + 8 : 0)
  const axis = boxTop + boxHeight + (boxHeight > 0 ? GAP : 0)
  const eventStart = axis + GAP
  let bottom = hasPeriods ? axis + 12 : top + barHeight
  let x = left
  let groups = ''
  for (const [at, section] of sections.entries()) {
    const bar = bars[at]
    const width = widthOf(section.periods.length)
    let content = bar ? writeSectionBar(section, { ...bar, height: barHeight }, x, top, width) : ''
    for (const [column, period] of section.periods.entries()) {
      const boxX = x + column * pitch
      const middle = boxX + periodWidth / 2
      let connector = path`M${middle},${boxTop + boxHeight}V${period.events.length > 0 ? eventStart : axis}`
      let eventTop = eventStart
      let events = ''
      for (const event of period.events) {
        if (events) connector += path`M${middle},${eventTop - EVENT_GAP}V${eventTop}`
        events += writeEvent(event, period.color, boxX, eventTop, periodWidth)
        eventTop += event.height + EVENT_GAP
      }
      bottom = Math.max(bottom, eventTop - EVENT_GAP)
      const box = [boxX, boxTop, periodWidth, boxHeight] as const
      content += writePeriod(period, box, connector, [middle, axis], events)
    }
    groups += wrapSection(section, content)
    x += width + GAP
  }
  if (!hasPeriods) return { content: groups, bottom }
  const end = left + bodyWidth
  return { content: writeAxis(path`M${left},${axis}H${end - HEAD}`, end, axis, false) + groups, bottom }
}
