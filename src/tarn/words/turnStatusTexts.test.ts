/*
 * Checks the stall rule and the English sentences about ended turns against one fixed clock. The
 * times are passed in as offsets from it, so the results don't depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { errorOutcomeSentence, isStalled, limitText, outcomeText, stoppedText } from './turnStatusTexts'

/**
 * Month 0 is January, so this is Monday, January 5, at 9:00 local time. The clock times expected
 * further down count from here.
 */
const NOW = new Date(2026, 0, 5, 9).getTime()

test('a turn is stalled after 45 seconds without progress, and again 45 seconds after the user chose to wait', () => {
  const turn = { live: true, waitingForPerson: false, seenAt: NOW }
  expect(isStalled(turn, NOW + 44_900)).toBe(false)
  expect(isStalled(turn, NOW + 45_000)).toBe(true)
  // The later of the two times starts the wait: 50,000 + 45,000 = 95,000, so one millisecond
  // earlier is still too soon.
  expect(isStalled({ ...turn, keptWaitingAt: NOW + 50_000 }, NOW + 94_999)).toBe(false)
  expect(isStalled({ ...turn, keptWaitingAt: NOW + 50_000 }, NOW + 95_000)).toBe(true)
  expect(isStalled({ ...turn, waitingForPerson: true }, NOW + 90_000)).toBe(false)
  expect(isStalled({ live: true, waitingForPerson: false }, NOW)).toBe(false)
})

test('a rate limit shows the remaining minutes', () => {
  const after = (ms: number) => outcomeText('rate-limited', { retryAt: NOW + ms, now: NOW })
  // Minutes are rounded up: 61,000 / 60,000 gives 2, and 10,000 gives 1, which takes the singular
  // wording.
  expect(after(61_000)).toBe('Try again in about 2 minutes.')
  expect(after(10_000)).toBe('Try again in about a minute.')
  expect(after(0)).toBe('The service is limiting requests. Try again soon.')
})

test('explains the cause of a failure if it is known, or else shows a general text', () => {
  const failed = (detail: string) => errorOutcomeSentence({ state: 'failed', detail }, NOW)
  expect(failed('503: model overloaded')).toBe('The service is busy right now.')
  // A detail of nothing but blanks is skipped before any cause is looked up.
  for (const detail of ['exit code 7', '  ']) expect(failed(detail)).toBe("Tarn couldn't finish this reply.")
})

test('shows how long a turn ran before the user stopped it', () => {
  expect(stoppedText(95_000)).toBe('You stopped after 1m 35s')
  // A duration of zero counts as unknown, so no time is named.
  expect(stoppedText(0)).toBe('Stopped')
})

test('a usage limit shows when it ends, with the day unless that is today', () => {
  expect(limitText(NOW + 3_600_000, NOW)).toMatch(/^Tarn can continue at 10:00/)
  // 26 hours after 9:00 is 11:00 on the next day, which brings in the weekday and date.
  expect(limitText(NOW + 26 * 3_600_000, NOW)).toMatch(/^Tarn can continue Tue, Jan 6 at 11:00/)
  // NaN passes the null check and is caught by the test for a finite number.
  for (const unknown of [undefined, null, NaN]) expect(limitText(unknown, NOW)).toBe('Try again later.')
  expect(limitText(NOW, NOW)).toBe('You can continue now.')
})
