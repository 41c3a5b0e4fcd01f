// Writes the bars of the tasks, with their names inside or next to them.
import type { DiagramHyperlink, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { wrapLink } from '../../drawing/allowedUrls.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, pathElement, rectElement } from '../../shapes/shapeSvgElements.ts'
import { writeTextWithHalo } from '../../svg/edgeAndTitleContrast.ts'
import { BLOCK_TAG, encodeBackslashesInPaths, layoutLabel, sliceLabelLine } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { encodeUnclosedTags } from '../../text/parseInlineMarkup.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type GanttRowAssignment, hasDates } from './arrangeRows.ts'
import type { GanttModel } from './ganttModel.ts'
import type { ScheduledTask } from './ganttSchedule.ts'
import type { GanttPlotArea, GanttTimeScale } from './layoutScale.ts'
import type { GanttSettings } from './settings.ts'
import { sectionBackground } from './writeSections.ts'

const LABEL_GAP = 8
const MIN_BAR_WIDTH = 2

interface TaskBar {
  task: ScheduledTask
  label: LabelBlock
  /** Undefined if the task has no dates. */
  edges?: readonly [left: number, right: number]
  /** The horizontal range that the task occupies in its row, including a name next to the bar. */
  span?: readonly [from: number, to: number]
  /** Center of the label. */
  labelX: number
  isLabelInside: boolean
}

/** Replaces line breaks with spaces. */
export function oneLineLabel(text: string, measurer: TextMeasurer, fontSize: number): LabelBlock {
  const withoutBlocks = encodeUnclosedTags(text).split(BLOCK_TAG).join(' ')
  const oneLine = encodeBackslashesInPaths(withoutBlocks).replace(/<[bB][rR]\s*\/?>|\\n/g, ' ')
  const label = layoutLabel(oneLine, false, measurer, fontSize, 4000)
  return label.lines.length > 1 ? sliceLabelLine(label, 0) : label
}

export function layoutBar(
  task: ScheduledTask,
  timeScale: GanttTimeScale,
  { fontSize, barHeight }: GanttSettings,
  measurer: TextMeasurer,
): TaskBar {
  const label = oneLineLabel(task.task, measurer, fontSize)
  const { width } = label
  const common = { task, label, isLabelInside: false }
  if (!hasDates(task)) return { ...common, labelX: timeScale.plotLeft + LABEL_GAP + width / 2 }

  const start = timeScale.xOf(task.startTime.getTime())
  const end = timeScale.xOf((task.renderEndTime ?? task.endTime).getTime())
  const occupiedEnd = timeScale.xOf(task.endTime.getTime())
  let [left, right] = [start, Math.max(end, start + MIN_BAR_WIDTH)]
  if (task.milestone) {
    const middle = (start + occupiedEnd) / 2
    ;[left, right] = [middle - barHeight / 2, middle + barHeight / 2]
  }
  const edges = [left, right] as const
  if (!task.milestone && width + 2 * LABEL_GAP <= right - left)
    return { ...common, edges, span: [start, occupiedEnd], labelX: (left + right) / 2, isLabelInside: true }
  const fitsRight = right + LABEL_GAP + width <= timeScale.rightEdge
  const fitsLeft = left - LABEL_GAP - width >= timeScale.plotLeft
  const isLeft = !fitsRight && fitsLeft
  const labelX = isLeft ? left - LABEL_GAP - width / 2 : right + LABEL_GAP + width / 2
  // Leave space next to the name for half of a milestone's diamond. Diamonds extend beyond the range of their task, so
  // another one could otherwise cover the name.
  const halfOccupied = (width + barHeight) / 2
  const span = isLeft
    ? ([labelX - halfOccupied, occupiedEnd] as const)
    : ([start, Math.max(occupiedEnd, labelX + halfOccupied)] as const)
  return { ...common, edges, span, labelX }
}

/**
 * Writes a task with its name. If one of the `verticalLines` would run through the name, the name gets a halo, or the
 * task's bar hides the line.
 */
export function writeTask(
  bar: TaskBar,
  { links: urls }: GanttModel,
  plotArea: GanttPlotArea,
  rows: GanttRowAssignment,
  verticalLines: readonly number[],
  settings: GanttSettings,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const { task, label, labelX } = bar
  const centerY = plotArea.rowsTop + (rows.rowByTask.get(task)! + 0.5) * settings.rowStep
  const fill = labelColor(bar)
  const attrs = ` class="kiva-label"${fill && ` fill="${fill}"`}`
  const isCrossed = verticalLines.some(x => Math.abs(x - labelX) < label.width / 2)
  const background = isCrossed ? sectionBackground(rows, task.section, settings) : undefined
  const text =
    background && !bar.isLabelInside
      ? writeTextWithHalo(label, labelX, centerY, attrs, background)
      : writeLabelText(label, labelX, centerY, attrs)
  let content = writeBar(bar, centerY, settings.barHeight, bar.isLabelInside ? background : undefined) + text
  const target = urls.get(task.id)
  if (target !== undefined) content = wrapLink(content, target, task.id, links, options)
  return `<g class="${taskCssClasses(bar)}" data-id="${decodeAndEscape(task.id)}">${content}</g>`
}

function taskCssClasses({ task, edges }: TaskBar): string {
  return [
    'kiva-task',
    task.active && 'kiva-active',
    task.done && !task.active && 'kiva-done',
    task.crit && 'kiva-crit',
    task.milestone && 'kiva-milestone',
    task.clickable && 'kiva-clickable',
    !edges && 'kiva-unscheduled',
  ]
    .filter(Boolean)
    .join(' ')
}

function labelColor({ task, edges, isLabelInside }: TaskBar): string {
  const isDone = task.done && !task.active
  if (isLabelInside) return isDone || task.active ? '' : 'var(--_bg)'
  return isDone || !edges ? 'var(--_m)' : ''
}

/**
 * Bars of active tasks are translucent. If `background` is set, an opaque bar of that color hides everything behind
 * them.
 */
function writeBar({ task, edges }: TaskBar, centerY: number, height: number, background?: string): string {
  if (!edges) return ''
  const [left, right] = edges
  const color = task.crit ? 'var(--kiva-critical,#e45756)' : 'var(--_c)'
  const isDone = task.done && !task.active
  const fill = isDone ? 'var(--_a)' : color
  const colors =
    ` fill="${fill}"${task.active ? ' fill-opacity="0.25"' : ''}` +
    ` stroke="${isDone && !task.crit ? 'var(--_b)' : color}"`
  if (!task.milestone) {
    const bar = (attrs: string) =>
      rectElement(left, centerY - height / 2, right - left, height, `${attrs} style="rx:var(--_r)"`)
    return (background && task.active ? bar(` fill="${background}"`) : '') + bar(colors)
  }
  const x = (left + right) / 2
  const half = height / 2
  const diamond = formatSvgNumbers`M${x},${centerY - half}L${x + half},${centerY}L${x},${centerY + half}L${x - half},${centerY}Z`
  return pathElement(diamond, `${colors} stroke-linejoin="round"`)
}
