// Git actions that the computer reports on while they run. They are sent once: a commit must not be made twice.
import { type TextKey, t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { type TarnRpcError, Unconfirmed } from '../link/failures'
import { nullable, optional, record, type Shaped, text } from '../shapes/shapes'
import { gitFailure } from './gitFailure'

type StackedAction = 'commit' | 'push' | 'create_pr'

/** What the action made, and of its reports the one that ends it. */
const made = record({
  commit: nullable(record({ subject: nullable(text) })),
  pr: nullable(record({ url: nullable(text) })),
})
const report = record({ kind: text, result: optional(made), message: nullable(text) })

const LONGEST_MS = 300_000

const unconfirmed = (text: TextKey) => new Unconfirmed(t(text))

export function runStackedAction(
  computer: Computer,
  action: StackedAction,
  fields: object,
): Promise<Shaped<typeof made>> {
  return new Promise((resolve, reject) => {
    const settle = (tell: () => void) => {
      stopTimer()
      stopStream()
      tell()
    }
    const fail = (failure: TarnRpcError) => settle(() => reject(failure))
    const stopTimer = computer.phone.clock.after(LONGEST_MS, () =>
      fail(unconfirmed('The git action took too long.')),
    )
    const onReports = (reports: readonly Shaped<typeof report>[]) => {
      for (const { kind, result = {}, message } of reports) {
        if (kind === 'action_finished') settle(() => resolve(result))
        if (kind === 'action_failed') {
          fail(gitFailure(message, action === 'create_pr' ? 'pr' : action))
        }
      }
    }
    const onEnd = (failure: TarnRpcError | null) => {
      if (!failure) fail(unconfirmed('Tarn stopped before the git action finished. Check Changes.'))
      else if (failure.delivery === 'unsure') {
        fail(unconfirmed('The connection dropped during the git action. Check Changes.'))
      } else fail(failure)
    }
    const question = { ...fields, action }
    const stopStream = computer.follow('git.runStackedAction', question, report, onReports, { onEnd })
  })
}
