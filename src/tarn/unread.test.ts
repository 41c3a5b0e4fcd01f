/*
 * Checks that a rejected reading turns into a marker with a reason, that JSON doesn't break its
 * detection, and that null stays a real value.
 */
import { expect, test } from 'vitest'
import { ifRead, isUnread, orUnread, withKnownParts } from './unread'

test('a part that could not be read says why, also as a copy, and never takes the place of what is known', async () => {
  const lost = await orUnread(Promise.reject(new Error('The disk is busy.')))
  const kept: unknown = JSON.parse(JSON.stringify({ lost })).lost
  expect([lost, kept].map(isUnread)).toEqual([true, true])
  expect([null, undefined, '', [], { unread: true }].some(isUnread)).toBe(false)
  expect([ifRead(lost, 'none'), ifRead(await orUnread(Promise.resolve(null)), 'none')]).toEqual([
    'none',
    null,
  ])

  const answer = { name: 'Ada', notes: lost, tasks: lost }
  expect(withKnownParts(answer, null)).toBe(answer)
  // `object` lets the two answers differ in shape: the known one lacks `tasks`, and its `notes` is
  // a list.
  expect(withKnownParts<object>(answer, { name: 'Moth', notes: ['tea'] })).toEqual({
    name: 'Ada',
    notes: ['tea'],
    tasks: lost,
  })
})
