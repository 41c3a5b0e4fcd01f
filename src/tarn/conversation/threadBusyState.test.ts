/*
 * Checks when a thread counts as busy: because of its session, its latest turn, or the grace
 * period after an unanswered message. Times are seconds after the start of a sample chat, and the
 * current time is passed in, so the results don't depend on the real clock. Some cases run twice,
 * with a full thread and with a record that has no messages, because both must give the same
 * answer.
 */
import { expect, test } from 'vitest'
import type { Thread } from '../live/projectAndThreadRecords'
import {
  activity,
  agentMessage,
  CHAT_START,
  endedTurn,
  RUNNING_TURN,
  sampleChat,
  timeAt,
  userMessage,
} from '../testing/sampleChat'
import { dispatchGraceExpiryAt, isThreadBusy } from './threadBusyState'

const busyAt = (seconds: number, thread: Thread) => isThreadBusy(thread, CHAT_START + seconds * 1000)

// Sent at 100, the message expires at 220, and that moment is already outside the period. The
// second thread has no messages, so the time comes from `latestUserMessageAt`.
test('an unanswered message makes the chat busy for two minutes', () => {
  const threadFields = { ...endedTurn('completed', 5), latestUserMessageAt: timeAt(100) }
  for (const thread of [
    sampleChat([userMessage(100, 'Hello')], threadFields),
    sampleChat([], { ...threadFields, messages: undefined }),
  ]) {
    expect(busyAt(219, thread)).toBe(true)
    expect(dispatchGraceExpiryAt(thread, CHAT_START + 219_000)).toBe(CHAT_START + 220_000)
    expect(busyAt(220, thread)).toBe(false)
  }
})

// A stopped session outweighs a turn that is still marked as running, and a running session counts
// only if it names an active turn.
test.each<[string, Partial<Thread>, boolean]>([
  ['a running turn', RUNNING_TURN, true],
  ['a starting session', { session: { status: 'starting' }, latestTurn: null }, true],
  ['a stopped session and a running turn', { ...RUNNING_TURN, session: { status: 'stopped' } }, false],
  [
    'a running session without a turn',
    { ...endedTurn('completed', 5), session: { status: 'running' } },
    false,
  ],
  ['a requested turn', { latestTurn: { turnId: 'T', state: 'requested' } }, true],
  ['a finished turn', endedTurn('completed', 5), false],
  ['neither a session nor a turn', {}, false],
])('detects whether a thread with %s is busy', (_, fields, busy) => {
  expect(busyAt(1000, sampleChat([], fields))).toBe(busy)
  expect(busyAt(1000, sampleChat([], { ...fields, messages: undefined, activities: undefined }))).toBe(busy)
})

test('steering, an interruption, a failed start and a fork get no grace period', () => {
  // Asks one second after the message of second 100. The first expectation is the control: its
  // expiry isn't null, so each null below comes from the one thing that its line changes.
  const graceOf = (...[happened, fields]: Parameters<typeof sampleChat>) =>
    dispatchGraceExpiryAt(
      sampleChat(happened, { ...endedTurn('completed', 5), ...fields }),
      CHAT_START + 101_000,
    )
  expect(graceOf([userMessage(100, 'Hello')])).not.toBeNull()
  expect(graceOf([userMessage(100, 'Hello', { startsNewTurn: false })])).toBeNull()
  // The phone that sent this message had a clock that was an hour ahead.
  expect(graceOf([userMessage(3700, 'Hello')])).toBeNull()
  expect(graceOf([userMessage(100, 'Hello')], endedTurn('interrupted', 5))).toBeNull()
  expect(graceOf([userMessage(100, 'Hello'), activity(101, 'provider.turn.start.failed')])).toBeNull()
  expect(graceOf([userMessage(100, 'Hello')], { createdAt: timeAt(101) })).toBeNull()
})

// At second 61, the grace period of the last message is still open in all rows, so a false result
// means that the latest turn was taken as its answer. With a reply, the position in the list
// decides and not the time: a message of second 60 is answered by a reply of second 2 that stands
// after it.
test.each<[string, Parameters<typeof sampleChat>, boolean]>([
  ['a turn that replied to it', [[userMessage(0.1, 'A'), agentMessage(2, 'a')]], false],
  [
    'a turn that replied before the time of the message',
    [[userMessage(60, 'A'), agentMessage(2, 'a')]],
    false,
  ],
  ['a turn without a reply', [[userMessage(0.1, 'A')]], false],
  ['a turn in the list of threads', [[], { messages: undefined, latestUserMessageAt: timeAt(0.1) }], false],
  ['an earlier turn', [[userMessage(0, 'A'), agentMessage(2, 'a'), userMessage(4.5, 'B')]], true],
  ['an earlier turn without a reply', [[userMessage(0, 'A'), userMessage(4.5, 'B')]], true],
  [
    'an earlier turn in the list of threads',
    [[], { messages: undefined, latestUserMessageAt: timeAt(4.5) }],
    true,
  ],
  [
    'a turn during which it was sent',
    [[userMessage(0, 'A'), userMessage(1, 'B', { dispatchMode: 'queue' }), agentMessage(2, 'a')]],
    true,
  ],
])('a message from a clock that may be ahead, after %s', (_, [happened, fields], busy) => {
  expect(busyAt(61, sampleChat(happened, { ...endedTurn('completed', 4), ...fields }))).toBe(busy)
})

// A start of the same turn after the failure doesn't revive it, but a start of turn U or a message
// newer than the failure does.
test("a turn that failed to start isn't busy until another turn starts", () => {
  const failed = [userMessage(0, 'Hello'), activity(1, 'provider.turn.start.failed')]
  expect(busyAt(2, sampleChat(failed, RUNNING_TURN))).toBe(false)
  expect(busyAt(3, sampleChat([...failed, activity(2, 'turn.started')], RUNNING_TURN))).toBe(false)
  expect(
    busyAt(3, sampleChat([...failed, activity(2, 'turn.started', {}, { turnId: 'U' })], RUNNING_TURN)),
  ).toBe(true)
  expect(busyAt(5, sampleChat([...failed, userMessage(4, 'Again')], RUNNING_TURN))).toBe(true)
})
