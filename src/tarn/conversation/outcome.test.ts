/*
 * Checks how the end of a turn is classified and when a provider counts as retrying. `turnOutcome`
 * gets a sample chat, the turn id "T", the activities and a current time, and returns null or a
 * state with details such as the way to retry. The first table goes through the states, and the
 * next tests work out the time of a retry. The last test covers the retry label, which depends on
 * the order of the activities.
 */
import { expect, test } from 'vitest'
import type { Thread, ThreadActivity } from '../live/records'
import { chat, did, ended, START, working } from '../testing/sampleChat'
import { turnOutcome } from './outcome'
import { extractRetryLabelFromPayload, resolveLatestProviderRetryLabel } from './retry'

/**
 * The time passed last is 900 seconds after `START`, well after the activities. A retry time
 * counted from it instead of from the error would therefore stand out.
 */
const outcomeOf = (fields: Partial<Thread>, ...activities: ThreadActivity[]) =>
  turnOutcome(chat([], fields), 'T', activities, START + 900_000)
/**
 * Happens 60 seconds after `START`, so "Retry-After: 30" leads to `START + 90_000`.
 */
const error = (message: string) => did(60, 'runtime.error', { message })

test.each<[string, ReturnType<typeof outcomeOf>, object | null]>([
  ['finished', outcomeOf(ended('completed', 5), error('Odd')), null],
  ['interrupted', outcomeOf(ended('interrupted', 5), error('Odd')), { state: 'stopped', retry: 'continue' }],
  [
    'stopped by the user',
    outcomeOf(ended('interrupted', 5), did(5, 'turn.aborted')),
    { state: 'stopped', retry: 'continue', byUser: true },
  ],
  [
    'closed with its computer',
    outcomeOf(ended('interrupted', 5), { ...did(5, 'turn.aborted'), summary: 'Tarn was closed' }),
    { state: 'stopped', retry: 'continue' },
  ],
  [
    'failed',
    outcomeOf(ended('error', 5), error(' No network ')),
    { state: 'failed', retry: 'continue', detail: 'No network' },
  ],
  [
    'never begun',
    outcomeOf({}, did(1, 'provider.turn.start.failed', { detail: 'No key' })),
    { state: 'start-failed', retry: 'resend', detail: 'No key' },
  ],
  [
    'not sent',
    outcomeOf(
      {},
      did(1, 'provider.turn.start.failed', {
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
    'refused for a while',
    outcomeOf({}, error('Rate limit exceeded. Retry-After: 30')),
    {
      state: 'rate-limited',
      retry: 'continue',
      detail: 'Rate limit exceeded. Retry-After: 30',
      retryAt: START + 90_000,
    },
  ],
  [
    'overloaded',
    outcomeOf({}, error('Servers are over capacity')),
    { state: 'busy-service', retry: 'continue', detail: 'Servers are over capacity' },
  ],
  [
    'at the usage limit',
    outcomeOf(
      ended('error', 5),
      did(1, 'account.rate-limited', { status: 'rejected', resetsAt: 'soon' }),
      error('Limit'),
    ),
    { state: 'limit', detail: 'Limit' },
  ],
])('a turn that is %s', (_, outcome, expected) => {
  // `toEqual` ignores keys whose value is undefined, so these rows don't tell a missing key from
  // an undefined one.
  expect(outcome).toEqual(expected)
})

// The wait is added to the error's 60 seconds: 2 minutes give 180,000 ms and 1.5 seconds give
// 61,500 ms. A wait of 0 gives no retry time.
test.each([
  ['Too many requests, try again in 2 minutes', START + 180_000],
  ['429: retry after 1.5s', START + 61_500],
  ['Rate limited, retry after 0', undefined],
])('%s', (message, retryAt) => {
  const detail = message
  expect(outcomeOf({}, error(message))).toEqual({ state: 'rate-limited', retry: 'continue', detail, retryAt })
})

test('the time of a retry stays put when only the end of the turn is known', () => {
  const completed = did(60, 'turn.completed', { errorMessage: 'Rate limit: retry after 30' })
  // The current time is 150 minutes after `START`, yet the result must still be 60 + 30 seconds
  // after it.
  const outcome = turnOutcome(chat([], ended('error', 5)), 'T', [completed], START + 9_000_000)
  expect(outcome).toHaveProperty('retryAt', START + 90_000)
})

test('the provider tries again until something else happens', () => {
  const warning = (payload: object) => did(5, 'runtime.warning', payload)
  const label = (...activities: ThreadActivity[]) => resolveLatestProviderRetryLabel(activities, 'T')
  const lost = warning({ message: 'Reconnecting… 2/5' })
  // A context window update can occur during a retry, so the search skips it and finds the warning
  // before it.
  expect(label(lost, did(6, 'context-window.updated'))).toBe('Retrying: connection lost (2/5)')
  expect(label(lost, did(6, 'tool.started'))).toBeUndefined()
  // The newer warning ends the search at once, so the older label must not come back.
  expect(label(lost, warning({ willRetry: false }))).toBeUndefined()
  // The end of the turn counts wherever it is in the list, even before the warning.
  expect(label(did(1, 'turn.completed'), lost)).toBeUndefined()
  expect(extractRetryLabelFromPayload({ data: { willRetry: true, detail: 'Busy' } })).toBe('Retrying: Busy')
  expect(turnOutcome(chat([], working), 'T', [lost], START)).toBeNull()
})
