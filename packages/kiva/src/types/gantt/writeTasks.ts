// The bars of tasks, and their names inside or beside them.
import type { DiagramLink, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { wrapLink } from '../../drawing/links.ts'
import { outlinePath, path, rectAt } from '../../shapes/outlines.ts'
import { writeTextWithHalo } from '../../svg/regions.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, sliceLabelLine } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GanttFrame, GanttScale } from './frame.ts'
import type { GanttModel } from './model.ts'
import { type GanttRows, hasDates } from './rows.ts'
import type { ScheduledTask } from './schedule.ts'
import type { GanttSettings } from './settings.ts'
import { sectionGround } from './writeSections.ts'

const LABEL_GAP = 8
const MIN_BAR = 2

interface TaskBar {
  task: ScheduledTask
  label: LabelBlock
  /** Absent without dates. */
  sides?: readonly [left: number, right: number]
  /** From its start to its end, and over a name beside the bar. */
  span?: readonly [from: number, to: number]
  labelX: number
  isLabelInside: boolean
}

/** Line breaks become blanks. */
export function oneLineLabel(text: string, measurer: TextMeasurer, size: number): LabelBlock {
  const label = layoutLabel(text.replace(/<br\s*\/?>/gi, ' '), false, measurer, size, 4000)
  return label.lines.length > 1 ? sliceLabelLine(label, 0) : label
}

export function layoutBar(
  task: ScheduledTask,
  frame: GanttScale,
  { fontSize, barHeight }: GanttSettings,
  measurer: TextMeasurer,
): TaskBar {
  const label = oneLineLabel(task.task, measurer, fontSize)
  const { width } = label
  const besides = { task, label, isLabelInside: false }
  if (!hasDates(task)) return { ...besides, labelX: frame.plotLeft + LABEL_GAP + width / 2 }

  const start = frame.xOf(task.startTime.getTime())
  const end = frame.xOf((task.renderEndTime ?? task.endTime).getTime())
  const taken = frame.xOf(task.endTime.getTime())
  let [left, right] = [start, Math.max(end, start + MIN_BAR)]
  if (task.milestone) {
    const middle = (start + taken) / 2
    ;[left, right] = [middle - barHeight / 2, middle + barHeight / 2]
  }
  const sides = [left, right] as const
  if (!task.milestone && width + 2 * LABEL_GAP <= right - left)
    return { ...besides, sides, span: [start, taken], labelX: (left + right) / 2, isLabelInside: true }
  const fitsRight = right + LABEL_GAP + width <= frame.rightEdge
  const fitsLeft = left - LABEL_GAP - width >= frame.plotLeft
  const isLeft = !fitsRight && fitsLeft
  const labelX = isLeft ? left - LABEL_GAP - width / 2 : right + LABEL_GAP + width / 2
  // Half a milestone reaches past its day.
  const reach = (width + barHeight) / 2
  const span = isLeft
    ? ([labelX - reach, taken] as const)
    : ([start, Math.max(taken, labelX + reach)] as const)
  return { ...besides, sides, span, labelX }
}

/** `uprights` are the lines across all rows. A name that one of them crosses has a halo, or a bar that hides the line. */
export function writeTask(
  bar: TaskBar,
  { links: targets }: GanttModel,
  frame: GanttFrame,
  rows: GanttRows,
  uprights: readonly number[],
  settings: GanttSettings,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { task, label, labelX } = bar
  const middle = frame.rowsTop + (rows.rowOf.get(task)! + 0.5) * settings.rowStep
  const fill = labelFill(bar)
  const attrs = ` class="kiva-label"${fill && ` fill="${fill}"`}`
  const isCrossed = uprights.some(x => Math.abs(x - labelX) < label.width / 2)
  const ground = isCrossed ? sectionGround(rows, task.section, settings) : undefined
  const text =
    ground && !bar.isLabelInside
      ? writeTextWithHalo(label, labelX, middle, attrs, ground)
      : writeLabelText(label, labelX, middle, attrs)
  let content = writeBar(bar, middle, settings.barHeight, bar.isLabelInside ? ground : undefined) + text
  const target = targets.get(task.id)
  if (target !== undefined) content = wrapLink(content, target, task.id, links, options)
  return `<g class="${classesOf(bar)}" data-id="${decodeAndEscape(task.id)}">${content}</g>`
}

function classesOf({ task, sides }: TaskBar): string {
  return [
    'kiva-task',
    task.active && 'kiva-active',
    task.done && !task.active && 'kiva-done',
    task.crit && 'kiva-crit',
    task.milestone && 'kiva-milestone',
    task.clickable && 'kiva-clickable',
    !sides && 'kiva-unscheduled',
  ]
    .filter(Boolean)
    .join(' ')
}

function labelFill({ task, sides, isLabelInside }: TaskBar): string {
  const isDone = task.done && !task.active
  if (isLabelInside) return isDone || task.active ? '' : 'var(--_bg)'
  return isDone || !sides ? 'var(--_m)' : ''
}

/** What is under way lets everything shine through, unless it gets a `ground`. */
function writeBar({ task, sides }: TaskBar, middle: number, height: number, ground?: string): string {
  if (!sides) return ''
  const [left, right] = sides
  const color = task.crit ? 'var(--kiva-critical,#e45756)' : 'var(--_c)'
  const isDone = task.done && !task.active
  const fill = isDone ? 'var(--_a)' : color
  const colors =
    ` fill="${fill}"${task.active ? ' fill-opacity="0.25"' : ''}` +
    ` stroke="${isDone && !task.crit ? 'var(--_b)' : color}"`
  if (!task.milestone) {
    const bar = (attrs: string) =>
      rectAt(left, middle - height / 2, right - left, height, `${attrs} style="rx:var(--_r)"`)
    return (ground && task.active ? bar(` fill="${ground}"`) : '') + bar(colors)
  }
  const x = (left + right) / 2
  const half = height / 2
  const diamond = path`M${x},${middle - half}L${x + half},${middle}L${x},${middle + half}L${x - half},${middle}Z`
  return outlinePath(diamond, `${colors} stroke-linejoin="round"`)
}
