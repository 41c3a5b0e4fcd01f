/*
 * Checks reading five-field cron text and calculating its next runs. Text goes through `readCron`,
 * and the parsed fields then go to `nextCronRuns` with a time zone and a start time. Accepted and
 * rejected texts have separate tables or assertions, and the expected runs are written in UTC even
 * when the schedule is in local time.
 */
import { expect, test } from 'vitest'
import { readCron } from './cron.ts'
import { nextCronRuns } from './cronRuns.ts'
import { isTimeZone } from './wallClock.ts'

/**
 * Throws with the problem kind if a text is rejected, so callers can use the parsed fields without
 * checking `ok`.
 */
const cron = (text: string) => {
  const reading = readCron(text)
  if (!reading.ok) throw new Error(`${text}: ${reading.problem.kind}`)
  return reading
}

test('parses lists, ranges, steps and names of weekdays', () => {
  expect(cron('  0   9 * *  1-5 ').expression).toBe('0 9 * * 1-5')
  expect([...cron('*/15 * * * *').cron.minute.values]).toEqual([0, 15, 30, 45])
  // Without a dash the upper bound equals the lower one, so the step from 5 to 20 already leaves
  // the range.
  expect([...cron('0 9 5/15 * *').cron.dayOfMonth.values]).toEqual([5])
  expect([...cron('07 9 * * Mon-FRI/2').cron.dayOfWeek.values]).toEqual([1, 3, 5])
  // Day 7 is stored as 7 % 7 = 0 and the values are sorted afterwards, so Sunday comes first.
  expect([...cron('0 9 * * 5-7').cron.dayOfWeek.values]).toEqual([0, 5, 6])
  expect(cron('*,5 * */2 * *').cron).toMatchObject({
    minute: { wildcard: true },
    dayOfMonth: { wildcard: false },
  })
})

// "mon-sun" fails because it reads as 1 to 0, a descending range. The long row has 129 characters,
// above the limit of 120.
test.each([
  ['', 'fields'],
  ['* * * *', 'fields'],
  ['* * * * * *', 'fields'],
  [`0 9 * * ${'1,'.repeat(60)}1`, 'too-long'],
  ['61 * * * *', 'range minute'],
  ['* * 0 * *', 'range dayOfMonth'],
  ['0 9 * jan *', 'range month'],
  ['0 9 * * mon-sun', 'range dayOfWeek'],
  ['0 9 * * 8', 'range dayOfWeek'],
  ['1,,2 * * * *', 'range minute'],
  ['5-1 * * * *', 'range minute'],
  ['1-2-3 * * * *', 'range minute'],
  ['5- * * * *', 'range minute'],
  ['*/0 * * * *', 'step minute'],
  ['1/2/3 * * * *', 'step minute'],
  ['* */x * * *', 'step hour'],
])('"%s" is rejected: %s', (text, problem) => {
  const reading = readCron(text)
  // Joins kind and field, as in "range minute". Accepted text gives an empty string, which equals
  // no expected problem.
  expect(reading.ok ? '' : Object.values(reading.problem).join(' ')).toBe(problem)
})

const NEW_YORK = 'America/New_York'
const BERLIN = 'Europe/Berlin'

// In the autumn rows, `wallClock` settles on the offset at its first estimate: 01:00 in New York
// becomes 05:00 UTC, before the change, but 02:00 in Berlin becomes 01:00 UTC, after it.
test.each<[what: string, text: string, zone: string, after: string, runs: string[]]>([
  [
    'if both day fields are restricted, either may match',
    '0 9 1,15 * 1',
    'UTC',
    '2024-05-12',
    ['05-13 09:00', '05-15 09:00', '05-20 09:00'],
  ],
  [
    'if one day field contains a star, both must match',
    '0 9 */2 * *',
    'UTC',
    '2024-05-30T10:00',
    ['05-31 09:00', '06-01 09:00', '06-03 09:00'],
  ],
  [
    'the current minute is skipped',
    '0 9 * * *',
    'UTC',
    '2024-05-12T09:00:30',
    ['05-13 09:00', '05-14 09:00', '05-15 09:00'],
  ],
  ['a leap day within the next year is found', '0 0 29 2 *', 'UTC', '2027-03-01', ['02-29 00:00']],
  ['a yearly run is found after 366 days', '0 0 1 1 *', 'UTC', '2024-01-01', ['01-01 00:00']],
  ['no run is found if the next year has no leap day', '0 0 29 2 *', 'UTC', '2025-03-01', []],
  [
    'a time that New York skips in spring does not run',
    '30 2 * * *',
    NEW_YORK,
    '2024-03-09T17:00',
    ['03-11 06:30', '03-12 06:30', '03-13 06:30'],
  ],
  [
    'a time that Berlin skips in spring does not run',
    '30 2 * * *',
    BERLIN,
    '2024-03-30T11:00',
    ['04-01 00:30', '04-02 00:30', '04-03 00:30'],
  ],
  [
    'an hour that New York repeats in autumn runs the first time',
    '*/30 1-2 * * *',
    NEW_YORK,
    '2024-11-03T04:50',
    ['11-03 05:00', '11-03 05:30', '11-03 07:00'],
  ],
  [
    'an hour that Berlin repeats in autumn runs the second time',
    '*/20 2-3 * * *',
    BERLIN,
    '2024-10-26T23:50',
    ['10-27 01:00', '10-27 01:20', '10-27 01:40'],
  ],
  ['an unknown time zone has no runs', '* * * * *', 'Mars/Olympus', '2024-05-12', []],
])('%s', (_, text, zone, after, runs) => {
  // A bare date has 10 characters and is padded to midnight; longer values stay as they are. The
  // "Z" keeps the result independent of the machine's time zone.
  const nextRuns = nextCronRuns(cron(text).cron, zone, Date.parse(`${after.padEnd(16, 'T00:00')}Z`))
  expect(nextRuns.map(run => new Date(run).toISOString().slice(5, 16).replace('T', ' '))).toEqual(runs)
  // Shows that an empty list for a known zone comes from the schedule, not from the zone being
  // refused.
  expect(isTimeZone(zone)).toBe(zone !== 'Mars/Olympus')
})
