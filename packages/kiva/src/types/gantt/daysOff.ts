// On which days a chart's tasks rest.
import { addDays, DAY_MS, WEEKDAYS, wallTime } from './dates/calendar.ts'
import { formatDate } from './dates/formatDate.ts'
import type { GanttModel } from './model.ts'

/** Whether the day that many days after a date is off. */
export type DayTest = (daysLater: number) => boolean

/** Formats that write nothing but numbers. */
const NUMBERS_ONLY = /^[YMDHhmsSZXx\-/.:, T]*$/

/** Makes a test for the days after a date. `spend` is told what each test costs. */
export function createDaysOff(
  { includes, excludes, dateFormat, weekend }: GanttModel,
  spend: (units: number) => void,
): (from: Date) => DayTest {
  const firstOfWeekend = weekend === 'friday' ? 5 : 6
  const weekdaysOff = WEEKDAYS.map(
    (name, day) =>
      excludes.has(name.toLowerCase()) ||
      (excludes.has('weekends') && (day === firstOfWeekend || day === (firstOfWeekend + 1) % 7)),
  )
  const format = dateFormat.trim()
  const weekdayNames = new Set(['weekends', ...WEEKDAYS.map(name => name.toLowerCase())])
  const hasDates =
    includes.size > 0 || !NUMBERS_ONLY.test(format) || [...excludes].some(entry => !weekdayNames.has(entry))
  if (!hasDates) {
    return from => {
      const weekday = from.getDay()
      return daysLater => weekdaysOff[(weekday + daysLater) % 7]!
    }
  }

  const cost = 200 + (format === 'YYYY-MM-DD' ? 0 : 400 + 8 * format.length)
  const [included, excluded] = [dayNumbers(includes), dayNumbers(excludes)]
  const textOf = format === 'YYYY-MM-DD' ? undefined : createDayTexts(format)
  return from => {
    const first = Math.floor(wallTime(from) / DAY_MS)
    const weekday = from.getDay()
    const write = textOf?.(from)
    return daysLater => {
      spend(cost)
      const text = write?.(daysLater)
      if (included.has(first + daysLater) || (text !== undefined && includes.has(text))) return false
      return (
        weekdaysOff[(weekday + daysLater) % 7]! ||
        excluded.has(first + daysLater) ||
        (text !== undefined && excludes.has(text))
      )
    }
  }
}

/** The days since 1970 of those entries that are dates like "2024-01-05". */
function dayNumbers(entries: ReadonlySet<string>): Set<number> {
  const days = new Set<number>()
  for (const entry of entries) {
    const [, year, month, day] = (/^(\d{4})-(\d\d)-(\d\d)$/.exec(entry) ?? []).map(Number)
    const date = new Date(Date.UTC(year!, month! - 1, day))
    if (date.getUTCMonth() === month! - 1) days.add(date.getTime() / DAY_MS)
  }
  return days
}

/** Days in the format of the chart. Tasks share them: each is written once for each time of day. */
function createDayTexts(format: string): (from: Date) => (daysLater: number) => string | undefined {
  const known = new Map<number, Map<number, string | undefined>>()
  return from => {
    const start = wallTime(from)
    const first = Math.floor(start / DAY_MS)
    const texts = known.get(start - first * DAY_MS) ?? new Map<number, string | undefined>()
    known.set(start - first * DAY_MS, texts)
    return daysLater => {
      const day = first + daysLater
      if (!texts.has(day)) texts.set(day, formatDate(addDays(from, daysLater), format))
      return texts.get(day)
    }
  }
}
