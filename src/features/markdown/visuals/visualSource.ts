// Fetches the source of a visual from the computer, once for each that is shown.
import { createContext, use, useEffect, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { createMemo } from '@/tarn/memo'

/** Null where no open chat surrounds the text. Resolves to null when there is no such visual. */
type LoadVisual = (threadId: string, visualId: string) => Promise<string | null>
export const InlineVisualLoader = createContext<LoadVisual | null>(null)

/** By computer, thread and visual: two computers may name theirs alike. Unknown ones are not remembered. */
const cachedSource = createMemo<string | undefined>(64)

export interface VisualSourceOptions {
  inlineSource?: string
  visualId?: string
  threadId?: string
  format?: string
}

type VisualSource = { state: 'ready'; source: string } | { state: 'loading' | 'failed' | 'none' }

export function useVisualSource({
  inlineSource,
  visualId,
  threadId,
  format,
}: VisualSourceOptions): VisualSource {
  const load = use(InlineVisualLoader)
  const computer = use(ConnectionContext)?.value().deviceKey
  const key = JSON.stringify([computer, threadId, visualId])
  const [result, setResult] = useState<{ key: string; source: string | null } | null>(null)
  const known = inlineSource ?? cachedSource(key, () => undefined)
  const [attempt, setAttempt] = useState(0)
  const shouldLoad = known === undefined && format !== 'html' && load !== null

  // biome-ignore lint/correctness/useExhaustiveDependencies: another try asks again
  useEffect(() => {
    if (!shouldLoad || !threadId || !visualId) return
    let isCurrent = true
    const onLoaded = (source: string | null) => {
      if (source) cachedSource(key, () => source)
      if (isCurrent) setResult({ key, source: source || null })
    }
    load(threadId, visualId).then(onLoaded, () => onLoaded(null))
    return () => {
      isCurrent = false
    }
  }, [shouldLoad, load, threadId, visualId, key, attempt])
  const failed = shouldLoad && result?.key === key && result.source === null
  useRetryOnReconnect(failed, () => setAttempt(attempt + 1))

  if (known !== undefined) return { state: 'ready', source: known }
  if (!shouldLoad || !threadId || !visualId) return { state: 'none' }
  if (failed) return { state: 'failed' }
  return result?.key === key && result.source
    ? { state: 'ready', source: result.source }
    : { state: 'loading' }
}
