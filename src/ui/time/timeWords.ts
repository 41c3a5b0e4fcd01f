// The short words for a moment in lists: how long ago it was, or when.
import { formatLocale, getLanguage, t } from '@/i18n'
import { dateFormat } from '@/i18n/formats'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const WEEKDAY_WINDOW = 6 * DAY
const MOST_REMEMBERED = 256

const ages = new Map<string, string>()
const stamps = new Map<string, string>()

function remembered(words: Map<string, string>, key: string, make: () => string): string {
  const known = words.get(key)
  if (known !== undefined) return known
  const made = make()
  words.set(key, made)
  if (words.size > MOST_REMEMBERED) words.delete(words.keys().next().value!)
  return made
}

/** "now", "5m", "3h", "2d". A moment still to come counts as now. */
export function relativeTime(timestamp: number, now: number): string {
  const age = now - timestamp
  if (age < MINUTE) return remembered(ages, `${getLanguage()}:now`, () => t('now'))
  const [unit, text, size] =
    age < HOUR
      ? (['m', '{n}m', MINUTE] as const)
      : age < DAY
        ? (['h', '{n}h', HOUR] as const)
        : (['d', '{n}d', DAY] as const)
  const n = Math.floor(age / size)
  return remembered(ages, `${getLanguage()}:${unit}:${n}`, () => t(text, { n }))
}

const FORMS = {
  t: dateFormat({ hour: 'numeric', minute: '2-digit' }),
  w: dateFormat({ weekday: 'long' }),
  md: dateFormat({ month: 'short', day: 'numeric' }),
}

const formatted = (form: keyof typeof FORMS, moment: number, timestamp: number) =>
  remembered(stamps, `${form}:${formatLocale()}:${moment}`, () => FORMS[form](timestamp))

function calendarDay(timestamp: number): number {
  const date = new Date(timestamp)
  return date.getFullYear() * 512 + date.getMonth() * 32 + date.getDate()
}

let today = { start: 0, end: 0, zone: Number.NaN }

function startOfToday(now: number): number {
  const zone = new Date(now).getTimezoneOffset()
  if (zone !== today.zone) {
    // The phone has travelled: what was said in the old time zone is wrong here.
    stamps.clear()
  } else if (now >= today.start && now < today.end) return today.start
  const date = new Date(now)
  const midnight = (days: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()
  today = { start: midnight(0), end: midnight(1), zone }
  return today.start
}

/** A clock time for today, "Yesterday", a weekday within the last week, else month and day. */
export function chatTime(timestamp: number, now: number): string {
  const start = startOfToday(now)
  if (timestamp >= start) return formatted('t', Math.floor(timestamp / MINUTE), timestamp)
  if (timestamp >= start - DAY) return t('Yesterday')
  return formatted(timestamp >= start - WEEKDAY_WINDOW ? 'w' : 'md', calendarDay(timestamp), timestamp)
}
