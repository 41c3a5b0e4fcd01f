// Draws a gantt chart, once: it fits its surroundings by the length of its time scale.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { layer, writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { resolveNow } from './dates/calendar.ts'
import { layoutScale } from './frame.ts'
import type { GanttModel } from './model.ts'
import { arrangeRows, hasDates, type SpanOf } from './rows.ts'
import { GanttSchedule } from './schedule.ts'
import { readSettings } from './settings.ts'
import { todayX, writeDaysOff, writeMarkers, writeTicks, writeToday } from './writeAxis.ts'
import { layoutSectionLabels, writeSections } from './writeSections.ts'
import { layoutBar, writeTask } from './writeTasks.ts'

const TITLE_GAP = 16
/** The room above and below its letters by which a name may be higher than its rows. */
const LABEL_OVERLAP = 8

export function renderGantt(model: GanttModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const settings = readSettings(config, basics)
  const now = resolveNow(options.now)
  const schedule = new GanttSchedule(model, now)
  const dated = schedule.tasks.filter(hasDates)
  const title = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  const links: DiagramLink[] = []
  const finish = (width: number, height: number, content: string): Drawing => {
    const heading = writeTitle(title, width / 2, padding + title.height / 2)
    const svg = writeSvgRoot('gantt', width, height, fontSize, options, model, heading + content)
    return { svg, width, height, links }
  }
  if (dated.length === 0)
    return finish(
      Math.ceil(Math.max(title.width, 1) + 2 * padding),
      Math.ceil(Math.max(title.height, 1) + 2 * padding),
      '',
    )

  const tasks = schedule.tasks.filter(({ vert }) => !vert)
  const sectionLabels = layoutSectionLabels(tasks, settings, measurer)
  const titleRoom = title.height > 0 ? title.height + TITLE_GAP : 0
  const scale = layoutScale(model, dated, sectionLabels, titleRoom, settings, basics, options)
  const bars = new Map(tasks.map(task => [task, layoutBar(task, scale, settings, measurer)]))
  const spanOf: SpanOf = task => bars.get(task)!.span!
  const rows = arrangeRows(tasks, model.displayMode === 'compact' ? spanOf : undefined, section =>
    Math.ceil((sectionLabels.get(section)!.height - LABEL_OVERLAP) / settings.rowStep),
  )
  const rowsBottom = scale.rowsTop + Math.max(rows.sections.length, 1) * settings.rowStep
  const frame = { ...scale, rowsBottom }
  const { plotLeft, plotRight, gridTop } = frame
  const ticks = writeTicks(model, frame, settings, measurer)
  const verticals = dated.filter(({ vert }) => vert)
  const markers = writeMarkers(verticals, frame, settings, measurer, padding)

  let right = Math.max(frame.rightEdge, ticks.right, markers.right, padding + title.width)
  for (const { label, labelX, isLabelInside } of bars.values())
    if (!isLabelInside) right = Math.max(right, labelX + label.width / 2)
  const width = Math.ceil(right + padding)
  const height = Math.ceil(rowsBottom + settings.axisBand + markers.height + padding)

  const { bands, labels } = writeSections(rows, sectionLabels, frame, settings, width, padding, options.icons)
  const today = todayX(model, frame, now)
  const uprights = [
    ...verticals.map(({ startTime }) => frame.xOf(startTime.getTime())),
    ...(today === undefined ? [] : [today]),
  ]
  const axes =
    path`M${plotLeft},${rowsBottom}H${plotRight}` +
    (frame.hasTopAxis ? path`M${plotLeft},${gridTop}H${plotRight}` : '')
  const grid =
    `<path d="${ticks.grid}" stroke="var(--_b)" stroke-dasharray="1 3"/>` +
    `<path d="${axes}" stroke="var(--_b)"/>`
  const size = (pixels: number) => path` font-size="${pixels}"`
  const content = [
    layer('sections', '', bands),
    layer('excluded', ' fill="var(--_a)"', writeDaysOff(model, schedule, frame)),
    layer('grid', ' fill="none"', grid),
    layer(
      'verts',
      ' fill="none" stroke="var(--_l)" stroke-width="1.5" stroke-dasharray="4 3"',
      markers.lines,
    ),
    today === undefined ? '' : writeToday(model, frame, today),
    layer(
      'tasks',
      size(settings.fontSize),
      Array.from(bars.values(), bar =>
        writeTask(bar, model, frame, rows, uprights, settings, links, options),
      ).join(''),
    ),
    layer('section-labels', size(settings.sectionFontSize), labels),
    layer('axis', `${size(settings.axisFontSize)} fill="var(--_m)"`, ticks.svg),
    layer('vert-labels', size(settings.fontSize), markers.svg),
  ]
  return finish(width, height, content.join(''))
}
