// Runs git actions that report their progress. They are never sent again, because a commit must not be made twice.
import { type TextKey, t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { RequestOutcomeUnknownError, type TarnRpcError } from '../link/requestErrors'
import { nullable, optional, record, type ShapeValue, text } from '../shapes/shapes'
import { gitFailure } from './gitFailure'

type StackedAction = 'commit' | 'push' | 'create_pr'

/** Result of an action. Only the event that ends the action has one. */
const actionResult = record({
  commit: nullable(record({ subject: nullable(text) })),
  pr: nullable(record({ url: nullable(text) })),
})
const progressEvent = record({ kind: text, result: optional(actionResult), message: nullable(text) })

/**
 * Five minutes for the whole action, however many events arrive in between.
 */
const TIMEOUT_MS = 300_000

/**
 * For endings that don't show whether the action was done: a commit may exist although its last
 * event never arrived.
 */
const unconfirmedError = (text: TextKey) => new RequestOutcomeUnknownError(t(text))

/**
 * Whichever comes first settles the promise: an event that ends the action, the end of the stream,
 * or the timer.
 */
export function runStackedAction(
  computer: ComputerClient,
  action: StackedAction,
  fields: object,
): Promise<ShapeValue<typeof actionResult>> {
  return new Promise((resolve, reject) => {
    // Stops the timer and the stream before settling. A later call changes nothing, because a
    // promise settles only once.
    const settle = (settlePromise: () => void) => {
      stopTimer()
      stopStream()
      settlePromise()
    }
    const fail = (failure: TarnRpcError) => settle(() => reject(failure))
    const stopTimer = computer.phone.clock.after(TIMEOUT_MS, () =>
      fail(unconfirmedError('The git action took too long.')),
    )
    const onEvents = (events: readonly ShapeValue<typeof progressEvent>[]) => {
      for (const { kind, result = {}, message } of events) {
        if (kind === 'action_finished') settle(() => resolve(result))
        if (kind === 'action_failed') {
          fail(gitFailure(message, action === 'create_pr' ? 'pr' : action))
        }
      }
    }
    // Without a failure, the stream closed before an ending event settled the promise, so the
    // outcome is unknown. A failure whose delivery isn't 'unsure' is passed on as it is.
    const onEnd = (failure: TarnRpcError | null) => {
      if (!failure) fail(unconfirmedError('Tarn stopped before the git action finished. Check Changes.'))
      else if (failure.delivery === 'unsure') {
        fail(unconfirmedError('The connection dropped during the git action. Check Changes.'))
      } else fail(failure)
    }
    // `action` comes last, so a field of the same name can't replace it.
    const request = { ...fields, action }
    const stopStream = computer.openStream('git.runStackedAction', request, progressEvent, onEvents, {
      onEnd,
    })
  })
}
