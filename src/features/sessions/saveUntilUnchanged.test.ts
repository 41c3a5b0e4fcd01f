import { expect, test } from 'vitest'
import { TarnRpcError, unreachableError } from '@/tarn/link/failures'
import { saveUntilUnchanged } from './saveUntilUnchanged'

/** A form whose computer answers what the row says, while the user goes on to the next value. */
async function play(values: readonly string[], answers: readonly (Error | false | 'waits' | undefined)[]) {
  let at = 0
  const sent: string[] = []
  const end = await saveUntilUnchanged(
    () => ({ access: values[Math.min(at, values.length - 1)] }),
    async ({ access }, isNewest) => {
      const answer = answers[sent.length]
      at++
      // It leaves only once the link is there.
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
    'is saved after it, until all is',
    ['full', 'auto', 'ask'],
    [],
    ['full', 'auto', 'ask'],
    { access: 'ask' },
  ],
  ['goes in its place while it waits for the link', ['full', 'ask'], ['waits'], ['ask'], { access: 'ask' }],
  ['and back is saved all the same', ['full', 'ask', 'full'], ['waits'], ['full'], { access: 'full' }],
  ['is not sent after a refusal', ['full', 'ask'], [new TarnRpcError('No')], ['full'], 'No'],
  ['is not sent when the user says no', ['ask', 'full'], [undefined, false], ['ask', 'full'], null],
] as const)('what is changed while a form is being saved %s', async (_, values, answers, sent, end) => {
  expect(await play(values, answers)).toEqual({ sent, end })
})
