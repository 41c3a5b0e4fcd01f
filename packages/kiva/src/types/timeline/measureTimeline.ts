// The boxes of a timeline before they are placed: their labels, sizes and colours.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { seriesInkAttr } from '../../drawing/current.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { widestOf } from '../../svg/legend.ts'
import { layoutWrappedLabel } from '../../text/fitLabel.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { TimelineModel, TimelinePeriod } from './parseTimeline.ts'

/** Around the text of a box, both sides together. */
export const BOX_PADDING = 24
const BOX_HEIGHT_PADDING = 16
export const GAP = 20
/** From the boxes of periods over the axis to those of events, in a timeline that runs down. */
const AXIS_ROOM = 48

export interface TimelineBox {
  label: LabelBlock
  height: number
}

export interface MeasuredPeriod extends TimelineBox {
  period: TimelinePeriod
  events: readonly TimelineBox[]
  color: string
  ink: string
}

export interface MeasuredSection {
  /** Absent for the periods before the first section. */
  name?: string
  color: string
  ink: string
  periods: MeasuredPeriod[]
}

export interface MeasuredTimeline {
  sections: readonly MeasuredSection[]
  hasPeriods: boolean
  periodWidth: number
  eventWidth: number
  bodyWidth: number
  title: LabelBlock
  /** A label of a section that may be so wide. */
  sectionBox: (name: string, width: number) => TimelineBox
}

const inkOn = (slot: number) => seriesInkAttr(slot) || ' fill="var(--_bg)"'

function boxOf(label: LabelBlock, size: number): TimelineBox {
  return { label, height: Math.max(label.height, Math.round(1.5 * size)) + BOX_HEIGHT_PADDING }
}

export function measureTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
  isVertical: boolean,
): MeasuredTimeline {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const { maxWidth = 0 } = options
  const budget = isVertical && maxWidth > 0 ? maxWidth - 2 * padding : Number.POSITIVE_INFINITY
  const labels = layoutLabels(model, measurer, fontSize, smallSize, budget, isVertical)
  const periodWidth = labels.periodWidth + BOX_PADDING
  const eventWidth = isVertical ? labels.eventWidth + BOX_PADDING : periodWidth

  const isOneColor = configValue(configSection(config, 'timeline'), 'disableMulticolor') === true
  const hasSections = model.sections.length > 0
  const sections = model.sections.map(
    (name, slot): MeasuredSection => ({ name, color: seriesColor(slot), ink: inkOn(slot), periods: [] }),
  )
  const before: MeasuredSection = { color: 'var(--_m)', ink: ' fill="var(--_bg)"', periods: [] }
  for (const [at, period] of model.periods.entries()) {
    const section = sections[period.sectionIndex] ?? before
    let { color, ink } = section
    if (!hasSections) {
      const slot = isOneColor ? 0 : at
      ;[color, ink] = [seriesColor(slot), inkOn(slot)]
    }
    section.periods.push({
      ...boxOf(labels.periods[at]!, fontSize),
      period,
      events: labels.events[at]!.map(label => boxOf(label, smallSize)),
      color,
      ink,
    })
  }
  if (before.periods.length > 0) sections.unshift(before)

  const hasPeriods = model.periods.length > 0
  let bodyWidth = 0
  if (isVertical) {
    const hasEvents = model.periods.some(({ events }) => events.length > 0)
    const beside = hasEvents ? AXIS_ROOM + eventWidth : 32
    bodyWidth = periodWidth + (hasPeriods ? beside : 0)
  } else {
    const columns = sections.reduce((sum, { periods }) => sum + Math.max(periods.length, 1), 0)
    if (columns > 0) bodyWidth = columns * (periodWidth + GAP) - GAP + (hasPeriods ? GAP : 0)
  }
  return {
    sections,
    hasPeriods,
    periodWidth,
    eventWidth,
    bodyWidth,
    title: layoutWrappedLabel(model.title, measurer, fontSize, Math.max(bodyWidth, 320), BOLD),
    sectionBox: (name, width) =>
      boxOf(layoutWrappedLabel(name, measurer, fontSize, width - BOX_PADDING, BOLD), fontSize),
  }
}

/** Widths of text. Where a label doesn't fit, boxes grow as far as they may before anything is cut. */
function layoutLabels(
  { periods }: TimelineModel,
  measurer: TextMeasurer,
  fontSize: number,
  smallSize: number,
  budget: number,
  isVertical: boolean,
) {
  const room = budget - 96
  let periodWidth = Math.min(152, Math.max(80, Math.round(0.38 * room)))
  const ownWidth = Math.min(264, Math.max(110, room - periodWidth))
  const layoutAll = (layout: typeof layoutLiteralLabel) => {
    const eventWidth = isVertical ? ownWidth : periodWidth
    return {
      periods: periods.map(({ text }) => layout(text, measurer, fontSize, periodWidth)),
      events: periods.map(({ events }) => events.map(text => layout(text, measurer, smallSize, eventWidth))),
      periodWidth,
      eventWidth,
    }
  }
  const labels = layoutAll(layoutLiteralLabel)
  const widestEvent = widestOf(labels.events.flat())
  const widest = Math.max(widestOf(labels.periods), isVertical ? 0 : widestEvent)
  if (widest <= periodWidth && (!isVertical || widestEvent <= ownWidth)) return labels
  const most = budget === Number.POSITIVE_INFINITY ? 216 : periodWidth
  periodWidth = Math.min(Math.max(Math.ceil(widest), periodWidth), most)
  return layoutAll(layoutWrappedLabel)
}
