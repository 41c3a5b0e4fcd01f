// Calculates the positions of the time scale and the rows of a gantt chart.
import type { RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { widestLabelWidth } from '../../svg/legend.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { TaskWithDates } from './arrangeRows.ts'
import { formatAxisDate } from './axis/formatAxisDate.ts'
import { DAY_MS, startOfDay } from './dates/calendar.ts'
import type { GanttModel } from './ganttModel.ts'
import { TIME_FORMAT } from './ganttSchedule.ts'
import type { GanttSettings } from './settings.ts'

const MIN_PLOT_WIDTH = 240
const MIN_WIDTH = 280

/** The parts of the layout that don't depend on the number of rows. */
export interface GanttTimeScale {
  /** The earliest start and the latest end of all tasks, as timestamps. */
  start: number
  end: number
  plotLeft: number
  plotRight: number
  /** Labels next to bars should end before this x coordinate. */
  rightEdge: number
  xOf: (time: number) => number
  /** Top of the grid lines, which may start above the first row. */
  gridTop: number
  rowsTop: number
  hasTopAxis: boolean
  tickLabel: (time: number) => string
  tickLabelWidth: number
}

export interface GanttPlotArea extends GanttTimeScale {
  rowsBottom: number
}

const hasTime = ({ startTime, endTime }: TaskWithDates) =>
  [startTime, endTime].some(date => date.getTime() !== startOfDay(date).getTime())

export function layoutScale(
  model: GanttModel,
  datedTasks: readonly TaskWithDates[],
  sectionLabels: ReadonlyMap<string, LabelBlock>,
  titleHeight: number,
  settings: GanttSettings,
  { measurer, padding }: DrawingSettings,
  options: RenderOptions,
): GanttTimeScale {
  let [start, end] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const { startTime, endTime } of datedTasks) {
    start = Math.min(start, startTime.getTime())
    end = Math.max(end, endTime.getTime())
  }

  const sectionWidth = widestLabelWidth([...sectionLabels.values()])
  const dayFormat = model.dateFormat === 'D' ? '%d' : undefined
  const clockFormat = /h/i.test(model.dateFormat) ? '%H:%M' : '%M:%S'
  const timeFormat = TIME_FORMAT.test(model.dateFormat.trim()) ? clockFormat : '%m-%d %H:%M'
  const defaultFormat = end - start < 2 * DAY_MS && datedTasks.some(hasTime) ? timeFormat : '%Y-%m-%d'
  const axisFormat = model.axisFormat || dayFormat || settings.axisFormat || defaultFormat
  const tickLabel = (time: number) => formatAxisDate(axisFormat, new Date(time))
  const widthAt = (time: number) => measurer.width(tickLabel(time), settings.axisFontSize, 0)
  const tickLabelWidth = Math.max(widthAt(start), widthAt(end))

  const leftPadding = Math.max(sectionWidth > 0 ? sectionWidth + 24 : 0, tickLabelWidth / 2)
  const plotLeft = padding + (settings.leftPadding ?? leftPadding)
  const rightPadding = settings.rightPadding ?? Math.max(16, tickLabelWidth / 2)
  const totalWidth = clampWidthToMax(options, settings.useWidth, MIN_WIDTH)
  const plotWidth = Math.max(MIN_PLOT_WIDTH, totalWidth - plotLeft - rightPadding - padding)
  const plotRight = plotLeft + plotWidth
  const pixelsPerMs = end > start ? plotWidth / (end - start) : 0

  const hasTopAxis = model.topAxis || settings.topAxis
  const { topPadding, gridLineStartPadding } = settings
  const minRowsTop = padding + titleHeight + (hasTopAxis ? settings.axisBand : 0)
  const rowsTop = Math.max(minRowsTop, topPadding ?? 0)
  // The grid may start above the first row, but never covers the title or the top axis.
  const gridLift =
    topPadding === undefined || gridLineStartPadding === undefined
      ? 0
      : Math.max(0, Math.min(topPadding - gridLineStartPadding, rowsTop - minRowsTop))
  return {
    start,
    end,
    plotLeft,
    plotRight,
    rightEdge: plotRight + rightPadding,
    xOf: time => plotLeft + (pixelsPerMs ? (time - start) * pixelsPerMs : plotWidth / 2),
    gridTop: rowsTop - gridLift,
    rowsTop,
    hasTopAxis,
    tickLabel,
    tickLabelWidth,
  }
}
