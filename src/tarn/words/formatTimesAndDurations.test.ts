/*
 * Tests the texts for durations, days, clock times and token counts. The formatters keep cached
 * texts and day bounds between calls, so several tests change the current day, the language or the
 * time zone midway and check that no outdated text comes back.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import { dayStamp, formatClockTime, formatElapsed } from './formatTimesAndDurations'
import { formatMetricCount, groupDigits, hasTurnMetrics, turnMetricsSheet } from './formatTurnMetrics'

const zone = process.env.TZ
// One test switches to Chinese, so each test starts again in English.
beforeEach(() => setLanguageSetting('en'))
afterEach(() => {
  process.env.TZ = zone
})

test.each([
  [-5, '1s'],
  [500, '1s'],
  [1500, '2s'],
  [59_499, '59s'],
  [61_000, '1m 1s'],
  [3_661_000, '61m 1s'],
])('formats %d ms as "%s"', (ms, text) => expect(formatElapsed(ms)).toBe(text))

test('rounds up to a full minute, and returns nothing without a time', () => {
  expect(formatElapsed(59_500)).toBe(formatElapsed(60_000))
  expect(formatElapsed(undefined)).toBeUndefined()
})

test('names days relative to today, and updates them after midnight', () => {
  const at = (day: number, hour = 12) => new Date(2026, 2, day, hour).getTime()
  expect(dayStamp(at(10), at(10, 23))).toEqual(['Today', formatClockTime(at(10))])
  expect(dayStamp(at(9, 23), at(10, 0))[0]).toBe('Yesterday')
  // The same timestamp was "Today" two lines above; only the current time has moved on, so the
  // stored day bounds must be replaced.
  expect(dayStamp(at(10), at(11, 0))[0]).toBe('Yesterday')
  expect(dayStamp(at(11), at(10))[0]).toBe('Wed, Mar 11')
  expect(dayStamp(new Date(2024, 0, 5).getTime(), at(10))[0]).toBe('Fri, Jan 5, 2024')
  setLanguageSetting('zh')
  expect(dayStamp(at(11), at(10))[0]).toMatch(/3月11日/)
})

test('uses the new time zone after the phone has traveled', () => {
  // 23:00 UTC is already midnight of January 16 in Berlin, so four hours earlier is 20:00
  // yesterday. In Shanghai both times fall on January 16.
  const now = Date.UTC(2026, 0, 15, 23)
  const dayStampIn = (timeZone: string) => {
    process.env.TZ = timeZone
    // Turns whichever kind of space stands before AM or PM into a plain one.
    return dayStamp(now - 4 * 3_600_000, now)
      .join(' ')
      .replace(/\s/g, ' ')
  }
  expect(['Europe/Berlin', 'Asia/Shanghai', 'Europe/Berlin'].map(dayStampIn)).toEqual([
    'Yesterday 8:00 PM',
    'Today 3:00 AM',
    'Yesterday 8:00 PM',
  ])
})

// 1150 gives 1.1K because 1.15 is stored slightly below its decimal value, while 1.25 is an exact
// tie and rounds up.
test.each([
  [999, '999'],
  [1049, '1K'],
  [1050, '1.1K'],
  [1150, '1.1K'],
  [1250, '1.3K'],
  [999_999, '1000K'],
  [1_500_000, '1.5M'],
  [2e9, '2B'],
  [-4, '0'],
])('formats %d tokens as "%s"', (count, text) => expect(formatMetricCount(count)).toBe(text))

test('the details of a turn show only what is known', () => {
  expect(groupDigits(1234567.4)).toBe('1,234,567')
  expect(turnMetricsSheet({ outputTokens: 1200, cacheHitPercent: 87.5 }, 4000)).toEqual({
    highlights: [
      { label: 'Cache hit', value: '88', unit: '%' },
      { label: 'Output speed', value: '300', unit: 'tok/s' },
      { label: 'Duration', value: '4s' },
    ],
    tokens: [{ label: 'Output', value: '1,200' }],
  })
  // A duration of 0 gives no speed, but is still shown as the minimum of one second.
  expect(turnMetricsSheet({ inputTokens: 0 }, 0).highlights).toEqual([{ label: 'Duration', value: '1s' }])
  expect(hasTurnMetrics({ inputTokens: 0, outputTokens: 0 })).toBe(false)
  expect(hasTurnMetrics({ cacheHitPercent: 0 })).toBe(true)
})
