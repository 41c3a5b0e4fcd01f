// Writes the time axis: ticks with their labels, vertical markers, days off, and the line for the current time.
import type { TextMeasurer } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, pathElement, rectElement } from '../../shapes/shapeSvgElements.ts'
import { splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { TaskWithDates } from './arrangeRows.ts'
import { autoTickInterval, tickIntervalDates } from './axis/tickTimes.ts'
import { createLaneAllocator } from './createLaneAllocator.ts'
import { addDays, addToDate, fullDaysBetween, startOfDay } from './dates/calendar.ts'
import type { GanttModel } from './ganttModel.ts'
import type { GanttSchedule } from './ganttSchedule.ts'
import type { GanttPlotArea } from './layoutScale.ts'
import type { GanttSettings } from './settings.ts'
import { oneLineLabel } from './writeTasks.ts'

const LABEL_GAP = 8
const MAX_SHADED_YEARS = 6

interface WrittenLabels {
  svg: string
  /** Right edge of the rightmost label. */
  right: number
}

function tickTimes(model: GanttModel, plotArea: GanttPlotArea, settings: GanttSettings): number[] {
  const { start, end, tickLabelWidth } = plotArea
  const plotWidth = plotArea.plotRight - plotArea.plotLeft
  const setting = model.tickInterval || settings.tickInterval || ''
  const weekday = model.weekday || settings.weekday || 'sunday'
  const count = Math.max(2, Math.min(10, Math.floor(plotWidth / (tickLabelWidth + 24))))
  const configuredTicks = tickIntervalDates(setting, weekday, start, end, Math.ceil(plotWidth / 3))
  // At intervals of weeks or months, a short chart may contain only a single tick or none. Choose the interval
  // automatically in that case. But keep a single month: with a format such as "%b", other ticks would write "Feb" in the
  // middle of February.
  const minTicks = setting.endsWith('month') ? 1 : 2
  return configuredTicks && configuredTicks.length >= minTicks
    ? configuredTicks
    : autoTickInterval(start, end, count)
}

/**
 * Writes the grid lines and the tick labels. The labels are below the rows, and also above them if the chart has a top
 * axis.
 */
export function writeTicks(
  model: GanttModel,
  plotArea: GanttPlotArea,
  settings: GanttSettings,
  measurer: TextMeasurer,
): WrittenLabels & { grid: string } {
  const { gridTop, rowsBottom, hasTopAxis } = plotArea
  const { axisFontSize, axisBand } = settings
  const baseline = axisFontSize * 0.35
  let [grid, below, above] = ['', '', '']
  let right = Number.NEGATIVE_INFINITY
  let last: string | undefined
  for (const time of tickTimes(model, plotArea, settings)) {
    const x = plotArea.xOf(time)
    grid += formatSvgNumbers`M${x},${gridTop}V${rowsBottom}`
    const label = plotArea.tickLabel(time)
    const width = measurer.width(label, axisFontSize, 0)
    if (x - width / 2 < right + LABEL_GAP || label === last) continue
    right = x + width / 2
    last = label
    const write = (y: number) =>
      `<text ${formatSvgNumbers`x="${x}" y="${y + baseline}"`} text-anchor="middle">${escapeXml(label)}</text>`
    below += write(rowsBottom + axisBand / 2 + 2)
    if (hasTopAxis) above += write(gridTop - axisBand / 2 - 2)
  }
  return { grid, svg: below + above, right }
}

/**
 * Writes vertical markers as lines across all rows. Their names are below the axis, one below the other if they would
 * overlap.
 */
export function writeMarkers(
  markers: readonly TaskWithDates[],
  plotArea: GanttPlotArea,
  { fontSize, axisBand }: GanttSettings,
  measurer: TextMeasurer,
  padding: number,
): WrittenLabels & { lines: string; height: number } {
  const lineHeight = Math.round(1.5 * fontSize)
  const top = plotArea.rowsBottom + axisBand + 4
  const takeLane = createLaneAllocator(markers.length)
  let [lines, svg, laneCount] = ['', '', 0]
  let right = Number.NEGATIVE_INFINITY
  for (const task of [...markers].sort((a, b) => a.startTime.getTime() - b.startTime.getTime())) {
    const x = plotArea.xOf(task.startTime.getTime())
    const label = oneLineLabel(task.task, measurer, fontSize)
    const center = Math.max(padding + label.width / 2, x)
    const end = center + label.width / 2
    const lane = takeLane(center - label.width / 2 - LABEL_GAP, end)
    laneCount = Math.max(laneCount, lane + 1)
    right = Math.max(right, end)
    const id = ` data-id="${decodeAndEscape(task.id)}"`
    lines += pathElement(
      formatSvgNumbers`M${x},${plotArea.gridTop}V${plotArea.rowsBottom}`,
      ` class="kiva-vert"${id}`,
    )
    svg += writeLabelText(label, center, top + (lane + 0.5) * lineHeight, ` class="kiva-vert-label"${id}`)
  }
  return { lines, svg, right, height: laneCount > 0 ? 4 + laneCount * lineHeight : 0 }
}

/**
 * Shades the days off. In charts that cover many years, single days would be too narrow to see, so nothing is shaded.
 */
export function writeDaysOff(
  { includes, excludes }: GanttModel,
  { createDayOffCheck }: GanttSchedule,
  plotArea: GanttPlotArea,
): string {
  const { start, end, rowsTop, rowsBottom, plotLeft, plotRight } = plotArea
  const chartStart = new Date(start)
  if (includes.size + excludes.size === 0 || end >= addToDate(chartStart, MAX_SHADED_YEARS, 'y').getTime())
    return ''
  const isDayOff = createDayOffCheck(chartStart)
  const clampToPlot = (x: number) => Math.min(plotRight, Math.max(plotLeft, x))
  const startOfDayAt = (day: number) => startOfDay(addDays(chartStart, day)).getTime()
  let shades = ''
  let runStart: number | undefined
  const lastDay = fullDaysBetween(chartStart, new Date(end))
  for (let day = 0; day <= lastDay + 1; day++) {
    if (day <= lastDay && isDayOff(day)) runStart ??= day
    else if (runStart !== undefined) {
      const left = clampToPlot(plotArea.xOf(startOfDayAt(runStart)))
      const width = clampToPlot(plotArea.xOf(startOfDayAt(day) - 1)) - left
      if (width > 0) shades += rectElement(left, rowsTop, width, rowsBottom - rowsTop, '')
      runStart = undefined
    }
  }
  return shades
}

/** Returns undefined if the line for the current time isn't shown. */
export function todayLinePosition(
  { todayMarker }: GanttModel,
  plotArea: GanttPlotArea,
  now: number,
): number | undefined {
  const { start, end } = plotArea
  const isShown = todayMarker !== 'off' && start <= now && now <= end && end > start
  return isShown ? plotArea.xOf(now) : undefined
}

export function writeToday(
  { todayMarker }: GanttModel,
  { gridTop, rowsBottom }: GanttPlotArea,
  x: number,
): string {
  const { line } = splitStyle(todayMarker.split(','))
  const color = 'var(--_c)'
  const head = pathElement(
    formatSvgNumbers`M${x - 4},${gridTop - 5}H${x + 4}L${x},${gridTop + 1}Z`,
    ` fill="${color}"`,
  )
  const marker = pathElement(
    formatSvgNumbers`M${x},${gridTop}V${rowsBottom}`,
    ` fill="none" stroke="${color}" stroke-width="2"${line}`,
  )
  return `<g class="kiva-today">${marker}${line ? '' : head}</g>`
}
