// Calculates when a scheduled task runs next, in the task's time zone.
import { readCron } from '@tarn/shared/automations/cron'
import { nextCronRuns } from '@tarn/shared/automations/cronRuns'
import type { TaskSchedule } from '@tarn/shared/automations/task'
import { isTimeZone } from '@tarn/shared/automations/wallClock'
import { RequestError } from '../service/requestError.ts'

const MIN_INTERVAL_SECONDS = 10
/**
 * Both parts need two digits, so "07:30" passes while "7:30" and "24:00" don't.
 */
const TIME_OF_DAY_PATTERN = /^([01]\d|2[0-3]):([0-5]\d)$/

/** Returns null if the task only runs manually, or if its schedule has ended. */
export function nextRunIsoTime(schedule: TaskSchedule, afterMs: number): string | null {
  const at = nextRunMs(schedule, afterMs)
  return at === undefined ? null : new Date(at).toISOString()
}

/**
 * The result is strictly later than `afterMs`. A missing or unreadable `runAt` parses to NaN,
 * which is never greater, so it counts as no run. Intervals are measured from `afterMs` and not
 * from a fixed start: with 90 seconds, the next run is `afterMs` + 90,000. The other types go
 * through a cron expression.
 */
function nextRunMs(schedule: TaskSchedule, afterMs: number): number | undefined {
  if (schedule.type === 'once') {
    const at = Date.parse(schedule.runAt ?? '')
    return at > afterMs ? at : undefined
  }
  if (schedule.type === 'interval') return afterMs + (schedule.everySeconds ?? 0) * 1000
  const parsed = readCron(toCron(schedule) ?? '')
  return parsed.ok ? nextCronRuns(parsed.cron, schedule.timezone ?? 'UTC', afterMs, 1)[0] : undefined
}

function toCron({ type, timeOfDay, dayOfWeek, expression }: TaskSchedule): string | undefined {
  // "07:30" is split into hour 7 and minute 30, and cron wants the minute first: a daily task
  // becomes `30 7 * * *`. Nothing is checked here, so a missing time would put "undefined" into
  // the expression; `validateSchedule` refuses such schedules beforehand.
  const [hour, minute] = (timeOfDay ?? '').split(':').map(Number)
  if (type === 'daily') return `${minute} ${hour} * * *`
  if (type === 'weekdays') return `${minute} ${hour} * * 1-5`
  if (type === 'weekly') return `${minute} ${hour} * * ${dayOfWeek}`
  return type === 'cron' ? expression : undefined
}

/** Throws if the schedule is invalid or would never run the task. */
export function validateSchedule(schedule: TaskSchedule, now: number): void {
  const refuse = (message: string): never => {
    throw new RequestError(message, { code: 'INVALID_SCHEDULE' })
  }
  const { type, timeOfDay, dayOfWeek, everySeconds = 0, timezone } = schedule
  // This comes before the return for manual tasks, so an unknown time zone is refused for them,
  // too.
  if (timezone !== undefined && !isTimeZone(timezone)) refuse(`There is no time zone ${timezone}.`)
  if (type === 'manual') return
  // Phones don't list tasks with this schedule, so they can't create such tasks either.
  if (type === 'project-event')
    refuse('Tasks that react to project events can only be saved on the computer itself.')
  if (type === 'interval') {
    if (!Number.isInteger(everySeconds) || everySeconds < MIN_INTERVAL_SECONDS)
      refuse('An interval is at least ten seconds.')
    return
  }
  if (type === 'daily' || type === 'weekdays' || type === 'weekly') {
    if (!TIME_OF_DAY_PATTERN.test(timeOfDay ?? '')) refuse('"timeOfDay" must be a time like 07:30.')
    if (type === 'weekly' && !(Number.isInteger(dayOfWeek) && dayOfWeek! >= 0 && dayOfWeek! <= 6))
      refuse('"dayOfWeek" must be a day from 0 to 6.')
  }
  // Reached by one-time, cron and time-of-day schedules. It refuses a one-time run that isn't
  // after `now`, and a cron expression that can't be read.
  if (nextRunIsoTime(schedule, now) === null) refuse('This schedule has no upcoming runs.')
}
