import { expect, test } from 'vitest'
import {
  catchAsUnavailable,
  isUnavailable,
  replaceUnavailableParts,
  valueOr,
} from './unavailableResponseParts'

test('a part that could not be read has a reason, even after it was stored, and never replaces a known value', async () => {
  const lost = await catchAsUnavailable(Promise.reject(new Error('The disk is busy.')))
  const kept: unknown = JSON.parse(JSON.stringify({ lost })).lost
  expect([lost, kept].map(isUnavailable)).toEqual([true, true])
  expect([null, undefined, '', [], { unread: true }].some(isUnavailable)).toBe(false)
  expect([valueOr(lost, 'none'), valueOr(await catchAsUnavailable(Promise.resolve(null)), 'none')]).toEqual([
    'none',
    null,
  ])

  const answer = { name: 'Ada', notes: lost, tasks: lost }
  expect(replaceUnavailableParts(answer, null)).toBe(answer)
  expect(replaceUnavailableParts<object>(answer, { name: 'Moth', notes: ['tea'] })).toEqual({
    name: 'Ada',
    notes: ['tea'],
    tasks: lost,
  })
})
