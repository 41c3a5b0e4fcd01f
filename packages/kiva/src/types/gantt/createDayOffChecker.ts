// Determines which days of a chart are days off, on which nobody works.
import { addDays, DAY_MS, localTimeAsUtcMs, WEEKDAY_NAMES_FROM_SUNDAY } from './dates/calendar.ts'
import { formatDate } from './dates/formatDate.ts'
import type { GanttModel } from './ganttModel.ts'

/** Whether the day `daysFromStart` days after a certain date is a day off. */
export type IsDayOff = (daysFromStart: number) => boolean

/** Matches formats without the name of a weekday. Their dates don't have to be compared with excluded weekdays. */
const FORMAT_WITHOUT_WEEKDAY = /^[YMDHhmsSZXx\-/.:, T]*$/

/**
 * Returns a function that creates a check for the days after a given date. Checks pass their cost to `spend`, which
 * throws an error if the chart takes too much work.
 */
export function createDayOffChecker(
  { includes, excludes, dateFormat, weekend }: GanttModel,
  spend: (units: number) => void,
): (from: Date) => IsDayOff {
  const firstOfWeekend = weekend === 'friday' ? 5 : 6
  const weekdaysOff = WEEKDAY_NAMES_FROM_SUNDAY.map(
    (name, day) =>
      excludes.has(name.toLowerCase()) ||
      (excludes.has('weekends') && (day === firstOfWeekend || day === (firstOfWeekend + 1) % 7)),
  )
  const format = dateFormat.trim()
  const weekdayNames = new Set(['weekends', ...WEEKDAY_NAMES_FROM_SUNDAY.map(name => name.toLowerCase())])
  const mustCompareDates =
    includes.size > 0 ||
    !FORMAT_WITHOUT_WEEKDAY.test(format) ||
    [...excludes].some(entry => !weekdayNames.has(entry))
  if (!mustCompareDates) {
    return from => {
      const weekday = from.getDay()
      return daysFromStart => weekdaysOff[(weekday + daysFromStart) % 7]!
    }
  }

  const cost = 200 + (format === 'YYYY-MM-DD' ? 0 : 400 + 8 * format.length)
  const [included, excluded] = [daysSince1970(includes), daysSince1970(excludes)]
  const createFormatter = format === 'YYYY-MM-DD' ? undefined : createDayFormatter(format)
  return from => {
    const firstDay = Math.floor(localTimeAsUtcMs(from) / DAY_MS)
    const weekday = from.getDay()
    const formatDay = createFormatter?.(from)
    return daysFromStart => {
      spend(cost)
      const text = formatDay?.(daysFromStart)
      if (included.has(firstDay + daysFromStart) || (text !== undefined && includes.has(text))) return false
      return (
        weekdaysOff[(weekday + daysFromStart) % 7]! ||
        excluded.has(firstDay + daysFromStart) ||
        (text !== undefined && excludes.has(text))
      )
    }
  }
}

/** Converts entries such as "2024-01-05" to the number of days since 1970. Other entries are ignored. */
function daysSince1970(entries: ReadonlySet<string>): Set<number> {
  const days = new Set<number>()
  for (const entry of entries) {
    const [, year, month, day] = (/^(\d{4})-(\d\d)-(\d\d)$/.exec(entry) ?? []).map(Number)
    const date = new Date(Date.UTC(year!, month! - 1, day))
    if (date.getUTCMonth() === month! - 1) days.add(date.getTime() / DAY_MS)
  }
  return days
}

/**
 * Returns a function that formats the days after a date. Tasks that start at the same time of day share the cached
 * results.
 */
function createDayFormatter(format: string): (from: Date) => (daysFromStart: number) => string | undefined {
  const textsByTimeOfDay = new Map<number, Map<number, string | undefined>>()
  return from => {
    const start = localTimeAsUtcMs(from)
    const first = Math.floor(start / DAY_MS)
    const texts = textsByTimeOfDay.get(start - first * DAY_MS) ?? new Map<number, string | undefined>()
    textsByTimeOfDay.set(start - first * DAY_MS, texts)
    return daysFromStart => {
      const day = first + daysFromStart
      if (!texts.has(day)) texts.set(day, formatDate(addDays(from, daysFromStart), format))
      return texts.get(day)
    }
  }
}
