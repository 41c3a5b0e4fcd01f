// Formats durations and times in the current language. The texts are cached, because rows request them each time they
// render.
import { getLanguage, t } from '@/i18n'
import { createDateFormatter, timeFormatCacheKey } from '@/i18n/formats'
import { createMemo } from '@/tarn/memo'

const MAX_CACHED_TEXTS = 256
const elapsedTexts = createMemo<string>(MAX_CACHED_TEXTS)
const clockTexts = createMemo<string>(MAX_CACHED_TEXTS)
const dayTexts = createMemo<string>(MAX_CACHED_TEXTS)

const clock = createDateFormatter({ hour: 'numeric', minute: '2-digit' })
const dayAndMonth = createDateFormatter({ weekday: 'short', month: 'short', day: 'numeric' })
const dayMonthAndYear = createDateFormatter({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  year: 'numeric',
})

/** Formats a duration in minutes and seconds, even if it is longer than an hour. Shows at least one second. */
export function formatElapsed(elapsedMs: number): string
/**
 * This overload lets callers that may have no duration pass it on; with a plain number, the first
 * one promises a string.
 */
export function formatElapsed(elapsedMs: number | null | undefined): string | undefined
export function formatElapsed(elapsedMs: number | null | undefined): string | undefined {
  if (elapsedMs == null) return undefined
  // Rounding to whole seconds comes before the split into minutes, so 59,500 ms becomes 60 seconds
  // and then "1 min", never "60s".
  const n = Math.max(1, Math.round(elapsedMs / 1000))
  return elapsedTexts(`${getLanguage()}:${n}`, () => {
    if (n < 60) return t('{n}s', { n })
    const m = Math.floor(n / 60)
    const s = n % 60
    return s > 0 ? t('{m}m {s}s', { m, s }) : t('{n} min', { n: m })
  })
}

export function formatClockTime(timestamp: number): string {
  // The text shows no seconds, so all timestamps within a minute can share one cached entry.
  return clockTexts(`${timeFormatCacheKey()}:${Math.floor(timestamp / 60_000)}`, () => clock(timestamp))
}

interface DayBounds {
  yesterday: number
  today: number
  tomorrow: number
  year: number
  timezoneOffset: number
}

/**
 * With `tomorrow` at 0, no current time lies within these bounds, so the first call computes real
 * ones.
 */
let dayBounds: DayBounds = { yesterday: 0, today: 0, tomorrow: 0, year: 0, timezoneOffset: 0 }

function dayBoundsAround(now: number): DayBounds {
  const date = new Date(now)
  const timezoneOffset = date.getTimezoneOffset()
  // The offset is compared too, because local midnight moves when the time zone changes, even if
  // `now` still lies within the old bounds.
  if (timezoneOffset === dayBounds.timezoneOffset && now >= dayBounds.today && now < dayBounds.tomorrow)
    return dayBounds
  // Counting in calendar days instead of 24-hour steps keeps midnight right when the clocks
  // change. Date also carries over month ends: day 0 is the last day of the previous month.
  const startOfDay = (offset: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + offset).getTime()
  dayBounds = {
    yesterday: startOfDay(-1),
    today: startOfDay(0),
    tomorrow: startOfDay(1),
    year: date.getFullYear(),
    timezoneOffset,
  }
  return dayBounds
}

/** Returns the day as "Today", "Yesterday" or a date, and the time of day. */
export function dayStamp(timestamp: number, now: number): [day: string, clock: string] {
  return [dayLabel(timestamp, dayBoundsAround(now)), formatClockTime(timestamp)]
}

function dayLabel(time: number, { yesterday, today, tomorrow, year }: DayBounds): string {
  // Each range includes its start and excludes its end, so midnight belongs to the new day. Later
  // days get a date, even tomorrow.
  if (time >= today && time < tomorrow) return t('Today')
  if (time >= yesterday && time < today) return t('Yesterday')
  const date = new Date(time)
  const showsYear = date.getFullYear() !== year
  const day = `${date.getFullYear()}-${date.getMonth()}-${date.getDate()}`
  // The key includes `showsYear`, since the same day needs its year once the current year has
  // changed. The month in it counts from 0, which is harmless in a key.
  return dayTexts(`${timeFormatCacheKey()}:${showsYear}:${day}`, () =>
    (showsYear ? dayMonthAndYear : dayAndMonth)(time),
  )
}
