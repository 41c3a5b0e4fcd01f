// Draws a gantt chart. The length of its time scale depends on the available width, so the chart never has to be drawn
// again to fit.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, wrapInSvgGroup, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { arrangeRows, type GetTaskHorizontalRange, hasDates } from './arrangeRows.ts'
import { resolveNow } from './dates/calendar.ts'
import type { GanttModel } from './ganttModel.ts'
import { GanttSchedule } from './ganttSchedule.ts'
import { layoutScale } from './layoutScale.ts'
import { readGanttSettings } from './settings.ts'
import { todayLinePosition, writeDaysOff, writeMarkers, writeTicks, writeToday } from './writeAxis.ts'
import { layoutSectionLabels, writeSections } from './writeSections.ts'
import { layoutBar, writeTask } from './writeTasks.ts'

/**
 * Added only if the title has a height, so a chart without a title loses no space.
 */
const TITLE_GAP = 16
/**
 * How much higher the name of a section may be than its rows. This part is only the empty space above and below the
 * letters.
 */
const LABEL_OVERLAP = 8

/**
 * The order of the steps matters. Bars need the time scale, compact rows need the spans of the
 * bars, and the total width needs the bars, ticks and markers. The sections take that width, so
 * they are written after it is known.
 */
export function renderGantt(model: GanttModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  const baseSettings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = baseSettings
  const settings = readGanttSettings(config, baseSettings)
  // Resolved once, so that the schedule and the today line agree on the current time.
  const now = resolveNow(options.now)
  const schedule = new GanttSchedule(model, now)
  const datedTasks = schedule.tasks.filter(hasDates)
  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  // writeTask receives the same array that createDrawing returns, so links added while the tasks
  // are written end up in the result.
  const links: DiagramHyperlink[] = []
  const createDrawing = (width: number, height: number, content: string): SvgDrawing => {
    const heading = renderDiagramTitle(title, width / 2, padding + title.height / 2)
    const svg = writeSvgRoot('gantt', width, height, fontSize, options, model, heading + content)
    return { svg, width, height, links }
  }
  // Without dates, layoutScale would be left with an infinite start and end. The drawing then has
  // only the title, and the minimum of 1 keeps its content area from being empty.
  if (datedTasks.length === 0)
    return createDrawing(
      Math.ceil(Math.max(title.width, 1) + 2 * padding),
      Math.ceil(Math.max(title.height, 1) + 2 * padding),
      '',
    )

  // Vertical markers take no row. Tasks without dates stay in this list, although the time scale
  // ignores them.
  const tasks = schedule.tasks.filter(({ vert }) => !vert)
  // Has to get the same tasks as arrangeRows, which looks up the label of each section below
  // without checking that it exists.
  const sectionLabels = layoutSectionLabels(tasks, settings, measurer)
  const titleHeight = title.height > 0 ? title.height + TITLE_GAP : 0
  const timeScale = layoutScale(
    model,
    datedTasks,
    sectionLabels,
    titleHeight,
    settings,
    baseSettings,
    options,
  )
  const bars = new Map(tasks.map(task => [task, layoutBar(task, timeScale, settings, measurer)]))
  // Relies on being asked only about tasks from the list above whose bar has a span. It is passed
  // on only in compact mode.
  const spanOf: GetTaskHorizontalRange = task => bars.get(task)!.span!
  // The number of rows that the name of a section needs. With a label height of 56 and a row step
  // of 24, (56 - 8) / 24 gives 2 rows.
  const rows = arrangeRows(tasks, model.displayMode === 'compact' ? spanOf : undefined, section =>
    Math.ceil((sectionLabels.get(section)!.height - LABEL_OVERLAP) / settings.rowStep),
  )
  // A chart with nothing but vertical markers has no rows, but still gets the height of one, so
  // that the markers have a plot area to stand in.
  const rowsBottom = timeScale.rowsTop + Math.max(rows.sectionByRow.length, 1) * settings.rowStep
  const plotArea = { ...timeScale, rowsBottom }
  const { plotLeft, plotRight, gridTop } = plotArea
  const ticks = writeTicks(model, plotArea, settings, measurer)
  const markerTasks = datedTasks.filter(({ vert }) => vert)
  const markers = writeMarkers(markerTasks, plotArea, settings, measurer, padding)

  // Starts with the widest of the fixed parts. The loop below extends it for names that don't fit
  // into their bars.
  let right = Math.max(plotArea.rightEdge, ticks.right, markers.right, padding + title.width)
  // labelX is the center of the label, so half of its width is added: a label of width 80 at 500
  // reaches to 540.
  for (const { label, labelX, isLabelInside } of bars.values())
    if (!isLabelInside) right = Math.max(right, labelX + label.width / 2)
  const width = Math.ceil(right + padding)
  // This axis band is the one below the rows. The band of a top axis is already part of rowsTop.
  const height = Math.ceil(rowsBottom + settings.axisBand + markers.height + padding)

  const { bands, labels } = writeSections(
    rows,
    sectionLabels,
    plotArea,
    settings,
    width,
    padding,
    options.icons,
  )
  const todayLineX = todayLinePosition(model, plotArea, now)
  // Collected before any task is written, because writeTask gets all of these positions for each
  // bar. Markers stand at their start, and their end plays no part here.
  const verticalLines = [
    ...markerTasks.map(({ startTime }) => plotArea.xOf(startTime.getTime())),
    ...(todayLineX === undefined ? [] : [todayLineX]),
  ]
  // The line below the rows, and a second one at the top of the grid if there is a top axis.
  const axes =
    formatSvgNumbers`M${plotLeft},${rowsBottom}H${plotRight}` +
    (plotArea.hasTopAxis ? formatSvgNumbers`M${plotLeft},${gridTop}H${plotRight}` : '')
  const grid =
    `<path d="${ticks.grid}" stroke="var(--_b)" stroke-dasharray="1 3"/>` +
    `<path d="${axes}" stroke="var(--_b)"/>`
  const fontSizeAttr = (pixels: number) => formatSvgNumbers` font-size="${pixels}"`
  // SVG paints later elements over earlier ones, so this order is also the stacking order: bands
  // and days off lie at the back, bars cover the grid and the today line, and the labels of
  // sections, axis and markers come last.
  const content = [
    wrapInSvgGroup('sections', '', bands),
    wrapInSvgGroup('excluded', ' fill="var(--_a)"', writeDaysOff(model, schedule, plotArea)),
    wrapInSvgGroup('grid', ' fill="none"', grid),
    wrapInSvgGroup(
      'verts',
      ' fill="none" stroke="var(--_l)" stroke-width="1.5" stroke-dasharray="4 3"',
      markers.lines,
    ),
    todayLineX === undefined ? '' : writeToday(model, plotArea, todayLineX),
    wrapInSvgGroup(
      'tasks',
      fontSizeAttr(settings.fontSize),
      Array.from(bars.values(), bar =>
        writeTask(bar, model, plotArea, rows, verticalLines, settings, links, options),
      ).join(''),
    ),
    wrapInSvgGroup('section-labels', fontSizeAttr(settings.sectionFontSize), labels),
    wrapInSvgGroup('axis', `${fontSizeAttr(settings.axisFontSize)} fill="var(--_m)"`, ticks.svg),
    wrapInSvgGroup('vert-labels', fontSizeAttr(settings.fontSize), markers.svg),
  ]
  return createDrawing(width, height, content.join(''))
}
