// Assigns tasks to rows, and rows to sections.
import { createLaneAllocator } from './createLaneAllocator.ts'
import type { ScheduledTask } from './ganttSchedule.ts'

export interface TaskWithDates extends ScheduledTask {
  startTime: Date
  endTime: Date
}

export const hasDates = (task: ScheduledTask): task is TaskWithDates =>
  task.startTime !== undefined && task.endTime !== undefined

export interface GanttRowAssignment {
  rowByTask: ReadonlyMap<ScheduledTask, number>
  /** The section of each row, from top to bottom. */
  sectionByRow: readonly string[]
  /** Index of each section in the order of the text. It determines the section's color. */
  colorIndexBySection: ReadonlyMap<string, number>
}

/** Returns the horizontal range that a task occupies in its row, including its name. */
export type GetTaskHorizontalRange = (task: TaskWithDates) => readonly [from: number, to: number]

/**
 * Assigns tasks to rows. Callers leave out vertical markers, which need no row. If `spanOf` is set, tasks that don't
 * overlap share a row. `minRowsOf` returns how many rows the name of a section needs.
 */
export function arrangeRows(
  tasks: readonly ScheduledTask[],
  spanOf: GetTaskHorizontalRange | undefined,
  minRowsOf: (section: string) => number,
): GanttRowAssignment {
  const rowByTask = new Map<ScheduledTask, number>()
  const colorIndexBySection = new Map<string, number>()
  const groups: [section: string, tasks: ScheduledTask[]][] = []
  for (const task of tasks) {
    const { section } = task
    if (!colorIndexBySection.has(section)) colorIndexBySection.set(section, colorIndexBySection.size)
    const group = spanOf ? groups[colorIndexBySection.get(section)!] : groups.at(-1)
    if (group?.[0] === section) group[1].push(task)
    else groups.push([section, [task]])
  }
  const sectionByRow: string[] = []
  for (const [section, group] of groups) {
    const first = sectionByRow.length
    let count = group.length
    if (spanOf) count = assignCompactLanes(group, first, rowByTask, spanOf)
    else for (const [at, task] of group.entries()) rowByTask.set(task, first + at)
    for (let row = 0; row < Math.max(count, minRowsOf(section)); row++) sectionByRow.push(section)
  }
  return { rowByTask, sectionByRow, colorIndexBySection }
}

/**
 * Assigns the tasks of a section to rows. Tasks that don't overlap can share a row. Returns the number of rows that the
 * section needs.
 */
function assignCompactLanes(
  group: readonly ScheduledTask[],
  firstRow: number,
  rowByTask: Map<ScheduledTask, number>,
  spanOf: GetTaskHorizontalRange,
): number {
  const tasksWithDates = group.filter(hasDates)
  tasksWithDates.sort((a, b) => a.startTime.getTime() - b.startTime.getTime() || a.order - b.order)
  const takeLane = createLaneAllocator(tasksWithDates.length)
  let laneCount = 0
  for (const task of tasksWithDates) {
    const lane = takeLane(...spanOf(task))
    rowByTask.set(task, firstRow + lane)
    laneCount = Math.max(laneCount, lane + 1)
  }
  for (const task of group) if (!hasDates(task)) rowByTask.set(task, firstRow + laneCount++)
  return laneCount
}
