// Short labels for times in lists: how long ago something was, or when.
import { formatLocale, getLanguage, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const MAX_CACHED = 256

const ageLabels = new Map<string, string>()
const dateLabels = new Map<string, string>()

function cachedLabel(cache: Map<string, string>, key: string, createLabel: () => string): string {
  const cached = cache.get(key)
  if (cached !== undefined) return cached
  const label = createLabel()
  cache.set(key, label)
  if (cache.size > MAX_CACHED) cache.delete(cache.keys().next().value!)
  return label
}

/** Returns "now", "5m", "3h" or "2d". A time in the future counts as now. */
export function relativeTime(timestamp: number, now: number): string {
  const age = now - timestamp
  if (age < MINUTE) return cachedLabel(ageLabels, `${getLanguage()}:now`, () => t('now'))
  const [unit, text, size] =
    age < HOUR
      ? (['m', '{n}m', MINUTE] as const)
      : age < DAY
        ? (['h', '{n}h', HOUR] as const)
        : (['d', '{n}d', DAY] as const)
  const n = Math.floor(age / size)
  return cachedLabel(ageLabels, `${getLanguage()}:${unit}:${n}`, () => t(text, { n }))
}

const FORMATTERS = {
  t: createDateFormatter({ hour: 'numeric', minute: '2-digit' }),
  w: createDateFormatter({ weekday: 'long' }),
  md: createDateFormatter({ month: 'short', day: 'numeric' }),
}

const formatDate = (format: keyof typeof FORMATTERS, minuteOrDay: number, timestamp: number) =>
  cachedLabel(dateLabels, `${format}:${formatLocale()}:${minuteOrDay}`, () => FORMATTERS[format](timestamp))

function calendarDay(timestamp: number): number {
  const date = new Date(timestamp)
  return date.getFullYear() * 512 + date.getMonth() * 32 + date.getDate()
}

let today = { weekStart: 0, yesterday: 0, start: 0, end: 0, zone: Number.NaN }

/** Returns when today and the days before it begin. Days aren't always 24 hours long, because clocks change. */
function startsOfDays(now: number): typeof today {
  const zone = new Date(now).getTimezoneOffset()
  if (zone !== today.zone) {
    // The phone is in another time zone, so the cached labels are wrong.
    dateLabels.clear()
  } else if (now >= today.start && now < today.end) return today
  const date = new Date(now)
  const midnight = (days: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()
  today = { weekStart: midnight(-6), yesterday: midnight(-1), start: midnight(0), end: midnight(1), zone }
  return today
}

/** Returns the time for today, "Yesterday", the weekday within the last week, otherwise the month and day. */
export function chatTime(timestamp: number, now: number): string {
  const { start, yesterday, weekStart } = startsOfDays(now)
  if (timestamp >= start) return formatDate('t', Math.floor(timestamp / MINUTE), timestamp)
  if (timestamp >= yesterday) return t('Yesterday')
  return formatDate(timestamp >= weekStart ? 'w' : 'md', calendarDay(timestamp), timestamp)
}
