// How long something took and when it was, in the current language. Rows ask on every drawing.
import { getLanguage, t } from '@/i18n'
import { dateFormat, writtenFor } from '@/i18n/formats'
import { memoOf } from '@/tarn/memo'

const REMEMBERED = 256
const elapsedTexts = memoOf<string>(REMEMBERED)
const clockTexts = memoOf<string>(REMEMBERED)
const dayTexts = memoOf<string>(REMEMBERED)

const clock = dateFormat({ hour: 'numeric', minute: '2-digit' })
const dayAndMonth = dateFormat({ weekday: 'short', month: 'short', day: 'numeric' })
const dayMonthAndYear = dateFormat({ weekday: 'short', month: 'short', day: 'numeric', year: 'numeric' })

/** At least one second; there is no unit above the minute. */
export function formatElapsed(ms: number): string
export function formatElapsed(ms: number | null | undefined): string | undefined
export function formatElapsed(ms: number | null | undefined): string | undefined {
  if (ms == null) return undefined
  // Rounding comes before the split into minutes, so the seconds can't reach 60: 59,600 ms becomes
  // 60 and reads "1 min", and 125,000 ms becomes 125, which is 2 minutes and 5 seconds.
  const n = Math.max(1, Math.round(ms / 1000))
  // The key holds all that the text depends on. Without the language, a text would outlast a
  // change of language.
  return elapsedTexts(`${getLanguage()}:${n}`, () => {
    if (n < 60) return t('{n}s', { n })
    const m = Math.floor(n / 60)
    const s = n % 60
    return s > 0 ? t('{m}m {s}s', { m, s }) : t('{n} min', { n: m })
  })
}

export function formatClockTime(time: number): string {
  // The clock shows no seconds, so all times within a minute share one text.
  return clockTexts(`${writtenFor()}:${Math.floor(time / 60_000)}`, () => clock(time))
}

interface Days {
  yesterday: number
  today: number
  tomorrow: number
  year: number
  zone: number
}

/**
 * With `today` equal to `tomorrow` the range is empty, so the first call of `daysAround` can't
 * match and computes the real days.
 */
let days: Days = { yesterday: 0, today: 0, tomorrow: 0, year: 0, zone: 0 }

function daysAround(now: number): Days {
  const date = new Date(now)
  const zone = date.getTimezoneOffset()
  // The days are kept until midnight passes or the offset from UTC changes.
  if (zone === days.zone && now >= days.today && now < days.tomorrow) return days
  // The constructor carries day 0 or 32 into the next month and finds local midnight, also when
  // clocks change and a day doesn't have 24 hours.
  const startOf = (offset: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + offset).getTime()
  days = { yesterday: startOf(-1), today: startOf(0), tomorrow: startOf(1), year: date.getFullYear(), zone }
  return days
}

/** The day as "Today", "Yesterday" or a date, and the clock time. */
export function dayStamp(time: number, now: number): [day: string, clock: string] {
  return [dayOf(time, daysAround(now)), formatClockTime(time)]
}

function dayOf(time: number, { yesterday, today, tomorrow, year }: Days): string {
  if (time >= today && time < tomorrow) return t('Today')
  if (time >= yesterday && time < today) return t('Yesterday')
  const date = new Date(time)
  // Part of the key below, as the same day needs a year or not depending on `now`.
  const showsYear = date.getFullYear() !== year
  const day = `${date.getFullYear()}-${date.getMonth()}-${date.getDate()}`
  return dayTexts(`${writtenFor()}:${showsYear}:${day}`, () =>
    (showsYear ? dayMonthAndYear : dayAndMonth)(time),
  )
}
