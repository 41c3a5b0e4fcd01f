// Which row each task stands in, and which section each row belongs to.
import { createLanes } from './firstFit.ts'
import type { ScheduledTask } from './schedule.ts'

export interface DatedTask extends ScheduledTask {
  startTime: Date
  endTime: Date
}

export const hasDates = (task: ScheduledTask): task is DatedTask =>
  task.startTime !== undefined && task.endTime !== undefined

export interface GanttRows {
  rowOf: ReadonlyMap<ScheduledTask, number>
  /** The section of each row, from the top. */
  sections: readonly string[]
  /** In the order in which they appear. */
  colorOf: ReadonlyMap<string, number>
}

/** From where to where a task with its name takes its row. */
export type SpanOf = (task: DatedTask) => readonly [from: number, to: number]

/**
 * `tasks` without the vertical markers, which have no row. With `spanOf`, those that leave each other room share one. A
 * section has at least the rows that its name needs, so that names of several lines don't lie on each other.
 */
export function arrangeRows(
  tasks: readonly ScheduledTask[],
  spanOf: SpanOf | undefined,
  rowsForName: (section: string) => number,
): GanttRows {
  const rowOf = new Map<ScheduledTask, number>()
  const colorOf = new Map<string, number>()
  const runs: [section: string, tasks: ScheduledTask[]][] = []
  for (const task of tasks) {
    const { section } = task
    if (!colorOf.has(section)) colorOf.set(section, colorOf.size)
    const run = spanOf ? runs[colorOf.get(section)!] : runs.at(-1)
    if (run?.[0] === section) run[1].push(task)
    else runs.push([section, [task]])
  }
  const sections: string[] = []
  for (const [section, run] of runs) {
    const first = sections.length
    let count = run.length
    if (spanOf) count = assignCompactLanes(run, first, rowOf, spanOf)
    else for (const [at, task] of run.entries()) rowOf.set(task, first + at)
    for (let row = 0; row < Math.max(count, rowsForName(section)); row++) sections.push(section)
  }
  return { rowOf, sections, colorOf }
}

/** Returns how many rows the section takes. */
function assignCompactLanes(
  group: readonly ScheduledTask[],
  firstRow: number,
  rowOf: Map<ScheduledTask, number>,
  spanOf: SpanOf,
): number {
  const dated = group.filter(hasDates)
  dated.sort((a, b) => a.startTime.getTime() - b.startTime.getTime() || a.order - b.order)
  const takeLane = createLanes(dated.length)
  let lanes = 0
  for (const task of dated) {
    const lane = takeLane(...spanOf(task))
    rowOf.set(task, firstRow + lane)
    lanes = Math.max(lanes, lane + 1)
  }
  for (const task of group) if (!hasDates(task)) rowOf.set(task, firstRow + lanes++)
  return lanes
}
