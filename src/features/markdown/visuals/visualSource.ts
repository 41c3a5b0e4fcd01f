// Fetches the source of a visual from the computer, once for each that is shown.
import { createContext, use, useEffect, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { memoOf } from '@/tarn/memo'

/** Null where no open chat surrounds the text. Resolves to null when there is no such visual. */
type LoadVisual = (threadId: string, visualId: string) => Promise<string | null>
export const InlineVisualLoader = createContext<LoadVisual | null>(null)

/** By computer, thread and visual: two computers may name theirs alike. Unknown ones are not remembered. */
const sources = memoOf<string | undefined>(64)

export interface WantedVisual {
  inlineSource?: string
  visualId?: string
  threadId?: string
  format?: string
}

type VisualSource = { state: 'ready'; source: string } | { state: 'loading' | 'failed' | 'none' }

export function useVisualSource({ inlineSource, visualId, threadId, format }: WantedVisual): VisualSource {
  const load = use(InlineVisualLoader)
  const computer = use(ConnectionContext)?.value().deviceKey
  const key = JSON.stringify([computer, threadId, visualId])
  const [answer, setAnswer] = useState<{ key: string; source: string | null } | null>(null)
  const known = inlineSource ?? sources(key, () => undefined)
  const [tries, setTries] = useState(0)
  const asks = known === undefined && format !== 'html' && load !== null

  // biome-ignore lint/correctness/useExhaustiveDependencies: another try asks again
  useEffect(() => {
    if (!asks || !threadId || !visualId) return
    let wanted = true
    const take = (source: string | null) => {
      if (source) sources(key, () => source)
      if (wanted) setAnswer({ key, source: source || null })
    }
    load(threadId, visualId).then(take, () => take(null))
    return () => {
      wanted = false
    }
  }, [asks, load, threadId, visualId, key, tries])
  const failed = asks && answer?.key === key && answer.source === null
  useWhenBack(failed, () => setTries(tries + 1))

  if (known !== undefined) return { state: 'ready', source: known }
  if (!asks || !threadId || !visualId) return { state: 'none' }
  if (failed) return { state: 'failed' }
  return answer?.key === key && answer.source
    ? { state: 'ready', source: answer.source }
    : { state: 'loading' }
}
