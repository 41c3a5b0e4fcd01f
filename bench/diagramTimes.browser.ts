// Measures how long it takes to render Gantt charts: those of the usual size, and the largest that are accepted.
import { measureRenderTime } from './measureRenderTime.ts'

const TASKS = 40
const DIAGRAM_COUNT = 30
const LARGEST_PLAN_MAX_FRAMES = 30

function ganttText(seed: number): string {
  const lines = ['gantt', `title Tower ${seed}`, 'dateFormat YYYY-MM-DD', 'excludes weekends']
  for (let at = 0; at < TASKS; at++) {
    if (at % 8 === 0) lines.push(`section Part ${at / 8}`)
    const start = at % 8 === 0 ? `2026-0${1 + (seed % 9)}-05` : `after t${at - 1}`
    lines.push(`Step ${at} of tower ${seed} : t${at}, ${start}, ${2 + ((at + seed) % 9)}d`)
  }
  return lines.join('\n')
}

/** A chart that needs almost as much work as the scheduler allows. With more, it would be rejected. */
function largestGanttText(excludes: string, days: number, seed: number): string {
  const tasks = Array.from(
    { length: 99 },
    (_, at) => `A : 20${10 + (at % 80)}-01-01, ${Math.floor(days / 99) - seed}d`,
  )
  return ['gantt', 'dateFormat YYYY-MM-DD', `excludes ${excludes}`, ...tasks].join('\n')
}

export default async function measurePlans(): Promise<boolean> {
  const plans = Array.from({ length: DIAGRAM_COUNT }, (_, seed) => ganttText(seed))
  const largest = Array.from({ length: 9 }, (_, seed) => largestGanttText('sunday', 850_000, seed))
  const largestWithDates = Array.from({ length: 9 }, (_, seed) =>
    largestGanttText('sunday 2024-01-01', 560_000, seed),
  )
  return [
    await measureRenderTime(`${TASKS} tasks without weekends`, plans, 1),
    await measureRenderTime('as many days as a plan may have', largest, LARGEST_PLAN_MAX_FRAMES),
    await measureRenderTime('the same with days off of its own', largestWithDates, LARGEST_PLAN_MAX_FRAMES),
  ].every(Boolean)
}
