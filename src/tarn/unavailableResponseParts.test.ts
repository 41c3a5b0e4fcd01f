/*
 * Follows a failed part of a response through its whole life: a rejected promise becomes an object
 * with a reason, which is still recognized after a round trip through JSON and gives way to a
 * fallback or to the last known value.
 */
import { expect, test } from 'vitest'
import {
  catchAsUnavailable,
  isUnavailable,
  replaceUnavailableParts,
  valueOr,
} from './unavailableResponseParts'

test('a part that could not be read has a reason, even after it was stored, and never replaces a known value', async () => {
  const unavailablePart = await catchAsUnavailable(Promise.reject(new Error('The disk is busy.')))
  const storedPart: unknown = JSON.parse(JSON.stringify({ lost: unavailablePart })).lost
  expect([unavailablePart, storedPart].map(isUnavailable)).toEqual([true, true])
  expect([null, undefined, '', [], { unread: true }].some(isUnavailable)).toBe(false)
  expect([
    valueOr(unavailablePart, 'none'),
    valueOr(await catchAsUnavailable(Promise.resolve(null)), 'none'),
  ]).toEqual(['none', null])

  // `notes` has an earlier value and takes it, `tasks` has none and stays unavailable.
  const answer = { name: 'Ada', notes: unavailablePart, tasks: unavailablePart }
  expect(replaceUnavailableParts(answer, null)).toBe(answer)
  expect(replaceUnavailableParts<object>(answer, { name: 'Moth', notes: ['tea'] })).toEqual({
    name: 'Ada',
    notes: ['tea'],
    tasks: unavailablePart,
  })
})
