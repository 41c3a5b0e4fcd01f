// Something of the computer that changes by itself: the last answer at once, then a fresh one every few seconds
// while the app is in front and the computer within reach.
import { useCallback, useEffect, useRef, useState } from 'react'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { isAppActive } from '@/ui/activity/appActive'
import { keepAnswer, questionKey, useAnswer } from './answers'
import type { Reading } from './reading'
import { useConnection } from './useConnection'
import { useWhyMissing } from './useConnectionLine'

const PERIOD_MS = 10_000

export type Polled<Name extends CommandName> = Reading<ReplyOf<Name>>

/** Without `params` it asks nothing. */
export function usePolled<Name extends CommandName>(
  method: Name,
  params: ParamsOf<Name> | null,
): Polled<Name> {
  const { pairing, connected, command } = useConnection()
  const key = questionKey(pairing, method, params ?? {})
  const [failed, setFailed] = useState<{ key: string; failure: unknown } | null>(null)
  const asked = params && JSON.stringify(params)
  const look = useRef(async () => {})

  useEffect(() => {
    if (asked === null || !connected) return
    /** Only the look that began last may show, and has another follow it. */
    let latest: object | null = null
    let timer: ReturnType<typeof setTimeout>
    const poll = async () => {
      const own = {}
      latest = own
      clearTimeout(timer)
      if (isAppActive()) {
        const failure = await command(method, JSON.parse(asked) as ParamsOf<Name>).then(
          answer => {
            if (latest === own) keepAnswer(key, answer)
            return null
          },
          (failure: unknown) => ({ key, failure: plainFailure(failure) }),
        )
        if (latest !== own) return
        setFailed(failure)
      }
      timer = setTimeout(poll, PERIOD_MS)
    }
    look.current = poll
    void poll()
    return () => {
      latest = null
      look.current = async () => {}
      clearTimeout(timer)
    }
  }, [asked, connected, command, method, key])

  const data = useAnswer<Name>(key)
  const error = useWhyMissing(data !== null, failed?.key === key ? failed.failure : null)
  const refresh = useCallback(() => look.current(), [])
  return { data, error, loading: asked !== null && data === null && error === null, refresh }
}
