// One question to the computer for as long as a view is shown, as for the address of a preview: a known answer stays the
// same until it is asked for again.
import { useMemo, useState } from 'react'
import { Question } from '@/features/connection/question'
import type { Reading } from '@/features/connection/reading'
import { useConnected } from '@/features/connection/useConnection'
import { useAnswer } from '@/features/connection/useRemote'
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
  // The first drawing of a view takes longer than many an answer.
  useState(() => params && connected && askAhead({ command, deviceKey }, name, params))
  const [attempt, setAttempt] = useState(0)
  const asked = params && JSON.stringify(params)
  // Each attempt begins with nothing, and only the first takes what was asked ahead.
  const question = useMemo(() => {
    if (asked === null) return new Question<ReplyOf<Name>>(null)
    const send = () => {
      const now: ParamsOf<Name> = JSON.parse(asked)
      return attempt > 0 ? command(name, now) : ask({ command, deviceKey }, name, now)
    }
    const own: Question<ReplyOf<Name>> = new Question(async () => own.snapshot().data ?? send())
    return own
  }, [command, deviceKey, name, asked, attempt])
  const { data, error, loading } = useAnswer(question)
  return { data, error, loading, retry: () => setAttempt(attempt + 1) }
}
