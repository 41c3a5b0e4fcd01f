// Calendar calculations in local time. Month and weekday names are in English on all devices, because charts are
// written with English names.

export const MONTH_NAMES = [
  ...(['January', 'February', 'March', 'April', 'May', 'June', 'July'] as const),
  ...(['August', 'September', 'October', 'November', 'December'] as const),
]
export const WEEKDAY_NAMES_FROM_SUNDAY = [
  ...(['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const),
]

export const MINUTE_MS = 60_000
export const DAY_MS = 86_400_000
export const WEEK_MS = 7 * DAY_MS

export function isValidDate(date: Date): boolean {
  return !Number.isNaN(date.getTime())
}

export function startOfDay(date: Date): Date {
  const start = new Date(date)
  start.setHours(0, 0, 0, 0)
  return start
}

/**
 * Whether the date is the first moment of its day. This is usually midnight, but some time zones skip midnight when
 * daylight saving time starts.
 */
function isStartOfDay(date: Date): boolean {
  if (date.getHours() === 0) return date.getMinutes() + date.getSeconds() + date.getMilliseconds() === 0
  return date.getHours() < 3 && startOfDay(date).getTime() === date.getTime()
}

/**
 * Adds calendar days. The time of day stays the same, even if daylight saving time starts or ends in between. The start
 * of a day stays the start of a day, even on a day without midnight.
 */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date)
  moved.setDate(moved.getDate() + days)
  if (isStartOfDay(date)) moved.setHours(0, 0, 0, 0)
  return moved
}

export const nextDay = (date: Date) => addDays(date, 1)

/**
 * Returns the local time in milliseconds, as if it were UTC. Differences are then whole days, even if daylight saving
 * time starts or ends in between.
 */
export function localTimeAsUtcMs(date: Date): number {
  const time = date.getTime() - date.getTimezoneOffset() * MINUTE_MS
  return isStartOfDay(date) ? Math.floor(time / DAY_MS) * DAY_MS : time
}

/** Counts in local time, so that days of 23 or 25 hours are full days, too. */
export function fullDaysBetween(from: Date, to: Date): number {
  return Math.floor((localTimeAsUtcMs(to) - localTimeAsUtcMs(from)) / DAY_MS)
}

const MS_BY_UNIT = new Map([
  ['h', 3_600_000],
  ['m', MINUTE_MS],
  ['s', 1000],
])

/**
 * Adds an amount of time to a date. Adding months or years keeps the day of the month, or uses the last day if the new
 * month is shorter. Weeks are rounded to full days. An unknown unit means milliseconds.
 */
export function addToDate(date: Date, amount: number, unit: string): Date {
  if (unit === 'd') {
    const fullDays = Math.floor(amount)
    return new Date(addDays(date, fullDays).getTime() + (amount - fullDays) * DAY_MS)
  }
  if (unit === 'w') return addDays(date, Math.round(7 * amount))
  if (unit !== 'M' && unit !== 'y') return new Date(date.getTime() + amount * (MS_BY_UNIT.get(unit) ?? 1))
  const moved = new Date(date)
  moved.setDate(1)
  if (unit === 'M') moved.setMonth(moved.getMonth() + amount)
  else moved.setFullYear(moved.getFullYear() + amount)
  const lastDay = new Date(moved)
  lastDay.setMonth(lastDay.getMonth() + 1, 0)
  moved.setDate(Math.min(date.getDate(), lastDay.getDate()))
  return moved
}

/**
 * Returns the Thursday of the same week, from Monday to Sunday. An ISO week belongs to the year that contains its
 * Thursday.
 */
export function thursdayOfSameWeek(date: Date): Date {
  return addDays(date, 4 - (date.getDay() || 7))
}

export function isoWeekNumber(date: Date): number {
  const thursday = thursdayOfSameWeek(date)
  const startOfYear = startOfDay(thursday)
  startOfYear.setMonth(0, 1)
  return Math.floor(fullDaysBetween(startOfYear, thursday) / 7) + 1
}

/**
 * Returns the configured time in milliseconds, or the current time if it is undefined or invalid. `null` counts as 0.
 */
export function resolveNow(configuredNow?: number | Date | null): number {
  const time = configuredNow === undefined ? Number.NaN : Number(configuredNow)
  return Number.isFinite(time) ? time : Date.now()
}

export const padWithZeros = (value: number | string, width: number) => String(value).padStart(width, '0')

/** Returns the offset from UTC, such as "+05:30", rounded to a quarter of an hour. */
export function timezoneOffsetText(date: Date): string {
  const east = -Math.round(date.getTimezoneOffset() / 15) * 15
  return `${east < 0 ? '-' : '+'}${padWithZeros(Math.floor(Math.abs(east) / 60), 2)}:${padWithZeros(Math.abs(east) % 60, 2)}`
}
