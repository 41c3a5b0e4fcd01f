// Converts between timestamps and the local time in a time zone. JavaScript engines differ in how they split a date
// into its parts, so this module formats the date as plain text and reads the digits from that text.

export interface WallParts {
  year: number
  /** 1 to 12. */
  month: number
  day: number
  hour: number
  minute: number
  second: number
}

const formats = new Map<string, Intl.DateTimeFormat | null>()

function dateFormatOf(zone: string): Intl.DateTimeFormat | null {
  const cachedFormat = formats.get(zone)
  if (cachedFormat !== undefined) return cachedFormat
  let format: Intl.DateTimeFormat | null = null
  try {
    format = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      hourCycle: 'h23',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      second: '2-digit',
    })
  } catch {
    // The engine doesn't know this time zone.
  }
  formats.set(zone, format)
  return format
}

export function isTimeZone(timeZoneName: string): boolean {
  return dateFormatOf(timeZoneName) !== null
}

/** Returns null for a time zone that the engine doesn't know. */
export function localParts(timeZone: string, timestampMs: number): WallParts | null {
  const digits = dateFormatOf(timeZone)?.format(timestampMs).match(/\d+/g)
  if (!digits) return null
  const [month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0] = digits.map(Number)
  // Some engines return 24 for midnight.
  return { year, month, day, hour: hour % 24, minute, second }
}

/**
 * Returns the local time in the zone as if it were UTC. If the clocks there show 08:00, the result is the timestamp of
 * 08:00 UTC.
 */
function wallTimeAsUtc(zone: string, instant: number): number {
  const wall = localParts(zone, instant)
  return wall
    ? Date.UTC(wall.year, wall.month - 1, wall.day, wall.hour, wall.minute, wall.second)
    : Number.NaN
}

const offsetAt = (zone: string, instant: number) =>
  wallTimeAsUtc(zone, instant) - Math.floor(instant / 1000) * 1000

/**
 * Returns the moment at which the clocks of a time zone show a given time, or null if they skip it.
 * `localTimeToConvertToUtc` is the timestamp of the same date and time in UTC. If the clocks repeat the time, returns one of
 * both moments.
 */
export function wallClock(timeZone: string, localTimeToConvertToUtc: number): number | null {
  const firstEstimate = localTimeToConvertToUtc - offsetAt(timeZone, localTimeToConvertToUtc)
  const instant = localTimeToConvertToUtc - offsetAt(timeZone, firstEstimate)
  return wallTimeAsUtc(timeZone, instant) === localTimeToConvertToUtc ? instant : null
}
