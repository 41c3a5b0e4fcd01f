// What a screen reads of the computer by one method without parameters: the last answer at once, then a fresh one,
// and another whenever the link comes back.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { Command, CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { useStableCallback } from '@/ui/useStableCallback'
import { keepAnswer, questionKey, useAnswer } from './answers'
import type { Reading } from './reading'
import { useConnection } from './useConnection'
import { useWhyMissing } from './useConnectionLine'
import { useWhenBack } from './useWhenBack'

/** Methods that can be asked without saying more. */
export type Readable = {
  [Name in CommandName]: Record<never, never> extends ParamsOf<Name> ? Name : never
}[CommandName]

export interface Remote<Name extends Readable> extends Reading<ReplyOf<Name>> {
  /** Also while something known is read anew. */
  loading: boolean
  refresh: (params?: ParamsOf<Name>) => Promise<void>
  /** Shows an answer that came another way. */
  set: (data: ReplyOf<Name>) => void
}

const running = new Map<string, Promise<void>>()

/** The same question, asked twice at once, is sent once. */
function ask<Name extends Readable>(key: string, command: Command, method: Name, params: ParamsOf<Name>) {
  const question = `${key}\n${JSON.stringify(params)}`
  const known = running.get(question)
  if (known) return known
  const answer = command(method, params)
    .then(reply => keepAnswer(key, reply))
    .finally(() => running.delete(question))
  running.set(question, answer)
  return answer
}

export function useRemote<Name extends Readable>(method: Name): Remote<Name> {
  const { pairing, connected, command } = useConnection()
  const isPaired = pairing !== null
  const key = questionKey(pairing, method)
  const data = useAnswer<Name>(key)
  const [{ loading, failure }, setState] = useState<{ loading: boolean; failure: unknown }>({
    loading: true,
    failure: null,
  })
  const latest = useRef<object | null>(null)
  const isConnected = useStableCallback(() => connected)

  const refresh = useCallback(
    async (params: ParamsOf<Name> = {} as ParamsOf<Name>) => {
      // At start the stored pairing is still being read.
      // Without a link it would only wait: it is asked when the link is back.
      if (!isPaired || !isConnected()) return
      const own = {}
      latest.current = own
      setState(now => (now.loading ? now : { loading: true, failure: null }))
      const failure = await ask(key, command, method, params).then(
        () => null,
        (failure: unknown) => failure ?? '',
      )
      if (latest.current === own) setState({ loading: false, failure })
    },
    [isPaired, isConnected, key, command, method],
  )
  useWhenBack(() => void refresh())
  useEffect(() => {
    void refresh()
    return () => {
      latest.current = null
    }
  }, [refresh])

  const set = useCallback(
    (answer: ReplyOf<Name>) => {
      keepAnswer(key, answer)
      setState({ loading: false, failure: null })
    },
    [key],
  )
  const error = useWhyMissing(data !== null, failure)
  return { data, loading: loading && (connected || (data === null && error === null)), error, refresh, set }
}
