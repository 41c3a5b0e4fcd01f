// Where the time scale and the rows of a gantt chart lie.
import type { RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import type { Basics } from '../../svg/basics.ts'
import { widestOf } from '../../svg/legend.ts'
import type { LabelBlock } from '../../text/label.ts'
import { formatAxisDate } from './axis/formatAxisDate.ts'
import type { GanttModel } from './model.ts'
import type { DatedTask } from './rows.ts'
import type { GanttSettings } from './settings.ts'

const MIN_PLOT = 240
const MIN_WIDTH = 280

/** All that doesn't depend on how many rows there are. */
export interface GanttScale {
  /** The earliest start and the latest end. */
  start: number
  end: number
  plotLeft: number
  plotRight: number
  /** Where labels beside bars should end. */
  rightEdge: number
  xOf: (time: number) => number
  /** Where the lines of the grid begin, at or above the rows. */
  gridTop: number
  rowsTop: number
  hasTopAxis: boolean
  tickLabel: (time: number) => string
  tickLabelWidth: number
}

export interface GanttFrame extends GanttScale {
  rowsBottom: number
}

export function layoutScale(
  model: GanttModel,
  dated: readonly DatedTask[],
  sectionLabels: ReadonlyMap<string, LabelBlock>,
  titleRoom: number,
  settings: GanttSettings,
  { measurer, padding }: Basics,
  options: RenderOptions,
): GanttScale {
  // Without tasks, the range stays reversed, with an infinite start and end. The test `end >
  // start` below then fails and the scale is 0.
  let [start, end] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { startTime, endTime } of dated) {
    start = Math.min(start, startTime.getTime())
    end = Math.max(end, endTime.getTime())
  }

  const sectionWidth = widestOf([...sectionLabels.values()])
  const daysOnly = model.dateFormat === 'D' ? '%d' : undefined
  // An empty format counts as not set, because `||` skips it. The chart's own format comes first,
  // then the day of the month for dates written as "D", then the settings.
  const axisFormat = model.axisFormat || daysOnly || settings.axisFormat || '%Y-%m-%d'
  const tickLabel = (time: number) => formatAxisDate(axisFormat, new Date(time))
  const widthAt = (time: number) => measurer.width(tickLabel(time), settings.axisFontSize, 0)
  const tickLabelWidth = Math.max(widthAt(start), widthAt(end))

  const leftPadding = Math.max(sectionWidth > 0 ? sectionWidth + 24 : 0, tickLabelWidth / 2)
  const plotLeft = padding + (settings.leftPadding ?? leftPadding)
  const rightPadding = settings.rightPadding ?? Math.max(16, tickLabelWidth / 2)
  const total = clampWidthToMax(options, settings.useWidth, MIN_WIDTH)
  // The minimum wins over the total width. With a total of 280, `plotLeft` 132, right padding 30
  // and padding 8, only 110 would remain, so the plot gets 240 and ends at 372.
  const plotWidth = Math.max(MIN_PLOT, total - plotLeft - rightPadding - padding)
  const plotRight = plotLeft + plotWidth
  // Pixels per millisecond. It is 0 if all tasks lie at one moment, which avoids a division by
  // zero, and `xOf` then puts every time in the middle of the plot.
  const scale = end > start ? plotWidth / (end - start) : 0

  const hasTopAxis = model.topAxis || settings.topAxis
  const { topPadding, gridLineStartPadding } = settings
  const naturalTop = padding + titleRoom + (hasTopAxis ? settings.axisBand : 0)
  const rowsTop = Math.max(naturalTop, topPadding ?? 0)
  // Lifts the grid above the rows, but not into the title or the top axis. With `naturalTop` 38,
  // `topPadding` 50 and `gridLineStartPadding` 35, the rows start at 50. The wanted lift of 15 is
  // cut to 12, so the grid starts at 38.
  const gridLift =
    topPadding === undefined || gridLineStartPadding === undefined
      ? 0
      : Math.max(0, Math.min(topPadding - gridLineStartPadding, rowsTop - naturalTop))
  return {
    start,
    end,
    plotLeft,
    plotRight,
    rightEdge: plotRight + rightPadding,
    xOf: time => plotLeft + (scale ? (time - start) * scale : plotWidth / 2),
    gridTop: rowsTop - gridLift,
    rowsTop,
    hasTopAxis,
    tickLabel,
    tickLabelWidth,
  }
}
