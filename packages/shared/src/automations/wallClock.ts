// What clocks on the wall show in a time zone, and when they show it.
//
// Engines differ in what they make of a date's parts, so the digits are read out of one plain format.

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
  const known = formats.get(zone)
  if (known !== undefined) return known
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
    // The engine knows no such zone.
  }
  formats.set(zone, format)
  return format
}

export function isTimeZone(timeZoneName: string): boolean {
  return dateFormatOf(timeZoneName) !== null
}

/** Nothing for a zone that the engine doesn't know. */
export function localParts(timeZone: string, timestamp: number): WallParts | null {
  const digits = dateFormatOf(timeZone)?.format(timestamp).match(/\d+/g)
  if (!digits) return null
  const [month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0] = digits.map(Number)
  // Some engines call midnight 24.
  return { year, month, day, hour: hour % 24, minute, second }
}

/** The reading as if it were UTC. */
function wallTimeAsUtc(zone: string, instant: number): number {
  const wall = localParts(zone, instant)
  return wall
    ? Date.UTC(wall.year, wall.month - 1, wall.day, wall.hour, wall.minute, wall.second)
    : Number.NaN
}

const offsetAt = (zone: string, instant: number) =>
  wallTimeAsUtc(zone, instant) - Math.floor(instant / 1000) * 1000

/**
 * When the zone's clocks show a time. `localTimeAsUtc` is that time as if it were UTC. Nothing where clocks are put
 * forward over it; where they are put back over it, one of both times.
 */
export function wallClock(timeZone: string, localTimeAsUtc: number): number | null {
  const near = localTimeAsUtc - offsetAt(timeZone, localTimeAsUtc)
  const instant = localTimeAsUtc - offsetAt(timeZone, near)
  return wallTimeAsUtc(timeZone, instant) === localTimeAsUtc ? instant : null
}
