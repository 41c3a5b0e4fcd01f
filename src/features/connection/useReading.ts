// What a page reads of the computer: anew whenever it is looked at, and every few seconds while it is. What changes
// there, or on another phone, shows on an open page as it does in lists.
import type { Stop } from '@/tarn/clock'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { useOnSight } from '@/ui/activity/useOnSight'
import { useStableCallback } from '@/ui/useStableCallback'
import { restAfter } from './question'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { type Remote, useAnswer, useQuestion } from './useRemote'

const PERIOD_MS = 10_000

export type PageReading<Name extends CommandName> = Reading<ReplyOf<Name>> &
  Pick<Remote<Name>, 'refresh' | 'set'>

/** Without `params` it asks nothing. */
export function useReading<Name extends CommandName>(
  method: Name,
  params: ParamsOf<Name> | null,
): PageReading<Name> {
  const question = useQuestion(method, params)
  useWhileSeen(question.look)
  return { ...useAnswer(question), set: question.set }
}

/** For what a page reads in a way of its own. `look` ends with the answer, and never rejects. */
export function useWhileSeen(look: () => unknown): void {
  const latest = useStableCallback(look)
  useOnSight(() => lookingAgain(latest), useConnected() || null)
}

function lookingAgain(look: () => unknown): Stop {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isOver = false
  const lookNow = async () => {
    const began = Date.now()
    await look()
    if (isOver) return
    timer = setTimeout(lookNow, Math.max(PERIOD_MS, restAfter(Date.now() - began)))
  }
  void lookNow()
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
