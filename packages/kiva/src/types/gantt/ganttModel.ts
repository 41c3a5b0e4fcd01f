// The model of a gantt chart. It contains dates only as text, because their meaning may depend on the day on which the
// chart is drawn.
import { decodeAndSanitizeUrl } from '../../drawing/allowedUrls.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'
import { throwGanttError } from './throwGanttError.ts'

const TASK_FLAGS = ['active', 'done', 'crit', 'milestone', 'vert'] as const

/** In dates such as "Jan 5, 2027", a comma precedes the year. */
const COMMA_OUTSIDE_DATE = /,(?! *\d{4} *(?:,|$))/

export interface GanttTask extends Readonly<Record<(typeof TASK_FLAGS)[number], boolean>> {
  id: string
  /** Name of the task. */
  task: string
  section: string
  /** The dates as written. Without a start, the task begins at the end of the previous one. */
  raw: { start?: string; end: string }
  /** Index among the tasks that have a row, or -1 for a vertical marker. */
  order: number
  clickable: boolean
}

export class GanttModel implements DiagramTexts {
  readonly type = 'gantt'
  title?: string
  accTitle?: string
  accDescr?: string
  /** Format of all dates, including those in "includes" and "excludes" statements. */
  dateFormat = ''
  axisFormat = ''
  tickInterval = ''
  todayMarker = ''
  /** Whether an end date is the last day of its task, instead of the day after it. */
  inclusiveEndDates = false
  topAxis = false
  /** If this is "compact", tasks that don't overlap share a row. */
  displayMode = ''
  /** The first day of the weekend. */
  weekend: 'friday' | 'saturday' = 'saturday'
  /** The first day of the week, which determines the position of ticks. */
  weekday = ''
  /** Entries in lower case: "weekends", weekdays, or dates. */
  readonly includes = new Set<string>()
  readonly excludes = new Set<string>()
  /** Names of the sections, in the order of the text. A name may occur twice. */
  readonly sections: string[] = []
  readonly tasks: GanttTask[] = []
  /** Tasks by id. If several tasks have the same id, this is the last one. */
  readonly byId = new Map<string, GanttTask>()
  /** URLs by task id. */
  readonly links = new Map<string, string>()
  private generatedIdCount = 0
  private rowCount = 0

  addSection(name: string): void {
    this.sections.push(name)
  }

  /** `attributesText` is the text after the name: flags, an id, a start and an end. Only the end is required. */
  addTask(title: string, attributesText: string): void {
    const fields = attributesText
      .replace(/^:/, '')
      .split(/, *YYYY/.test(this.dateFormat) ? COMMA_OUTSIDE_DATE : ',')
      .map(field => field.trim())
    const firstFieldIndex = fields.findIndex(field => !isTaskFlag(field))
    const flags = new Set(firstFieldIndex < 0 ? fields : fields.splice(0, firstFieldIndex))
    if (firstFieldIndex < 0) throwGanttError(`Task "${title.trim()}" needs a duration or an end date.`)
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

  /** Ignores the ids of tasks that don't exist yet. */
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

/** Adds the entries of an "includes" or "excludes" statement. */
export function mergeDateEntries(entriesToExtend: Set<string>, commaSeparatedDates: string): void {
  for (const entry of commaSeparatedDates.toLowerCase().split(/[\s,]+/)) if (entry) entriesToExtend.add(entry)
}
