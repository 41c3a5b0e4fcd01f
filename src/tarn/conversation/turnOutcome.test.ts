/*
 * Checks how turnOutcome turns a thread, the activities of a turn and the current time into a
 * state, a retry action and, for rate limits, the time of the next attempt. Sample chats supply
 * the input, with times counted in seconds from CHAT_START. The first two tables cover single
 * turns and wordings of waiting times. The later tests cover session errors left over from an
 * earlier turn, a retry time that must not depend on the current time, and the labels shown while
 * the provider retries.
 */
import { expect, test } from 'vitest'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { activity, CHAT_START, endedTurn, RUNNING_TURN, sampleChat, userMessage } from '../testing/sampleChat'
import { extractRetryLabelFromPayload, resolveLatestProviderRetryLabel } from './providerRetry'
import { turnOutcome } from './turnOutcome'

/**
 * The current time is 900 seconds after the start, far from the errors at 60 seconds. A retry time
 * counted from now instead of from the error would therefore fail the tests.
 */
const outcomeOf = (fields: Partial<Thread>, ...activities: ThreadActivity[]) =>
  turnOutcome(sampleChat([], fields), 'T', activities, CHAT_START + 900_000)
const error = (message: string) => activity(60, 'runtime.error', { message })

// The outcomes are computed while this table is built, before a test runs, so an exception in one
// row stops the whole file from loading. In the last row, the limit takes precedence over the
// plain failure, and "soon" can't be read as a time, so resetsAt is left out.
test.each<[string, ReturnType<typeof outcomeOf>, object | null]>([
  ['finished', outcomeOf(endedTurn('completed', 5), error('Odd')), null],
  [
    'interrupted',
    outcomeOf(endedTurn('interrupted', 5), error('Odd')),
    { state: 'stopped', retry: 'continue' },
  ],
  [
    'stopped by the user',
    outcomeOf(endedTurn('interrupted', 5), activity(5, 'turn.aborted')),
    { state: 'stopped', retry: 'continue', byUser: true },
  ],
  [
    'interrupted because Tarn was closed',
    outcomeOf(endedTurn('interrupted', 5), { ...activity(5, 'turn.aborted'), summary: 'Tarn was closed' }),
    { state: 'stopped', retry: 'continue' },
  ],
  [
    'failed',
    outcomeOf(endedTurn('error', 5), error(' No network ')),
    { state: 'failed', retry: 'continue', detail: 'No network' },
  ],
  [
    'failed, without a separate report of the error',
    outcomeOf(endedTurn('failed', 5), activity(5, 'turn.completed', { errorMessage: 'No network' })),
    { state: 'failed', retry: 'continue', detail: 'No network' },
  ],
  [
    'never started',
    outcomeOf({}, activity(1, 'provider.turn.start.failed', { detail: 'No key' })),
    { state: 'start-failed', retry: 'resend', detail: 'No key' },
  ],
  [
    'not sent',
    outcomeOf(
      {},
      activity(1, 'provider.turn.start.failed', {
        detail: 'The previous agent process had not stopped yet, so this message was not sent.',
      }),
    ),
    {
      state: 'not-sent',
      retry: 'resend',
      detail: 'The previous agent process had not stopped yet, so this message was not sent.',
    },
  ],
  [
    'rate-limited',
    outcomeOf({}, error('Rate limit exceeded. Retry-After: 30')),
    {
      state: 'rate-limited',
      retry: 'continue',
      detail: 'Rate limit exceeded. Retry-After: 30',
      retryAt: CHAT_START + 90_000,
    },
  ],
  [
    'rate-limited for hours',
    outcomeOf({}, error('Rate limit exceeded. Retry after 2 hours')),
    {
      state: 'rate-limited',
      retry: 'continue',
      detail: 'Rate limit exceeded. Retry after 2 hours',
      retryAt: CHAT_START + 60_000 + 2 * 3_600_000,
    },
  ],
  [
    'rejected by an overloaded service',
    outcomeOf({}, error('Servers are over capacity')),
    { state: 'busy-service', retry: 'continue', detail: 'Servers are over capacity' },
  ],
  [
    'stopped by a usage limit',
    outcomeOf(
      endedTurn('error', 5),
      activity(1, 'account.rate-limited', { status: 'rejected', resetsAt: 'soon' }),
      error('Limit'),
    ),
    { state: 'limit', detail: 'Limit' },
  ],
])('reports the outcome of a turn that was %s', (_, outcome, expected) => {
  // toEqual ignores keys that are undefined, but a byUser of false would fail here.
  expect(outcome).toEqual(expected)
})

// The errors are reported at 60 seconds, so "6m0s" gives 60,000 + 360,000 + 0 = 420,000. A number
// without a unit counts as seconds. The comma ends the waiting time in "2 seconds, 3 more
// attempts", so the 3 isn't added as minutes. A wait of 0 gives no retry time.
test.each([
  ['Too many requests, try again in 2 minutes', CHAT_START + 180_000],
  ['429: retry after 1.5s', CHAT_START + 61_500],
  ['Rate limit reached. Please try again in 6m0s.', CHAT_START + 420_000],
  ['Rate limit reached. Try again in 1h 30m', CHAT_START + 60_000 + 5_400_000],
  ['429: retry after 2 seconds, 3 more attempts', CHAT_START + 62_000],
  ['Rate limited, retry after 0', undefined],
])('reads the time of the next attempt from "%s"', (message, retryAt) => {
  const detail = message
  expect(outcomeOf({}, error(message))).toEqual({ state: 'rate-limited', retry: 'continue', detail, retryAt })
})

test.each(['error', 'completed'])(
  'a new message doesn\'t end with an error from before it (state of the previous turn: "%s")',
  state => {
    const session = { status: 'error', lastError: 'No network' }
    // The turn ends at 5 seconds and the second message is sent at 60, so the session's error is
    // older than that message.
    const thread = sampleChat([userMessage(0, 'A'), userMessage(60, 'B')], {
      ...endedTurn(state, 5),
      session,
    })
    const outcomeAt = (turnId: string | null, seconds: number) =>
      turnOutcome(thread, turnId, [], CHAT_START + seconds * 1000)?.state
    // At 61 seconds the session's error is still ignored, so the result depends on the state of
    // the turn itself.
    expect(outcomeAt('T', 61)).toBe(state === 'error' ? 'failed' : undefined)
    // The message was sent 1 second ago, within the 20 seconds allowed for the session to start.
    expect(outcomeAt(null, 61)).toBeUndefined()
    // The agent hasn't started, so the error now applies to this message, too.
    expect(outcomeAt(null, 600)).toBe('failed')
  },
)

test("the time of the next attempt doesn't move if only the end of the turn is known", () => {
  const completed = activity(60, 'turn.completed', { errorMessage: 'Rate limit: retry after 30' })
  // Without a runtime.error, the wait counts from the turn.completed report: 60 + 30 = 90 seconds,
  // although it is now 9,000.
  const outcome = turnOutcome(sampleChat([], endedTurn('error', 5)), 'T', [completed], CHAT_START + 9_000_000)
  expect(outcome).toHaveProperty('retryAt', CHAT_START + 90_000)
})

test('the provider counts as retrying until the agent reports something else', () => {
  const warning = (payload: object) => activity(5, 'runtime.warning', payload)
  const label = (...activities: ThreadActivity[]) => resolveLatestProviderRetryLabel(activities, 'T')
  const reconnecting = warning({ message: 'Reconnecting… 2/5' })
  expect(label(reconnecting, activity(6, 'context-window.updated'))).toBe('Retrying: connection lost (2/5)')
  expect(label(reconnecting, activity(6, 'tool.started'))).toBeUndefined()
  expect(label(reconnecting, warning({ willRetry: false }))).toBeUndefined()
  // The order matters: a warning that follows the end of the turn doesn't bring the label back.
  expect(label(activity(1, 'turn.completed'), reconnecting)).toBeUndefined()
  expect(extractRetryLabelFromPayload({ data: { willRetry: true, detail: 'Busy' } })).toBe('Retrying: Busy')
  // A warning alone isn't a failure, so a running turn that is reconnecting has no outcome yet.
  expect(turnOutcome(sampleChat([], RUNNING_TURN), 'T', [reconnecting], CHAT_START)).toBeNull()
})
