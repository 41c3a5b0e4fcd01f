// What a screen reads of the computer: the last answer at once, then a fresh one, and another whenever the computer is
// back or the screen is looked at again. Who asks another question never sees the answer to the last.
import { useEffect, useRef, useSyncExternalStore } from 'react'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { useOnSight } from '@/ui/activity/useOnSight'
import { useOfPairing } from './perPairing'
import { type Question, questionsOf } from './question'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { useWhyMissing } from './useConnectionLine'
import { useWhenOnline } from './useWhenBack'

/** What has to be said with a method, if anything. Null asks nothing. */
type Params<Name extends CommandName> =
  Record<never, never> extends ParamsOf<Name>
    ? [params?: ParamsOf<Name> | null]
    : [params: ParamsOf<Name> | null]

export interface Remote<Name extends CommandName> extends Reading<ReplyOf<Name>> {
  /** Also while something known is read anew. */
  loading: boolean
  /** `more` is said besides, and its answer takes the place of the last one. */
  refresh: (more?: Partial<ParamsOf<Name>>) => Promise<void>
  /** Shows an answer that came another way. */
  set: (data: ReplyOf<Name>) => void
}

export function useRemote<Name extends CommandName>(method: Name, ...params: Params<Name>): Remote<Name> {
  const question = useQuestion(method, ...params)
  const reading = useAnswer(question)
  const connected = useConnected()
  const readAsking = () => question.snapshot().asking
  const asking = useSyncExternalStore(question.subscribe, readAsking, readAsking)
  return { ...reading, loading: reading.loading || (asking && connected), set: question.set }
}

/** The same object for all who ask the same. */
export function useQuestion<Name extends CommandName>(
  method: Name,
  ...[params = {} as ParamsOf<Name>]: Params<Name>
): Question<ReplyOf<Name>> {
  return useOfPairing(questionsOf).of(method, params)
}

/**
 * Draws again only when the answer is another one. It is asked anew whenever `news` is another value, and not at all
 * while that is null.
 */
export function useAnswer<Reply>(question: Question<Reply>, news?: unknown): Reading<Reply> {
  const { subscribe, snapshot, look, refresh, isAsked } = question
  const readData = () => snapshot().data
  const readFailure = () => snapshot().failure
  const data = useSyncExternalStore(subscribe, readData, readData)
  const failure = useSyncExternalStore(subscribe, readFailure, readFailure)
  const connected = useConnected()
  const last = useRef({ look, news })
  useEffect(() => {
    const isNews = last.current.look === look && last.current.news !== news
    last.current = { look, news }
    if (connected && news !== null) void (isNews ? refresh() : look())
  }, [connected, look, refresh, news])
  useWhenOnline(failure !== null, look)
  // The first sight has asked by now.
  const wasSeen = useRef(false)
  useOnSight(() => {
    const isWanted = wasSeen.current && connected && news !== null
    const timer = isWanted ? setTimeout(question.lookAgain, question.restsFor()) : undefined
    return () => clearTimeout(timer)
  })
  useEffect(() => {
    wasSeen.current = true
  }, [])
  const whyMissing = useWhyMissing(data !== null, failure)
  const error = isAsked ? whyMissing : null
  return { data, error, loading: isAsked && data === null && error === null, refresh }
}
