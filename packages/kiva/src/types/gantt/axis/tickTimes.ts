// Determines which times are marked on the axis.
import { DAY_MS, MINUTE_MS, WEEK_MS, WEEKDAY_NAMES_FROM_SUNDAY } from '../dates/calendar.ts'
import { listTicks, type TimeUnit, timeInterval } from './timeInterval.ts'

const HOUR_MS = 60 * MINUTE_MS
const YEAR_MS = 365 * DAY_MS

const TICK_STEPS: readonly (readonly [unit: TimeUnit, step: number, duration: number])[] = [
  ...[1, 5, 15, 30].map(step => ['second', step, step * 1000] as const),
  ...[1, 5, 15, 30].map(step => ['minute', step, step * MINUTE_MS] as const),
  ...[1, 3, 6, 12].map(step => ['hour', step, step * HOUR_MS] as const),
  ['day', 1, DAY_MS],
  ['day', 2, 2 * DAY_MS],
  ['week', 1, WEEK_MS],
  ['month', 1, 30 * DAY_MS],
  ['month', 3, 90 * DAY_MS],
  ['year', 1, YEAR_MS],
]

const MAX_AUTO_TICKS = 10

/**
 * Returns about `targetTickCount` times at round positions, such as full hours. Tries again with twice as many if there
 * would be fewer than two, because a single tick doesn't show the scale.
 */
export function autoTickInterval(start: number, stop: number, targetTickCount: number): number[] {
  const times =
    listTicks(chooseInterval(start, stop, targetTickCount), start, stop, 4 * targetTickCount + 8) ?? []
  return times.length > 1 || targetTickCount >= MAX_AUTO_TICKS
    ? times
    : autoTickInterval(start, stop, 2 * targetTickCount)
}

function chooseInterval(start: number, stop: number, count: number) {
  const target = (stop - start) / count
  const next = TICK_STEPS.findIndex(([, , duration]) => duration > target)
  if (next < 0) return timeInterval('year', niceStep((stop / YEAR_MS - start / YEAR_MS) / count))
  if (next === 0) return timeInterval('millisecond', niceStep(target))
  const [before, after] = [TICK_STEPS[next - 1]!, TICK_STEPS[next]!]
  const [unit, step] = target / before[2] < after[2] / target ? before : after
  return timeInterval(unit, step)
}

/** Rounds to 1, 2 or 5 times a power of ten, such as 20 or 500. */
function niceStep(rough: number): number {
  const power = 10 ** Math.floor(Math.log10(rough))
  const mantissa = rough / power
  const factor = [Math.sqrt(50), Math.sqrt(10), Math.sqrt(2)].findIndex(bound => mantissa >= bound)
  return Math.max(1, power * ([10, 5, 2][factor] ?? 1))
}

const INTERVAL_SETTING = /^([1-9]\d*)(millisecond|second|minute|hour|day|week|month)$/

/**
 * Returns ticks at the interval that the chart sets, such as "1week". Returns undefined if the setting is missing or
 * invalid, or if there would be more than `maxCount` ticks.
 */
export function tickIntervalDates(
  setting: string,
  weekday: string,
  start: number,
  stop: number,
  maxCount: number,
): number[] | undefined {
  const match = INTERVAL_SETTING.exec(setting)
  if (!match) return undefined
  const step = Number(match[1])
  const firstWeekday = WEEKDAY_NAMES_FROM_SUNDAY.findIndex(name => name.toLowerCase() === weekday)
  const interval = timeInterval(match[2] as TimeUnit, step, Math.max(0, firstWeekday))
  // Steps start again with each cycle, so "90second" has a tick every minute.
  if ((stop - start) / (Math.min(step, interval.cycle) * interval.ms) > maxCount) return undefined
  return listTicks(interval, start, stop, maxCount)
}
