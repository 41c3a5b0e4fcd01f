// Git actions that the computer reports on while they run. They are sent once: a commit must not be made twice.
import { type TextKey, t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { LINK_TEXTS, TarnRpcError } from '../link/failures'
import { recordOf } from '../tools/payload'
import { gitFailure } from './gitFailure'

type StackedAction = 'commit' | 'push' | 'create_pr'

const LONGEST_MS = 300_000

const failed = (text: TextKey) => new TarnRpcError(t(text))

export function runStackedAction(
  { link, phone }: Computer,
  action: StackedAction,
  fields: object,
): Promise<Readonly<Record<string, unknown>>> {
  return new Promise((resolve, reject) => {
    const settle = (tell: () => void) => {
      stopTimer()
      stopStream()
      tell()
    }
    const fail = (failure: TarnRpcError) => settle(() => reject(failure))
    const stopTimer = phone.clock.after(LONGEST_MS, () => fail(failed('The git action took too long.')))
    const onValues = (values: readonly unknown[]) => {
      for (const { kind, result, message } of values.map(recordOf)) {
        if (kind === 'action_finished') settle(() => resolve(recordOf(result)))
        if (kind === 'action_failed') {
          fail(gitFailure(message, action === 'create_pr' ? 'pr' : action))
        }
      }
    }
    const onEnd = (failure: TarnRpcError | null) => {
      if (!failure) fail(failed('Tarn stopped before the git action finished. Check Changes.'))
      else if (failure.message === LINK_TEXTS.dropped) {
        fail(failed('The connection dropped during the git action. Check Changes.'))
      } else fail(failure)
    }
    const stopStream = link.stream('git.runStackedAction', { ...fields, action }, onValues, { onEnd })
  })
}
