// Intervals between the ticks of the time axis. Both `floor` and `offset` modify the date that is passed to them.
import { DAY_MS, fullDaysBetween, isValidDate, MINUTE_MS, WEEK_MS } from '../dates/calendar.ts'

export type TimeUnit = 'millisecond' | 'second' | 'minute' | 'hour' | 'day' | 'week' | 'month' | 'year'

export interface TimeInterval {
  /** Moves the date back to the start of its unit, such as the minute, or of its step, such as 15 minutes. */
  floor(date: Date): void
  /** Moves the date forward by `count` units or steps. */
  offset(date: Date, count: number): void
  /**
   * Returns the index of the unit within its cycle, such as the minute of the hour. Steps start at multiples of their
   * length: 15 minutes start at 0, 15, 30 and 45.
   */
  field?: (date: Date) => number
  /** Number of units until `field` starts again, such as 60 for minutes. */
  cycle: number
  /** Typical length of a unit in milliseconds. */
  ms: number
}

const HOUR_MS = 60 * MINUTE_MS

const toMidnight = (date: Date) => date.setHours(0, 0, 0, 0)
const moveBack = (date: Date, ms: number) => date.setTime(date.getTime() - ms)
const msIntoMinute = (date: Date) => date.getSeconds() * 1000 + date.getMilliseconds()

const offsetByMs = (ms: number) => (date: Date, count: number) => date.setTime(date.getTime() + count * ms)

const INTERVAL_BY_UNIT: Record<Exclude<TimeUnit, 'week'>, TimeInterval> = {
  millisecond: { floor() {}, offset: offsetByMs(1), cycle: Number.POSITIVE_INFINITY, ms: 1 },
  second: {
    floor: date => moveBack(date, date.getMilliseconds()),
    offset: offsetByMs(1000),
    field: date => date.getUTCSeconds(),
    cycle: 60,
    ms: 1000,
  },
  minute: {
    floor: date => moveBack(date, msIntoMinute(date)),
    offset: offsetByMs(MINUTE_MS),
    field: date => date.getMinutes(),
    cycle: 60,
    ms: MINUTE_MS,
  },
  hour: {
    floor: date => moveBack(date, msIntoMinute(date) + date.getMinutes() * MINUTE_MS),
    offset: offsetByMs(HOUR_MS),
    field: date => date.getHours(),
    cycle: 24,
    ms: HOUR_MS,
  },
  day: {
    floor: toMidnight,
    offset: (date, count) => date.setDate(date.getDate() + count),
    field: date => date.getDate() - 1,
    cycle: 31,
    ms: DAY_MS,
  },
  month: {
    floor(date) {
      date.setDate(1)
      toMidnight(date)
    },
    offset: (date, count) => date.setMonth(date.getMonth() + count),
    field: date => date.getMonth(),
    cycle: 12,
    ms: 30 * DAY_MS,
  },
  year: {
    floor(date) {
      date.setMonth(0, 1)
      toMidnight(date)
    },
    offset: (date, count) => date.setFullYear(date.getFullYear() + count),
    cycle: Number.POSITIVE_INFINITY,
    ms: 365 * DAY_MS,
  },
}

function weekInterval(firstWeekday: number): TimeInterval {
  return {
    floor(date) {
      date.setDate(date.getDate() - ((date.getDay() + 7 - firstWeekday) % 7))
      toMidnight(date)
    },
    offset: (date, count) => date.setDate(date.getDate() + 7 * count),
    cycle: Number.POSITIVE_INFINITY,
    ms: WEEK_MS,
  }
}

export function timeInterval(unit: TimeUnit, step: number, firstWeekday = 0): TimeInterval {
  const base = unit === 'week' ? weekInterval(firstWeekday) : INTERVAL_BY_UNIT[unit]
  if (!(step > 1)) return base
  if (unit === 'millisecond')
    return {
      ...base,
      floor: date => date.setTime(Math.floor(date.getTime() / step) * step),
      offset: offsetByMs(step),
    }
  if (unit === 'year')
    return {
      ...base,
      floor(date) {
        date.setFullYear(Math.floor(date.getFullYear() / step) * step)
        base.floor(date)
      },
      offset: (date, count) => base.offset(date, count * step),
    }
  if (unit === 'week') return multiWeekInterval(base, step)
  const isWithinStep = (date: Date) => isValidDate(date) && base.field!(date) % step !== 0
  return {
    ...base,
    floor(date) {
      base.floor(date)
      while (isWithinStep(date)) {
        moveBack(date, 1)
        base.floor(date)
      }
    },
    offset(date, count) {
      for (let remaining = count; remaining > 0 && isValidDate(date); remaining--) {
        do base.offset(date, 1)
        while (isWithinStep(date))
      }
    },
  }
}

/** Steps of several weeks are counted from the week in which 1970 started. */
function multiWeekInterval(base: TimeInterval, step: number): TimeInterval {
  const reference = new Date(0)
  base.floor(reference)
  return {
    ...base,
    floor(date) {
      base.floor(date)
      const weeksIntoStep = fullWeeksBetween(reference, date) % step
      date.setDate(date.getDate() - 7 * (weeksIntoStep < 0 ? weeksIntoStep + step : weeksIntoStep))
    },
    offset: (date, count) => base.offset(date, count * step),
  }
}

export function fullWeeksBetween(from: Date, to: Date): number {
  return Math.floor(fullDaysBetween(from, to) / 7)
}

/** Returns undefined if there are more than `maxCount` ticks. */
export function listTicks(
  interval: TimeInterval,
  start: number,
  stop: number,
  maxCount: number,
): number[] | undefined {
  const ticks: number[] = []
  const date = new Date(start - 1)
  interval.floor(date)
  interval.offset(date, 1)
  interval.floor(date)
  while (date.getTime() <= stop) {
    if (ticks.length >= maxCount) return undefined
    const tick = date.getTime()
    ticks.push(tick)
    interval.offset(date, 1)
    interval.floor(date)
    if (date.getTime() <= tick) break
  }
  return ticks
}
