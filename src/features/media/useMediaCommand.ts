// What a view asks for itself, as long as it is shown. The address of a preview stays the same until it is asked for again,
// or the preview would begin anew. Of a text that somebody reads, newer words are told.
import { useMemo, useState } from 'react'
import { Question } from '@/features/connection/question'
import type { Reading } from '@/features/connection/reading'
import { useConnected } from '@/features/connection/useConnection'
import { type HeldReading, useHeldAnswer } from '@/features/connection/useHeldAnswer'
import { useWhileSeen } from '@/features/connection/useReading'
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
  // Each attempt begins with nothing.
  const [attempt, setAttempt] = useState(0)
  const { data, error, loading } = useAnswer(useOwnQuestion(name, params, attempt))
  return { data, error, loading, retry: () => setAttempt(attempt + 1) }
}

/** A longer text is read again only when somebody comes back to it. */
const SHORT_TEXT = 50_000

/** `textOf` gives the text of an answer. */
export function useFileText<Name extends CommandName>(
  name: Name,
  params: ParamsOf<Name> | null,
  textOf: (reply: ReplyOf<Name>) => string,
): HeldReading<ReplyOf<Name>> {
  const question = useOwnQuestion(name, params)
  useWhileSeen(() => {
    const { data } = question.snapshot()
    if (data && textOf(data).length < SHORT_TEXT) return question.look()
  })
  return useHeldAnswer(question)
}

/** Without an `attempt` it is asked again and again. */
function useOwnQuestion<Name extends CommandName>(
  name: Name,
  params: ParamsOf<Name> | null,
  attempt?: number,
): Question<ReplyOf<Name>> {
  const { command, deviceKey } = useAsker()
  const connected = useConnected()
  // The first drawing of a view takes longer than many an answer.
  useState(() => params && connected && askAhead({ command, deviceKey }, name, params))
  const asked = params && JSON.stringify(params)
  return useMemo(() => {
    if (asked === null) return new Question<ReplyOf<Name>>(null)
    const now: ParamsOf<Name> = JSON.parse(asked)
    const own: Question<ReplyOf<Name>> = new Question(async () => {
      const { data } = own.snapshot()
      if (data && attempt !== undefined) return data
      // Only the first takes what was asked ahead.
      return data || attempt ? command(name, now) : ask({ command, deviceKey }, name, now)
    })
    return own
  }, [command, deviceKey, name, asked, attempt])
}
