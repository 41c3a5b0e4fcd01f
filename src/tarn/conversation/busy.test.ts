import { expect, test } from 'vitest'
import type { Thread } from '../live/records'
import { chat, did, ended, START, time, user, working } from '../testing/sampleChat'
import { dispatchGraceExpiryAt, isThreadBusy } from './busy'

const busyAt = (seconds: number, thread: Thread) => isThreadBusy(thread, START + seconds * 1000)

test('a message that nothing answered counts as work for two minutes, by the clock alone', () => {
  const sent = { ...ended('completed', 5), latestUserMessageAt: time(100) }
  for (const thread of [chat([user(100, 'Hello')], sent), chat([], { ...sent, messages: undefined })]) {
    expect(busyAt(219, thread)).toBe(true)
    expect(dispatchGraceExpiryAt(thread, START + 219_000)).toBe(START + 220_000)
    expect(busyAt(220, thread)).toBe(false)
  }
})

test.each<[string, Partial<Thread>, boolean]>([
  ['a running turn', working, true],
  ['a session that starts', { session: { status: 'starting' }, latestTurn: null }, true],
  ['a stopped session, whatever its turn says', { ...working, session: { status: 'stopped' } }, false],
  ['a running session without a turn', { ...ended('completed', 5), session: { status: 'running' } }, false],
  ['a turn just asked for', { latestTurn: { turnId: 'T', state: 'requested' } }, true],
  ['a finished turn', ended('completed', 5), false],
  ['nothing at all', {}, false],
])('%s', (_, fields, busy) => {
  expect(busyAt(1000, chat([], fields))).toBe(busy)
  expect(busyAt(1000, chat([], { ...fields, messages: undefined, activities: undefined }))).toBe(busy)
})

test('steering, an interruption, a failed start and a fork get no grace', () => {
  const graceOf = (...[happened, fields]: Parameters<typeof chat>) =>
    dispatchGraceExpiryAt(chat(happened, { ...ended('completed', 5), ...fields }), START + 101_000)
  expect(graceOf([user(100, 'Hello')])).not.toBeNull()
  expect(graceOf([user(100, 'Hello', { startsNewTurn: false })])).toBeNull()
  // Its phone's clock was an hour ahead.
  expect(graceOf([user(3700, 'Hello')])).toBeNull()
  expect(graceOf([user(100, 'Hello')], ended('interrupted', 5))).toBeNull()
  expect(graceOf([user(100, 'Hello'), did(101, 'provider.turn.start.failed')])).toBeNull()
  expect(graceOf([user(100, 'Hello')], { createdAt: time(101) })).toBeNull()
})

test('a turn that failed to start is no work until another one starts', () => {
  const failed = [user(0, 'Hello'), did(1, 'provider.turn.start.failed')]
  expect(busyAt(2, chat(failed, working))).toBe(false)
  expect(busyAt(3, chat([...failed, did(2, 'turn.started')], working))).toBe(false)
  expect(busyAt(3, chat([...failed, did(2, 'turn.started', {}, { turnId: 'U' })], working))).toBe(true)
  expect(busyAt(5, chat([...failed, user(4, 'Again')], working))).toBe(true)
})
