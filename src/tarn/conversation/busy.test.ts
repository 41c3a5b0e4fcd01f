/*
 * Pins down when a thread counts as working, and for how long an unanswered message alone keeps it
 * so. The tests build a thread with sampleChat, place its events in seconds after CHAT_START, and
 * pass the current time in, so no result depends on the real clock. Two of them repeat their
 * checks on a thread without messages, because short records must give the same answer.
 */
import { expect, test } from 'vitest'
import type { Thread } from '../live/records'
import {
  activity,
  CHAT_START,
  endedTurn,
  RUNNING_TURN,
  sampleChat,
  timeAt,
  userMessage,
} from '../testing/sampleChat'
import { dispatchGraceExpiryAt, isThreadBusy } from './busy'

const busyAt = (seconds: number, thread: Thread) => isThreadBusy(thread, CHAT_START + seconds * 1000)

test('a message that nothing answered counts as work for two minutes, by the clock alone', () => {
  // The turn ended at second 5 and the message came at 100, so nothing has answered it. The second
  // thread has no messages and relies on latestUserMessageAt.
  const sent = { ...endedTurn('completed', 5), latestUserMessageAt: timeAt(100) }
  for (const thread of [
    sampleChat([userMessage(100, 'Hello')], sent),
    sampleChat([], { ...sent, messages: undefined }),
  ]) {
    // Grace ends at 100 + 120 = 220, and that second itself no longer counts.
    expect(busyAt(219, thread)).toBe(true)
    expect(dispatchGraceExpiryAt(thread, CHAT_START + 219_000)).toBe(CHAT_START + 220_000)
    expect(busyAt(220, thread)).toBe(false)
  }
})

test.each<[string, Partial<Thread>, boolean]>([
  ['a running turn', RUNNING_TURN, true],
  ['a session that starts', { session: { status: 'starting' }, latestTurn: null }, true],
  ['a stopped session, whatever its turn says', { ...RUNNING_TURN, session: { status: 'stopped' } }, false],
  [
    'a running session without a turn',
    { ...endedTurn('completed', 5), session: { status: 'running' } },
    false,
  ],
  ['a turn just asked for', { latestTurn: { turnId: 'T', state: 'requested' } }, true],
  ['a finished turn', endedTurn('completed', 5), false],
  ['nothing at all', {}, false],
])('%s', (_, fields, busy) => {
  expect(busyAt(1000, sampleChat([], fields))).toBe(busy)
  expect(busyAt(1000, sampleChat([], { ...fields, messages: undefined, activities: undefined }))).toBe(busy)
})

test('steering, an interruption, a failed start and a fork get no grace', () => {
  // Asks one second after the message at 100, well within its grace, so a null comes from the case
  // itself.
  const graceOf = (...[happened, fields]: Parameters<typeof sampleChat>) =>
    dispatchGraceExpiryAt(
      sampleChat(happened, { ...endedTurn('completed', 5), ...fields }),
      CHAT_START + 101_000,
    )
  expect(graceOf([userMessage(100, 'Hello')])).not.toBeNull()
  expect(graceOf([userMessage(100, 'Hello', { startsNewTurn: false })])).toBeNull()
  // Its phone's clock was an hour ahead.
  expect(graceOf([userMessage(3700, 'Hello')])).toBeNull()
  expect(graceOf([userMessage(100, 'Hello')], endedTurn('interrupted', 5))).toBeNull()
  expect(graceOf([userMessage(100, 'Hello'), activity(101, 'provider.turn.start.failed')])).toBeNull()
  expect(graceOf([userMessage(100, 'Hello')], { createdAt: timeAt(101) })).toBeNull()
})

test('a turn that failed to start is no work until another one starts', () => {
  const failed = [userMessage(0, 'Hello'), activity(1, 'provider.turn.start.failed')]
  expect(busyAt(2, sampleChat(failed, RUNNING_TURN))).toBe(false)
  // A start reported for the failed turn itself doesn't revive it; the next check needs another
  // turn's id.
  expect(busyAt(3, sampleChat([...failed, activity(2, 'turn.started')], RUNNING_TURN))).toBe(false)
  expect(
    busyAt(3, sampleChat([...failed, activity(2, 'turn.started', {}, { turnId: 'U' })], RUNNING_TURN)),
  ).toBe(true)
  expect(busyAt(5, sampleChat([...failed, userMessage(4, 'Again')], RUNNING_TURN))).toBe(true)
})
