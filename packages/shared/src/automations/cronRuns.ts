// Calculates the next runs of a cron expression.
import type { ParsedCron } from './cron.ts'
import { isTimeZone, localParts, wallClock } from './wallClock.ts'

/** How many days ahead to search. This is enough to find a yearly run, even if there is a leap day in between. */
const DAYS_AHEAD = 366

/**
 * Returns the timestamps of the next runs after `afterTimestamp`, at most `count` of them. There is no run for a
 * scheduled time that the clocks skip, and only one run for a time that they repeat.
 */
export function nextCronRuns(
  cron: ParsedCron,
  timeZone: string,
  afterTimestamp: number,
  count = 3,
): number[] {
  const runs: number[] = []
  const start = isTimeZone(timeZone) ? localParts(timeZone, afterTimestamp) : null
  if (!start) return runs
  for (let dayOffset = 0; dayOffset <= DAYS_AHEAD; dayOffset++) {
    const date = new Date(Date.UTC(start.year, start.month - 1, start.day + dayOffset))
    if (!cron.month.values.has(date.getUTCMonth() + 1) || !dayMatches(cron, date)) continue
    for (const hour of cron.hour.values) {
      if (dayOffset === 0 && hour < start.hour) continue
      for (const minute of cron.minute.values) {
        if (dayOffset === 0 && hour === start.hour && minute <= start.minute) continue
        if (runs.length >= count) return runs
        const run = wallClock(timeZone, date.getTime() + (hour * 60 + minute) * 60_000)
        if (run !== null && run > afterTimestamp) runs.push(run)
      }
    }
  }
  return runs
}

/** When both day fields are restricted, either may match: "1,15 * 1" is the 1st, the 15th and every Monday. */
function dayMatches({ dayOfMonth, dayOfWeek }: ParsedCron, date: Date): boolean {
  const matchesDayOfMonth = dayOfMonth.values.has(date.getUTCDate())
  const matchesDayOfWeek = dayOfWeek.values.has(date.getUTCDay())
  return dayOfMonth.wildcard || dayOfWeek.wildcard
    ? matchesDayOfMonth && matchesDayOfWeek
    : matchesDayOfMonth || matchesDayOfWeek
}
