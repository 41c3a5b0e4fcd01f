/*
 * Simulates a user who edits a form during each save, and compares which values are sent and how
 * `saveUntilUnchanged` ends: with the saved form, null or an error message.
 */
import { expect, test } from 'vitest'
import { TarnRpcError, unreachableError } from '@/tarn/link/requestErrors'
import { saveUntilUnchanged } from './saveUntilUnchanged'

/** Saves a form that the user changes to the next value during each request. `answers` has the computer's responses. */
async function play(values: readonly string[], answers: readonly (Error | false | 'waits' | undefined)[]) {
  let at = 0
  const sent: string[] = []
  const end = await saveUntilUnchanged(
    () => ({ access: values[Math.min(at, values.length - 1)] }),
    async ({ access }, isNewest) => {
      // Counts only requests that were sent, so 'waits' still applies to the next attempt. With
      // full, ask, full, the first two attempts are outdated and only the last is sent.
      const answer = answers[sent.length]
      // The edit must come before the `isNewest` check, or the waiting form would still count as
      // current. After the last value the form stays the same, which lets the loop end.
      at++
      // This request waits for the connection.
      if (answer === 'waits' && !isNewest()) throw unreachableError()
      sent.push(access!)
      if (answer instanceof Error) throw answer
      return answer
    },
  ).catch((failure: Error) => failure.message)
  return { sent, end }
}

test.each([
  [
    'is saved next, until no change is left',
    ['full', 'auto', 'ask'],
    [],
    ['full', 'auto', 'ask'],
    { access: 'ask' },
  ],
  [
    'replaces a save that still waits for the connection',
    ['full', 'ask'],
    ['waits'],
    ['ask'],
    { access: 'ask' },
  ],
  [
    'and then reverted is saved all the same',
    ['full', 'ask', 'full'],
    ['waits'],
    ['full'],
    { access: 'full' },
  ],
  ['is not sent after a refusal', ['full', 'ask'], [new TarnRpcError('No')], ['full'], 'No'],
  ['is not sent when the user declines', ['ask', 'full'], [undefined, false], ['ask', 'full'], null],
] as const)('a change made while a form is being saved %s', async (_, values, answers, sent, end) => {
  expect(await play(values, answers)).toEqual({ sent, end })
})
