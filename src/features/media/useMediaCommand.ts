// One question to the computer for as long as a view is shown, as for the address of a preview.
import { useEffect, useState } from 'react'
import type { Reading } from '@/features/connection/reading'
import { useConnected } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useWhenBack } from '@/features/connection/useWhenBack'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { ask, askAhead } from './askedAhead'
import { useAsker } from './useMediaSource'

export interface MediaCommandState<Reply> extends Omit<Reading<Reply>, 'refresh'> {
  /** Asks again. */
  retry: () => void
}

/** Without parameters nothing is asked. */
export function useMediaCommand<Name extends CommandName>(
  name: Name,
  params: ParamsOf<Name> | null,
): MediaCommandState<ReplyOf<Name>> {
  const { command, deviceKey } = useAsker()
  const connected = useConnected()
  const [attempt, setAttempt] = useState(0)
  const question = params && JSON.stringify(params)
  const key = `${deviceKey}\n${name}\n${question}\n${attempt}`
  const [answer, setAnswer] = useState<{ key: string; data?: ReplyOf<Name>; error?: string } | null>(null)
  const isAnswered = answer?.key === key && 'data' in answer
  // The first drawing of a view takes longer than many an answer.
  useState(() => params && connected && askAhead({ command, deviceKey }, name, params))
  // What failed for want of a computer is asked again when it is back.
  useEffect(() => {
    if (question === null || isAnswered || !connected) return
    let wanted = true
    ask({ command, deviceKey }, name, JSON.parse(question) as ParamsOf<Name>).then(
      data => wanted && setAnswer({ key, data }),
      failure =>
        wanted && setAnswer({ key, error: failure instanceof Error ? failure.message : String(failure) }),
    )
    return () => {
      wanted = false
    }
  }, [command, deviceKey, name, question, key, isAnswered, connected])
  const current = answer?.key === key ? answer : null
  const whyMissing = useWhyMissing(current?.data !== undefined, current?.error)
  const error = question === null ? null : whyMissing
  const retry = () => setAttempt(attempt + 1)
  useWhenBack(current?.error !== undefined, retry)
  return {
    data: current?.data ?? null,
    error,
    loading: question !== null && !current && error === null,
    retry,
  }
}
