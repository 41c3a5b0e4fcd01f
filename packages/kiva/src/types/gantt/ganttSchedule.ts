// Calculates the dates of all tasks. They may depend on the current day, so each drawing creates its own schedule.
import { createDayOffChecker, type IsDayOff } from './createDayOffChecker.ts'
import {
  addDays,
  addToDate,
  fullDaysBetween,
  isValidDate,
  nextDay,
  resolveNow,
  startOfDay,
} from './dates/calendar.ts'
import { formatDate } from './dates/formatDate.ts'
import { parseDateWithFormat } from './dates/parseDate.ts'
import { parseIsoLikeDate } from './dates/parseIsoLikeDate.ts'
import type { GanttModel, GanttTask } from './ganttModel.ts'
import { runInDependencyOrder } from './runInDependencyOrder.ts'
import { throwGanttError } from './throwGanttError.ts'

/** Limits how long a schedule may take to calculate. `spend` adds up estimated costs without a real unit. */
const MAX_WORK = 400_000_000
const WORK_PER_DAY = 400
const MAX_PASSES = 11
const MAX_DAYS_OFF = 10_000

export interface ScheduledTask extends GanttTask {
  /** The start and end are undefined if tasks depend on each other in a cycle. */
  startTime?: Date
  endTime?: Date
  /** End of the bar. Unlike `endTime`, it doesn't include the days off after the last day of work. */
  renderEndTime?: Date
}

const DURATION = /^(\d+(?:\.\d+)?)(ms|[Mdhmswy])$/

const UNIT_NAME = /^(?:[dhwy]|sec|second|min|minute|hr|hour|day|wk|week|mo|month|yr|year)s?$/i

/** Shortens durations such as "5 days" to "5d". Returns other texts unchanged. */
function shortenDuration(text: string): string {
  const [, amount, unit = ''] = /^(\d+(?:\.\d+)?) *([a-z]+)$/i.exec(text) ?? []
  const shortUnit = UNIT_NAME.test(unit) ? (/^mo/i.test(unit) ? 'M' : unit[0]!.toLowerCase()) : unit
  return DURATION.test(amount + shortUnit) ? amount + shortUnit : text
}

/** Matches formats that only have a time, such as "HH:mm". */
export const TIME_FORMAT = /^[Hhms:. aAS]+$/

/**
 * Match "after" or "until", and the ids of tasks after it. Ids may contain letters of all scripts, digits, "_", "-"
 * and ".".
 */
const REFERENCES = {
  after: /^after\s+((?:[^\s!-,/:-@[-^`{-~]| )+)/,
  until: /^until\s+((?:[^\s!-,/:-@[-^`{-~]| )+)/,
}

export class GanttSchedule {
  /** All tasks, in the order of the text. */
  readonly tasks: readonly ScheduledTask[]
  /** Returns a function that checks whether a day after the date `from` is a day off. */
  readonly createDayOffCheck: (from: Date) => IsDayOff
  private readonly model: GanttModel
  private readonly now: Date
  private readonly dateFormat: string
  private readonly indexById = new Map<string, number>()
  private work = 0

  constructor(model: GanttModel, now?: number | Date) {
    this.model = model
    this.now = new Date(resolveNow(now))
    this.dateFormat = model.dateFormat.trim()
    this.tasks = model.tasks.map((task, at) => {
      this.indexById.set(task.id, at)
      return { ...task, raw: { ...task.raw, end: shortenDuration(task.raw.end) } }
    })
    for (const task of this.tasks) if (this.hasOnlyStart(task)) task.raw = { start: task.raw.end, end: '0d' }
    this.createDayOffCheck = createDayOffChecker(model, units => this.spend(units))
    this.compileTasks()
  }

  /**
   * Calculates the dates of all tasks. The start and the end of a task are separate steps, because another task may
   * depend on only one of them. Their indexes are `2 * taskIndex` and `2 * taskIndex + 1`.
   */
  private compileTasks(): void {
    const cyclicSteps = runInDependencyOrder(
      2 * this.tasks.length,
      step => this.prerequisitesOf(step),
      step => this.tryCalculateTaskDate(step),
    )
    // Tasks in a cycle may also refer to tasks outside of it, which can be enough to calculate their dates.
    for (let pass = 0; pass < MAX_PASSES; pass++) {
      let isComplete = true
      for (const step of cyclicSteps) if (!this.tryCalculateTaskDate(step)) isComplete = false
      if (isComplete) return
    }
  }

  private prerequisitesOf(taskDateIndex: number): number[] {
    const taskIndex = taskDateIndex >> 1
    const { start, end } = this.tasks[taskIndex]!.raw
    if (taskDateIndex % 2 === 1)
      return [taskDateIndex - 1, ...(this.references('until', end) ?? []).map(index => 2 * index)]
    if (start === undefined || this.isAfterUnknownTask(start)) return taskIndex > 0 ? [taskDateIndex - 1] : []
    return (this.references('after', start) ?? []).map(index => 2 * index + 1)
  }

  /** Calculates one date of a task, and returns whether the date is known now. */
  private tryCalculateTaskDate(taskDateIndex: number): boolean {
    const taskIndex = taskDateIndex >> 1
    const task = this.tasks[taskIndex]!
    if (taskDateIndex % 2 === 0) {
      const { start, end } = task.raw
      const previousEnd = taskIndex > 0 ? this.tasks[taskIndex - 1]!.endTime : startOfDay(this.now)
      let startTime: Date | undefined
      if (start === undefined) startTime = previousEnd
      // The previous task may depend on this one. Start today in that case.
      else if (this.isAfterUnknownTask(start))
        startTime = task.startTime ?? previousEnd ?? startOfDay(this.now)
      else startTime = this.getStartDate(start)
      // A task that follows another one doesn't start on a day off. Milestones stay at the end of the previous task.
      const hasStartDate = start !== undefined && !REFERENCES.after.test(start)
      const takesDays = /^[\d.]+[dwMy]$/.test(end) && Number.parseFloat(end) > 0
      task.startTime =
        (startTime && takesDays && !hasStartDate ? this.skipDaysOff(startTime) : startTime) ?? task.startTime
      return task.startTime !== undefined
    }
    if (!task.startTime) return false
    task.endTime = this.getEndDate(task.startTime, task.raw.end) ?? task.endTime
    if (!task.endTime) return false
    // Days off make a task longer, unless its end is a date or the start of another task.
    if (this.model.excludes.size > 0 && DURATION.test(task.raw.end)) this.checkTaskDates(task)
    return true
  }

  // ---- Parsing dates

  /** The only date of a milestone or a vertical marker is its start, and not the end of a longer period. */
  private hasOnlyStart({ milestone, vert, raw: { start, end } }: GanttTask): boolean {
    if (start !== undefined || !(milestone || vert)) return false
    if (this.references('after', end)?.length) return true
    return Boolean(this.parse(end, this.dateFormat) ?? parseIsoLikeDate(end))
  }

  /** Whether all ids after "after" are misspelled. Such a task starts at the end of the previous one. */
  private isAfterUnknownTask(startExpression: string): boolean {
    return this.references('after', startExpression)?.length === 0
  }

  private getStartDate(startExpression: string): Date | undefined {
    const { dateFormat } = this
    if (/^x$/i.test(dateFormat) && /^\d+$/.test(startExpression))
      return this.checked(
        new Date(Number(startExpression) * (dateFormat === 'x' ? 1 : 1000)),
        startExpression,
      )
    const references = this.references('after', startExpression)
    if (references) {
      const ends = references.map(index => this.tasks[index]!.endTime)
      return this.selectDate(ends, (end, latest) => end > latest)
    }
    return (
      this.parse(startExpression, dateFormat) ??
      this.checked(parseIsoLikeDate(startExpression), startExpression)
    )
  }

  private getEndDate(start: Date, endExpression: string): Date | undefined {
    const references = this.references('until', endExpression)
    if (references?.length) {
      const starts = references.map(index => this.tasks[index]!.startTime)
      return this.selectDate(starts, (start, earliest) => start < earliest)
    }
    const date = this.parse(endExpression, this.dateFormat) ?? parseIsoLikeDate(endExpression)
    // A task from 23:00 to 01:00 ends on the next day. Previous tasks may have lasted beyond midnight, too.
    if (date && date < start && TIME_FORMAT.test(this.dateFormat))
      return addDays(date, fullDaysBetween(date, start) + 1)
    if (date) return this.model.inclusiveEndDates ? nextDay(date) : date
    const [, amount, unit] = DURATION.exec(endExpression) ?? []
    if (amount === undefined) return start
    // Days off can only be added to full days.
    const isRounded = unit === 'd' && this.model.excludes.size > 0
    const end = addToDate(start, isRounded ? Math.round(Number(amount)) : Number(amount), unit!)
    return isValidDate(end) ? end : start
  }

  /**
   * Returns the indexes of the tasks whose ids follow the keyword, or undefined if the text doesn't start with the
   * keyword.
   */
  private references(keyword: 'after' | 'until', textWithTaskIds: string): number[] | undefined {
    const [, ids] = REFERENCES[keyword].exec(textWithTaskIds) ?? []
    return ids
      ?.split(' ')
      .map(id => this.indexById.get(id))
      .filter(index => index !== undefined)
  }

  /**
   * Returns the best date of a list, as decided by `isBetter`. Returns undefined if the first date is unknown.
   */
  private selectDate(
    dates: readonly (Date | undefined)[],
    isBetter: (date: Date, chosen: Date) => boolean,
  ): Date | undefined {
    return dates.reduce((chosen, date) => (chosen && date && isBetter(date, chosen) ? date : chosen))
  }

  /** Parses a date. Returns undefined unless formatting the date results in exactly the same text again. */
  private parse(dateText: string, dateFormat: string): Date | undefined {
    this.spend((dateFormat.length + 1) * (dateText.length + 1))
    const date = parseDateWithFormat(dateText, dateFormat, this.now)
    return date && isValidDate(date) && formatDate(date, dateFormat) === dateText ? date : undefined
  }

  private checked(dateToValidate: Date | undefined, textForError: string): Date {
    return dateToValidate && isValidDate(dateToValidate)
      ? dateToValidate
      : throwGanttError(`Invalid date:${textForError}`)
  }

  // ---- Days off

  /** Returns the date itself, or the same time on the next day of work if it is on a day off. */
  private skipDaysOff(date: Date): Date {
    if (this.model.excludes.size === 0) return date
    const isDayOff = this.createDayOffCheck(date)
    let days = 0
    for (; days < MAX_DAYS_OFF && isDayOff(days); days++) this.spend(WORK_PER_DAY)
    return addDays(date, days)
  }

  /**
   * Makes the task one day longer for each day off after its first day. This includes days off directly after the task:
   * a task that only takes a Friday ends on Monday, so that the next one doesn't start on Saturday.
   */
  private checkTaskDates(taskToExtendPastDaysOff: ScheduledTask): void {
    const { startTime, endTime } = taskToExtendPastDaysOff
    const isDayOff = this.createDayOffCheck(startTime!)
    const days = fullDaysBetween(startTime!, endTime!)
    let added = 0
    let addedToBar: number | undefined
    let isCurrentDayOff = false
    for (let day = 1; day <= days + added; day++) {
      this.spend(WORK_PER_DAY)
      if (!isCurrentDayOff) addedToBar = added
      isCurrentDayOff = isDayOff(day)
      if (isCurrentDayOff && ++added > MAX_DAYS_OFF)
        throwGanttError(
          'Failed to find a valid date that was not excluded by `excludes` after 10,000 iterations.',
        )
    }
    if (addedToBar === undefined) return
    taskToExtendPastDaysOff.endTime = addDays(endTime!, added)
    taskToExtendPastDaysOff.renderEndTime = addDays(endTime!, addedToBar)
  }

  private spend(computationBudgetUnits: number): void {
    this.work += computationBudgetUnits
    if (this.work > MAX_WORK) throwGanttError('The gantt chart takes too much work to schedule.', 'limit')
  }
}
