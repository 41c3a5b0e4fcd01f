/*
 * Checks the labels at the exact moments where they change, with a fixed "now" passed in instead
 * of the real clock. The label caches and the remembered day are module state shared by all tests
 * here, so changes of time zone and language also show whether stale labels are dropped.
 */
import { afterEach, expect, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting } from '@/i18n'
import { chatTime, relativeTime } from './timeLabels'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const zone = process.env.TZ
afterEach(() => {
  process.env.TZ = zone
})

test.each([
  [-10_000, 'now'],
  [MINUTE - 1, 'now'],
  [MINUTE, '1m'],
  [HOUR - 1, '59m'],
  [HOUR, '1h'],
  [DAY - 1, '23h'],
  [DAY, '1d'],
  [400 * DAY, '400d'],
])('an age of %d ms is shown as "%s"', (age, label) => {
  expect(relativeTime(1e12 - age, 1e12)).toBe(label)
})

/** The space before AM and PM differs between JavaScript engines. */
const plain = (text: string) => text.replace(/\s/g, ' ')

test('a chat from today shows the time, and an older one the day', () => {
  const now = new Date(2026, 0, 15, 14, 30).getTime()
  const today = new Date(2026, 0, 15).getTime()
  // January 15, 2026 is a Thursday. The weekday is used back to midnight six days earlier, Friday
  // the 9th, and one millisecond before that the date takes over.
  const stamps: [number, string][] = [
    [now + 3 * DAY, '2:30 PM'],
    [today, '12:00 AM'],
    [today - 1, 'Yesterday'],
    [today - DAY, 'Yesterday'],
    [today - DAY - 1, 'Tuesday'],
    [today - 6 * DAY, 'Friday'],
    [today - 6 * DAY - 1, 'Jan 8'],
    [today - 400 * DAY, 'Dec 11'],
  ]
  expect(stamps.map(([moment]) => plain(chatTime(moment, now)))).toEqual(stamps.map(([, label]) => label))
})

// March 29 has only 23 hours in Berlin, so 24 hours before midnight would be 23:00 on Saturday.
// October 25 has 25 hours, so its first hour would be missed.
test.each([
  ['2026-03-30T12:00', '2026-03-28T23:30', 'Saturday'],
  ['2026-03-30T12:00', '2026-03-29T00:00', 'Yesterday'],
  ['2026-10-26T12:00', '2026-10-25T00:00', 'Yesterday'],
  ['2026-10-26T12:00', '2026-10-20T00:00', 'Tuesday'],
])('on %s, after the clocks have changed, a chat from %s is from "%s"', (now, moment, label) => {
  // Must come before the dates are parsed, because strings without an offset are read as local
  // time.
  process.env.TZ = 'Europe/Berlin'
  expect(chatTime(new Date(moment).getTime(), new Date(now).getTime())).toBe(label)
})

test('after the user has traveled, times are shown in the new time zone', () => {
  const now = Date.UTC(2026, 0, 15, 12)
  process.env.TZ = 'Europe/Berlin'
  expect(plain(chatTime(now, now))).toBe('1:00 PM')
  process.env.TZ = 'Asia/Shanghai'
  // The same timestamp has the same cache key as in Berlin, so this passes only if the change of
  // offset clears the cache.
  expect(plain(chatTime(now, now))).toBe('8:00 PM')
  process.env.TZ = 'Pacific/Auckland'
  // It is 1 AM on the 16th in Auckland, and two hours earlier was still the 15th.
  expect(chatTime(now - 2 * HOUR, now)).toBe('Yesterday')
})

test('the labels follow the language at once', async () => {
  const now = new Date(2026, 0, 15, 14, 30).getTime()
  const labels = () => [relativeTime(now - 5 * HOUR, now), chatTime(now - 3 * DAY, now)]
  expect(labels()).toEqual(['5h', 'Monday'])
  await preloadChineseCatalog()
  setLanguageSetting('zh')
  // The cache keys contain the language or locale, so the English labels aren't returned here.
  expect(labels()).toEqual(['5 小时前', '星期一'])
  setLanguageSetting('en')
  expect(labels()).toEqual(['5h', 'Monday'])
})
