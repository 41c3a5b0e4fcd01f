// Something of the computer that changes by itself: looked at again every few seconds while the app is in front and the
// computer within reach.
import { useEffect } from 'react'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { isAppActive } from '@/ui/activity/appActive'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { useAnswer, useQuestion } from './useRemote'

const PERIOD_MS = 10_000

export type Polled<Name extends CommandName> = Reading<ReplyOf<Name>>

/** Without `params` it asks nothing. */
export function usePolled<Name extends CommandName>(
  method: Name,
  params: ParamsOf<Name> | null,
): Polled<Name> {
  const question = useQuestion(method, params)
  const connected = useConnected()
  useEffect(() => {
    if (!connected) return
    const timer = setInterval(() => isAppActive() && question.look(), PERIOD_MS)
    return () => clearInterval(timer)
  }, [connected, question])
  return useAnswer(question)
}
