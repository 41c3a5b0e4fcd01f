// Formats the labels of the time axis, with formats such as "%d %b".
import {
  fullDaysBetween,
  isoWeekNumber,
  MONTH_NAMES,
  padWithZeros,
  startOfDay,
  thursdayOfSameWeek,
  WEEKDAY_NAMES_FROM_SUNDAY,
} from '../dates/calendar.ts'
import { fullWeeksBetween, timeInterval } from './timeInterval.ts'

type Pad = '' | ' ' | '0'

/**
 * An empty string turns padding off. Without a flag, the lookup gives undefined, so the
 * directive's default applies.
 */
const PADDING_BY_FLAG: Partial<Record<string, Pad>> = { '-': '', _: ' ', '0': '0' }

/**
 * Returns the week number of a date. Week 1 starts at the first `firstWeekday` of the year; the days before it are in
 * week 0.
 */
export function weekOfYear(date: Date, firstWeekday: number): number {
  const { floor } = timeInterval('week', 1, firstWeekday)
  // One millisecond before the year starts, so that January 1 counts as week 1 if it is itself a
  // `firstWeekday`. January 1, 2024 is a Monday: counted from Mondays, the reference is December
  // 25 and the result is 1; counted from Sundays, both dates floor to December 31 and the result
  // is 0.
  const lastWeekOfPreviousYear = new Date(startOfYear(date).getTime() - 1)
  floor(lastWeekOfPreviousYear)
  // `floor` modifies its argument, so it gets a copy to keep the caller's date intact.
  const weekOfDate = new Date(date)
  floor(weekOfDate)
  return fullWeeksBetween(lastWeekOfPreviousYear, weekOfDate)
}

function startOfYear(date: Date): Date {
  const start = new Date(date)
  start.setMonth(0, 1)
  return startOfDay(start)
}

export function formatAxisDate(format: string, date: Date): string {
  // A directive without an entry is replaced by its own character, so "%%" becomes "%". A lone "%"
  // at the end disappears.
  return format.replace(/%([-_0]?)(.?)/gs, (_, flag: string, directive: string) => {
    const pad = PADDING_BY_FLAG[flag] ?? (directive === 'e' ? ' ' : '0')
    const numberDirective = NUMBER_DIRECTIVES[directive]
    if (numberDirective) return padNumber(numberDirective[1](date), numberDirective[0], pad)
    return TEXT_DIRECTIVES[directive]?.(date) ?? directive
  })
}

/**
 * The width counts digits without the sign: -5 with width 2 and zeros becomes "-05".
 */
function padNumber(value: number, width: number, pad: Pad): string {
  const digits = String(Math.abs(value))
  return (value < 0 ? '-' : '') + (pad ? digits.padStart(width, pad) : digits)
}

/**
 * `g` and `G` take the year from the Thursday to match the ISO week of `V`: January 1, 2027, a
 * Friday, is in week 53 of 2026.
 */
const NUMBER_DIRECTIVES: Record<string, readonly [width: number, of: (date: Date) => number] | undefined> = {
  d: [2, date => date.getDate()],
  e: [2, date => date.getDate()],
  g: [2, date => thursdayOfSameWeek(date).getFullYear() % 100],
  G: [4, date => thursdayOfSameWeek(date).getFullYear() % 10_000],
  H: [2, date => date.getHours()],
  I: [2, date => date.getHours() % 12 || 12],
  j: [3, date => 1 + fullDaysBetween(startOfYear(date), date)],
  L: [3, date => date.getMilliseconds()],
  m: [2, date => date.getMonth() + 1],
  M: [2, date => date.getMinutes()],
  q: [1, date => Math.ceil((date.getMonth() + 1) / 3)],
  Q: [1, date => date.getTime()],
  s: [1, date => Math.floor(date.getTime() / 1000)],
  S: [2, date => date.getSeconds()],
  u: [1, date => date.getDay() || 7],
  U: [2, date => weekOfYear(date, 0)],
  V: [2, date => isoWeekNumber(date)],
  w: [1, date => date.getDay()],
  W: [2, date => weekOfYear(date, 1)],
  y: [2, date => date.getFullYear() % 100],
  Y: [4, date => date.getFullYear() % 10_000],
}

const TEXT_DIRECTIVES: Record<string, ((date: Date) => string) | undefined> = {
  a: date => WEEKDAY_NAMES_FROM_SUNDAY[date.getDay()]!.slice(0, 3),
  A: date => WEEKDAY_NAMES_FROM_SUNDAY[date.getDay()]!,
  b: date => MONTH_NAMES[date.getMonth()]!.slice(0, 3),
  B: date => MONTH_NAMES[date.getMonth()]!,
  c: date => formatAxisDate('%x, %X', date),
  f: date => `${padWithZeros(date.getMilliseconds(), 3)}000`,
  p: date => (date.getHours() < 12 ? 'AM' : 'PM'),
  x: date => formatAxisDate('%-m/%-d/%Y', date),
  X: date => formatAxisDate('%-I:%M:%S %p', date),
  Z: date => {
    // The offset is positive west of UTC, so the sign is reversed: -330 becomes "+0530".
    const west = date.getTimezoneOffset()
    const minutes = Math.abs(west)
    return `${west > 0 ? '-' : '+'}${padWithZeros(Math.floor(minutes / 60), 2)}${padWithZeros(minutes % 60, 2)}`
  },
}
