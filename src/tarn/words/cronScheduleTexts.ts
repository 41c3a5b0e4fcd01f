// Texts for a cron expression: what it means, what is wrong with it, and when it runs next.
import {
  CRON_FIELDS,
  type CronFieldName,
  type CronProblem,
  type ParsedCron,
  readCron,
} from '@tarn/shared/automations/cron'
import { nextCronRuns } from '@tarn/shared/automations/cronRuns'
import { isTimeZone } from '@tarn/shared/automations/wallClock'
import { type TextKey, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'

export type CronParseResult =
  { ok: true; cron: ParsedCron; expression: string } | { ok: false; problem: string }

export interface CronPreview {
  /** The error message in the current language; null if the schedule is valid. */
  problem: string | null
  /** Describes the schedule. Empty if the text isn't a cron expression. */
  words: string
  /** Times of the next runs, in milliseconds. */
  runs: readonly number[]
}

export const CRON_PRESETS = [
  '*/15 * * * *',
  '0 * * * *',
  '0 9 * * *',
  '0 9 * * 1-5',
  '0 9,18 * * *',
  '0 9 * * 1',
  '0 9 1 * *',
] as const

const FIELD_LABELS: Readonly<Record<CronFieldName, TextKey>> = {
  minute: 'Minute',
  hour: 'Hour',
  dayOfMonth: 'Day of the month',
  month: 'Month',
  dayOfWeek: 'Weekday',
}

export const WEEKDAYS_FROM_SUNDAY: readonly TextKey[] = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]

/**
 * Replaces full-width characters by ordinary ones, and one or more long dashes by a hyphen. Chinese keyboards and
 * pasted text contain such characters.
 */
const normalizePunctuation = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/[\u2010-\u2015\u2212]+/g, '-')
    .replace(/\u3001/g, ',')

export function parseCron(cronText: string): CronParseResult {
  const result = readCron(normalizePunctuation(cronText))
  return result.ok ? result : { ok: false, problem: cronProblemText(result.problem) }
}

function cronProblemText(problem: CronProblem): string {
  if (problem.kind === 'too-long') return t('The schedule is too long.')
  if (problem.kind === 'fields') return t('Use five fields: minute, hour, day, month, weekday.')
  const field = t(FIELD_LABELS[problem.field])
  return problem.kind === 'step'
    ? t('{field}: a step is a whole number above 0, as in */15.', { field })
    : t('{field}: use numbers from {min} to {max}.', { field, ...CRON_FIELDS[problem.field] })
}

export function cronPreview(cronText: string, timeZone: string, now = Date.now()): CronPreview {
  const parsed = parseCron(cronText)
  if (!parsed.ok) return { problem: parsed.problem, words: '', runs: [] }
  const words = cronWords(parsed.cron)
  if (!isTimeZone(timeZone)) return { problem: t('Pick a time zone.'), words, runs: [] }
  const runs = nextCronRuns(parsed.cron, timeZone, now)
  return { problem: runs.length ? null : t('This schedule has no run in the coming year.'), words, runs }
}

const runFormats = new Map<string, (time: number) => string>()

export function cronRunWords(runTimeToFormat: number, timeZone: string): string {
  const format =
    runFormats.get(timeZone) ??
    createDateFormatter({
      timeZone: isTimeZone(timeZone) ? timeZone : undefined,
      weekday: 'short',
      month: 'short',
      day: 'numeric',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    })
  runFormats.set(timeZone, format)
  return format(runTimeToFormat)
}

/** Returns "Weekdays · 09:00" for "0 9 * * 1-5". */
export function cronWords(scheduleToDescribe: ParsedCron): string {
  const { words: time, standsAlone } = describeTimes(scheduleToDescribe)
  const days = describeDaysAndMonths(scheduleToDescribe)
  return standsAlone && days === t('Every day') ? time : `${days} · ${time}`
}

const twoDigits = (value: number) => String(value).padStart(2, '0')
const joinWithCommas = (items: readonly string[]) => items.reduce((a, b) => t('{a}, {b}', { a, b }))

/** Formats a list of numbers. Three or more consecutive numbers become a range, as in "1, 2, 5 to 9". */
function spans(numbers: readonly number[], format: (value: number) => string = String): string {
  const items: string[] = []
  for (let at = 0; at < numbers.length; ) {
    let end = at
    while (numbers[end + 1] === numbers[end]! + 1) end++
    if (end - at < 2) end = at
    const [from, to] = [format(numbers[at]!), format(numbers[end]!)]
    items.push(end === at ? from : t('{from} to {to}', { from, to }))
    at = end + 1
  }
  return joinWithCommas(items)
}

/**
 * Returns the step of a field, such as 15 for the minutes 0, 15, 30 and 45. Null if the values don't start at 0 or
 * don't continue to the end of the field. Also null for a step above half of the field, such as 45 minutes: the minutes
 * 0 and 45 aren't "every 45 min".
 */
function regularStep(values: readonly number[], field: CronFieldName): number | null {
  const step = values[1]
  return step !== undefined &&
    values.every((value, index) => value === index * step) &&
    values.at(-1)! + step > CRON_FIELDS[field].max &&
    step * 2 <= CRON_FIELDS[field].max + 1
    ? step
    : null
}

function describeTimes(cron: ParsedCron): { words: string; standsAlone: boolean } {
  const hours = [...cron.hour.values]
  const minutes = [...cron.minute.values]
  const isAllHours = hours.length === 24
  const everyMinutes = regularStep(minutes, 'minute')
  const everyHours = regularStep(hours, 'hour')
  const onlyMinute = minutes.length === 1 ? twoDigits(minutes[0]!) : null
  const completeSchedule = (words: string) => ({ words, standsAlone: true })
  const timeOnly = (words: string) => ({ words, standsAlone: false })

  if (isAllHours && minutes.length === 60) return completeSchedule(t('Every minute'))
  if (isAllHours && everyMinutes) return completeSchedule(t('Every {n} min', { n: everyMinutes }))
  if (isAllHours && onlyMinute)
    return completeSchedule(
      onlyMinute === '00' ? t('Every hour') : t('Every hour at minute {m}', { m: onlyMinute }),
    )
  if (onlyMinute && everyHours && hours.length > 4)
    return completeSchedule(
      onlyMinute === '00'
        ? t('Every {n} hours', { n: everyHours })
        : t('Every {n} hours at minute {m}', { n: everyHours, m: onlyMinute }),
    )
  if (hours.length * minutes.length <= 4)
    return timeOnly(
      joinWithCommas(hours.flatMap(hour => minutes.map(minute => `${twoDigits(hour)}:${twoDigits(minute)}`))),
    )
  const hourSpans = spans(hours, twoDigits)
  if (everyMinutes)
    return timeOnly(t('Every {n} min in hours {hours}', { n: everyMinutes, hours: hourSpans }))
  const minuteSpans = spans(minutes, twoDigits)
  return timeOnly(
    isAllHours
      ? t('Minute {minutes} of every hour', { minutes: minuteSpans })
      : t('Minute {minutes} of hours {hours}', { minutes: minuteSpans, hours: hourSpans }),
  )
}

function describeDaysAndMonths(cron: ParsedCron): string {
  if (cron.month.values.size === 12) return describeDays(cron)
  const months = spans([...cron.month.values], monthWord)
  const days = daysOfMonthOnly(cron)
  return days === null
    ? t('{days} in {months}', { days: describeDays(cron), months })
    : t('Day {days} of the month in {months}', { days, months })
}

const isAnyDate = ({ dayOfMonth }: ParsedCron) => dayOfMonth.wildcard || dayOfMonth.values.size === 31
const isAnyWeekday = ({ dayOfWeek }: ParsedCron) => dayOfWeek.wildcard || dayOfWeek.values.size === 7

/**
 * Returns the days of the month on which the task runs. Null if it runs on every day of the month, or if the weekday
 * matters, too.
 */
function daysOfMonthOnly(cron: ParsedCron): string | null {
  const isDecidedElsewhere = isAnyDate(cron) || !cron.dayOfWeek.wildcard
  return isDecidedElsewhere ? null : spans([...cron.dayOfMonth.values])
}

function describeDays(cron: ParsedCron): string {
  const { dayOfMonth, dayOfWeek } = cron
  const [anyDate, anyWeekday] = [isAnyDate(cron), isAnyWeekday(cron)]
  // If neither field is "*", a day has to match only one of them. Otherwise, it has to match both.
  const isEither = !dayOfMonth.wildcard && !dayOfWeek.wildcard
  if (isEither ? anyDate || anyWeekday : anyDate && anyWeekday) return t('Every day')
  const dates = () => t('Day {days} of the month', { days: spans([...dayOfMonth.values]) })
  if (anyWeekday) return dates()
  const weekdays = describeWeekdays([...dayOfWeek.values])
  return anyDate ? weekdays : t('{a} or {b}', { a: dates(), b: weekdays })
}

function describeWeekdays(days: readonly number[]): string {
  const list = days.join()
  if (list === '1,2,3,4,5') return t('Weekdays')
  if (list === '0,6') return t('Weekends')
  const fromMonday = days.map(day => day || 7).sort((a, b) => a - b)
  return t('Every {days}', { days: spans(fromMonday, day => t(WEEKDAYS_FROM_SUNDAY[day % 7]!)) })
}

const shortMonth = createDateFormatter({ month: 'short', timeZone: 'UTC' })
const monthWord = (month: number) => shortMonth(Date.UTC(2024, month - 1, 1))
