/*
 * Feeds made-up pairs of computer and phone times into the clock estimate. The samples are module
 * state that outlives each test, so the first test needs a fresh module.
 */
import { expect, test } from 'vitest'
import { estimateComputerTime, resetClockOffset, toComputerTime, updateClockOffset } from './computerClock'

test('corrects for a phone clock that is minutes off, and ignores a single slow message', () => {
  expect(estimateComputerTime(1_000_000)).toBe(1_000_000)
  updateClockOffset(760_000, 1_000_000)
  // The differences are 240,000 and 260,000 ms. The smaller one counts, so 1,040,000 becomes
  // 800,000.
  updateClockOffset(770_000, 1_030_000)
  expect(estimateComputerTime(1_040_000)).toBe(800_000)
  // Ten samples push out both earlier ones, and 200 ms is within the tolerance.
  for (let at = 2_000_000; at < 2_010_000; at += 1000) updateClockOffset(at, at + 200)
  expect(estimateComputerTime(2_011_000)).toBe(2_011_000)
})

test("the clock of the previous computer doesn't affect the next one", () => {
  for (let at = 0; at < 10; at++) updateClockOffset(0, 60_000)
  resetClockOffset()
  updateClockOffset(1_000_000, 1_000_100)
  expect(estimateComputerTime(1_000_200)).toBe(1_000_200)
})

test("sent messages are dated by the computer's clock, even if the phone is only seconds off", () => {
  for (const [ahead, computerTime] of [
    [180_000, 820_000],
    [1200, 998_800],
    [-1200, 1_001_200],
    [-180_000, 1_180_000],
  ] as const) {
    resetClockOffset()
    expect(toComputerTime(1_000_000)).toBe(1_000_000)
    updateClockOffset(0, ahead)
    expect(toComputerTime(1_000_000)).toBe(computerTime)
  }
})
