// Parses dates that don't follow the chart's format. They have to start with a year, because JavaScript engines
// disagree about other texts: some accept "design 3".
import { MINUTE_MS } from './calendar.ts'

const DATE_PATTERN = String.raw`(\d{4})(?:([-/])(\d\d?)(?:\2(\d\d?))?)?`
const TIME_PATTERN = String.raw`(\d\d?):(\d\d)(?::(\d\d)(?:[.,](\d{1,9}))?)?`
const ISO_LIKE_DATE = new RegExp(
  `^${DATE_PATTERN}(?:(?:T| +)${TIME_PATTERN}\\s*(Z|[+-]\\d\\d:?\\d\\d)?)?$`,
  'i',
)

/** Dates without a time zone are in local time, like the axis of the chart. */
export function parseIsoLikeDate(text: string): Date | undefined {
  const match = ISO_LIKE_DATE.exec(text)
  if (!match) return undefined
  const number = (group: number, fallback = 0) => Number(match[group] ?? fallback)
  const [year, month, day] = [number(1), number(3, 1), number(4, 1)]
  const [hours, minutes, seconds] = [number(5), number(6), number(7)]
  const isInRange = month >= 1 && month <= 12 && hours <= 24 && minutes <= 59 && seconds <= 59
  const utc = new Date(0)
  utc.setUTCFullYear(year, month - 1, day)
  if (!isInRange || utc.getUTCMonth() !== month - 1 || utc.getUTCDate() !== day) return undefined
  const milliseconds = Math.floor(Number(`0.${match[8] ?? 0}`) * 1000)
  const zone = match[9]
  if (zone) {
    utc.setUTCHours(hours, minutes, seconds, milliseconds)
    return new Date(utc.getTime() - utcOffsetMinutes(zone) * MINUTE_MS)
  }
  const local = new Date(0)
  local.setFullYear(year, month - 1, day)
  local.setHours(hours, minutes, seconds, milliseconds)
  return local
}

function utcOffsetMinutes(zone: string): number {
  if (/z/i.test(zone)) return 0
  const minutes = Number(zone.slice(1, 3)) * 60 + Number(zone.slice(-2))
  return zone[0] === '-' ? -minutes : minutes
}
