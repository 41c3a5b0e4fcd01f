// Creates the boxes of a timeline with their labels, sizes and colors. They are placed later.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { seriesInkAttr } from '../../drawing/renderContext.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { widestLabelWidth } from '../../svg/legend.ts'
import { layoutWrappedLabel } from '../../text/fitTextToWidth.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { TimelineModel, TimelinePeriod } from './parseTimeline.ts'

/** Horizontal padding around the text of a box, left and right together. */
export const TIMELINE_BOX_PADDING = 24
/**
 * Vertical padding of a box, above and below the text together.
 */
const BOX_HEIGHT_PADDING = 16
export const TIMELINE_BOX_GAP = 20
/** Space between the boxes of periods and those of events in a vertical timeline. The axis runs through it. */
const AXIS_SPACE = 48

export interface TimelineTextBox {
  label: LabelBlock
  height: number
}

export interface MeasuredTimelinePeriod extends TimelineTextBox {
  period: TimelinePeriod
  events: readonly TimelineTextBox[]
  color: string
  /**
   * Text to insert into an SVG tag, not a bare color: the fallback value is a whole fill attribute
   * with a leading space.
   */
  ink: string
}

export interface MeasuredTimelineSection {
  /** Undefined for periods before the first section. */
  name?: string
  color: string
  ink: string
  periods: MeasuredTimelinePeriod[]
}

export interface MeasuredTimeline {
  sections: readonly MeasuredTimelineSection[]
  hasPeriods: boolean
  periodWidth: number
  /**
   * Equal to `periodWidth` in a horizontal timeline, where events sit in the column of their
   * period.
   */
  eventWidth: number
  /**
   * Width of everything but the title and the outer padding. It includes the space that the axis
   * needs beyond the boxes.
   */
  bodyWidth: number
  title: LabelBlock
  /** Creates the box for the name of a section. `width` is the width of the box. */
  createSectionBox: (name: string, width: number) => TimelineTextBox
}

const textInkOnSeries = (slot: number) => seriesInkAttr(slot) || ' fill="var(--_bg)"'

/**
 * The text area is at least one and a half times the font size high, so a box with an empty label
 * keeps its height. With size 16, a box is at least 24 + 16 = 40 high.
 */
function createTimelineTextBox(label: LabelBlock, size: number): TimelineTextBox {
  return { label, height: Math.max(label.height, Math.round(1.5 * size)) + BOX_HEIGHT_PADDING }
}

export function measureTimeline(
  model: TimelineModel,
  config: DiagramConfig,
  options: RenderOptions,
  isVertical: boolean,
): MeasuredTimeline {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const { maxWidth = 0 } = options
  // Only a vertical timeline adapts to `maxWidth`. A missing `maxWidth` or 0 means unlimited.
  const availableWidth = isVertical && maxWidth > 0 ? maxWidth - 2 * padding : Number.POSITIVE_INFINITY
  const labels = layoutLabels(model, measurer, fontSize, smallSize, availableWidth, isVertical)
  const periodWidth = labels.periodWidth + TIMELINE_BOX_PADDING
  const eventWidth = isVertical ? labels.eventWidth + TIMELINE_BOX_PADDING : periodWidth

  const isOneColor = readConfigValue(readConfigSection(config, 'timeline'), 'disableMulticolor') === true
  const hasSections = model.sections.length > 0
  const sections = model.sections.map(
    (name, slot): MeasuredTimelineSection => ({
      name,
      color: seriesColor(slot),
      ink: textInkOnSeries(slot),
      periods: [],
    }),
  )
  const unnamedSection: MeasuredTimelineSection = {
    color: 'var(--_m)',
    ink: ' fill="var(--_bg)"',
    periods: [],
  }
  for (const [at, period] of model.periods.entries()) {
    // Periods before the first section have index -1, which finds nothing here and selects the
    // unnamed section.
    const section = sections[period.sectionIndex] ?? unnamedSection
    let { color, ink } = section
    // Without sections, all periods are in the unnamed section, so its single color is replaced by
    // one for each period.
    if (!hasSections) {
      const slot = isOneColor ? 0 : at
      ;[color, ink] = [seriesColor(slot), textInkOnSeries(slot)]
    }
    section.periods.push({
      ...createTimelineTextBox(labels.periods[at]!, fontSize),
      period,
      events: labels.events[at]!.map(label => createTimelineTextBox(label, smallSize)),
      color,
      ink,
    })
  }
  // This has to come after the loop: a section added at the start would shift the others, and
  // `sectionIndex` would point to the wrong one.
  if (unnamedSection.periods.length > 0) sections.unshift(unnamedSection)

  const hasPeriods = model.periods.length > 0
  let bodyWidth = 0
  if (isVertical) {
    const hasEvents = model.periods.some(({ events }) => events.length > 0)
    // `AXIS_SPACE` must equal the distance between period and event boxes in `drawVertical`: 20 +
    // 14 + 14 = 48.
    const eventsWidth = hasEvents ? AXIS_SPACE + eventWidth : 32
    bodyWidth = periodWidth + (hasPeriods ? eventsWidth : 0)
  } else {
    // A section without periods still takes up one column, as in `drawHorizontal`. The last gap is
    // removed, then added again for the arrowhead if there is an axis: one period of width 176
    // needs 196.
    const columns = sections.reduce((sum, { periods }) => sum + Math.max(periods.length, 1), 0)
    if (columns > 0)
      bodyWidth =
        columns * (periodWidth + TIMELINE_BOX_GAP) - TIMELINE_BOX_GAP + (hasPeriods ? TIMELINE_BOX_GAP : 0)
  }
  return {
    sections,
    hasPeriods,
    periodWidth,
    eventWidth,
    bodyWidth,
    title: layoutWrappedLabel(model.title, measurer, fontSize, Math.max(bodyWidth, 320), BOLD_BIT),
    createSectionBox: (name, width) =>
      createTimelineTextBox(
        layoutWrappedLabel(name, measurer, fontSize, width - TIMELINE_BOX_PADDING, BOLD_BIT),
        fontSize,
      ),
  }
}

/**
 * If a word is too long, the boxes become wider, up to a limit. Only then is the word broken. All widths are without
 * padding.
 */
function layoutLabels(
  { periods }: TimelineModel,
  measurer: TextMeasurer,
  fontSize: number,
  smallSize: number,
  availableWidth: number,
  isVertical: boolean,
) {
  // Two box paddings and the axis space, 2 * 24 + 48, are not available for text. With 384
  // available, 288 remain: 109 for periods and 179 for events. The lower limits of 80 and 110 can
  // make the timeline wider than allowed.
  const textWidth = availableWidth - 96
  let periodWidth = Math.min(152, Math.max(80, Math.round(0.38 * textWidth)))
  const verticalEventWidth = Math.min(264, Math.max(110, textWidth - periodWidth))
  // Reads `periodWidth` when called, so the second call below uses the increased width.
  const layoutAll = (layout: typeof layoutLiteralLabel) => {
    const eventWidth = isVertical ? verticalEventWidth : periodWidth
    return {
      periods: periods.map(({ text }) => layout(text, measurer, fontSize, periodWidth)),
      events: periods.map(({ events }) => events.map(text => layout(text, measurer, smallSize, eventWidth))),
      periodWidth,
      eventWidth,
    }
  }
  const labels = layoutAll(layoutLiteralLabel)
  const neededEventWidth = widestLabelWidth(labels.events.flat())
  const neededWidth = Math.max(widestLabelWidth(labels.periods), isVertical ? 0 : neededEventWidth)
  if (neededWidth <= periodWidth && (!isVertical || neededEventWidth <= verticalEventWidth)) return labels
  // Only an unlimited width lets boxes grow, up to 216: a needed width of 180.3 becomes 181, and
  // 300 becomes 216. Otherwise the width stays, and the second layout just wraps the text.
  // Vertical event boxes keep their width in both cases.
  const maxPeriodWidth = availableWidth === Number.POSITIVE_INFINITY ? 216 : periodWidth
  periodWidth = Math.min(Math.max(Math.ceil(neededWidth), periodWidth), maxPeriodWidth)
  return layoutAll(layoutWrappedLabel)
}
