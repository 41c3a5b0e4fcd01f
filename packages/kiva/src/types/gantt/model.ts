// What a gantt chart says, as it was written. Nothing here knows a date: those depend on the day of the drawing.

import { decodeAndSanitizeUrl } from '../../drawing/links.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'
import { throwGanttError } from './throwGanttError.ts'

const TASK_FLAGS = ['active', 'done', 'crit', 'milestone', 'vert'] as const

export interface GanttTask extends Readonly<Record<(typeof TASK_FLAGS)[number], boolean>> {
  id: string
  task: string
  section: string
  raw: { start?: string; end: string }
  /** Its place among the tasks that have rows, -1 for a vertical marker. */
  order: number
  clickable: boolean
}

export class GanttModel implements DiagramTexts {
  readonly type = 'gantt'
  title?: string
  accTitle?: string
  accDescr?: string
  /** Of the dates of tasks, and of those that are included or excluded. */
  dateFormat = ''
  axisFormat = ''
  tickInterval = ''
  todayMarker = ''
  /** An end date names the last day of its task, not the day after it. */
  inclusiveEndDates = false
  topAxis = false
  /** "compact" puts tasks beside each other that don't overlap. */
  displayMode = ''
  /** On which day a weekend begins. */
  weekend: 'friday' | 'saturday' = 'saturday'
  /** On which day weeks begin, for ticks. */
  weekday = ''
  /** In small letters: "weekends", days of the week, or dates. */
  readonly includes = new Set<string>()
  readonly excludes = new Set<string>()
  /** In the order of their statements. A name may occur twice. */
  readonly sections: string[] = []
  readonly tasks: GanttTask[] = []
  /** The last one of each id. */
  readonly byId = new Map<string, GanttTask>()
  readonly links = new Map<string, string>()
  private generatedIdCount = 0
  private rowCount = 0

  addSection(name: string): void {
    this.sections.push(name)
  }

  /** `attributesText` as written behind the name: flags, an id, a start and an end, most of which may be left out. */
  addTask(title: string, attributesText: string): void {
    const fields = attributesText
      .replace(/^:/, '')
      .split(',')
      .map(field => field.trim())
    const firstField = fields.findIndex(field => !isTaskFlag(field))
    const flags = new Set(firstField < 0 ? fields : fields.splice(0, firstField))
    if (firstField < 0) throwGanttError(`Task "${title.trim()}" needs a duration or an end date.`)
    if (fields.length > 3)
      throwGanttError(
        `Task "${title.trim()}" has too many fields. A task takes an id, a start, and an end or duration.`,
      )
    const end = fields.pop()!
    const start = fields.pop()
    const id = fields.pop() ?? `task${++this.generatedIdCount}`
    const task: GanttTask = {
      id,
      task: title,
      section: this.sections.at(-1) ?? '',
      raw: { ...(start !== undefined && { start }), end },
      order: flags.has('vert') ? -1 : this.rowCount++,
      clickable: false,
      active: flags.has('active'),
      done: flags.has('done'),
      crit: flags.has('crit'),
      milestone: flags.has('milestone'),
      vert: flags.has('vert'),
    }
    this.tasks.push(task)
    this.byId.set(id, task)
  }

  /** For tasks that are there already. */
  setLink(commaSeparatedIds: string, url: string): void {
    const target = decodeAndSanitizeUrl(url)
    for (const id of commaSeparatedIds.split(',')) if (this.byId.has(id)) this.links.set(id, target)
    this.markTasksClickable(commaSeparatedIds)
  }

  markTasksClickable(commaSeparatedIds: string): void {
    for (const id of commaSeparatedIds.split(',')) {
      const task = this.byId.get(id)
      if (task) task.clickable = true
    }
  }
}

const isTaskFlag = (field: string) => (TASK_FLAGS as readonly string[]).includes(field)

/** Adds the days that a statement lists. */
export function mergeDateEntries(dateEntries: Set<string>, commaSeparatedDates: string): void {
  for (const entry of commaSeparatedDates.toLowerCase().split(/[\s,]+/)) if (entry) dateEntries.add(entry)
}
