// Something of the computer that changes by itself: the last answer at once, then a fresh one every few seconds
// while the app is in front and the computer within reach.

import { useEffect, useState } from 'react'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { isAppActive } from '@/ui/activity/appActive'
import { keepAnswer, questionKey, useAnswer } from './answers'
import { useConnection } from './useConnection'
import { useWhyMissing } from './useConnectionLine'

const PERIOD_MS = 10_000

export interface Polled<Name extends CommandName> {
  /** Null before the first one; a failure leaves it as it was. */
  answer: ReplyOf<Name> | null
  /** Why there is no answer, or no newer one. Null while one may still come. */
  error: string | null
  /** Asks at once. */
  reload: () => void
}

/** Without `params` it asks nothing. */
export function usePolled<Name extends CommandName>(
  method: Name,
  params: ParamsOf<Name> | null,
): Polled<Name> {
  const { pairing, connected, command } = useConnection()
  const key = questionKey(pairing, method, params ?? {})
  const [failed, setFailed] = useState<{ key: string; failure: unknown } | null>(null)
  const [reloads, setReloads] = useState(0)
  const asked = params && JSON.stringify(params)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a reload begins afresh
  useEffect(() => {
    if (asked === null || !connected) return
    let wanted = true
    let timer: ReturnType<typeof setTimeout>
    const poll = async () => {
      if (isAppActive()) {
        try {
          const answer = await command(method, JSON.parse(asked) as ParamsOf<Name>)
          if (!wanted) return
          keepAnswer(key, answer)
          setFailed(null)
        } catch (failure) {
          if (!wanted) return
          setFailed({ key, failure: plainFailure(failure) })
        }
      }
      timer = setTimeout(poll, PERIOD_MS)
    }
    void poll()
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [asked, connected, command, method, key, reloads])

  const answer = useAnswer<Name>(key)
  return {
    answer,
    error: useWhyMissing(answer !== null, failed?.key === key ? failed.failure : null),
    reload: () => setReloads(count => count + 1),
  }
}
