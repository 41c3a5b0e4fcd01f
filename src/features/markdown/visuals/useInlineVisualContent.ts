// Loads the source of a visual from the computer, once for each visual.
import { createContext, use, useEffect, useState } from 'react'
import { ConnectionContext } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { createMemo } from '@/tarn/memo'

/**
 * Loads the source of a visual. Resolves to null if the visual doesn't exist. The context is null outside of an open
 * chat.
 */
type LoadInlineVisual = (threadId: string, visualId: string) => Promise<string | null>
export const InlineVisualLoader = createContext<LoadInlineVisual | null>(null)

/**
 * Cached by computer, thread and visual, because two computers may use the same ids. Missing visuals aren't cached, so
 * they are requested again.
 */
const cachedSource = createMemo<string | undefined>(64)

export interface InlineVisualContentOptions {
  /** Source that the message itself contains. Default: loaded from the computer. */
  inlineSource?: string
  visualId?: string
  threadId?: string
  format?: string
}

type InlineVisualContent = { state: 'ready'; source: string } | { state: 'loading' | 'failed' | 'none' }

export function useInlineVisualContent({
  inlineSource,
  visualId,
  threadId,
  format,
}: InlineVisualContentOptions): InlineVisualContent {
  const load = use(InlineVisualLoader)
  const computer = use(ConnectionContext)?.value().deviceKey
  const key = JSON.stringify([computer, threadId, visualId])
  const [result, setResult] = useState<{ key: string; source: string | null } | null>(null)
  const availableSource = inlineSource ?? cachedSource(key, () => undefined)
  const [attempt, setAttempt] = useState(0)
  const shouldLoad = availableSource === undefined && format !== 'html' && load !== null

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt has to send the request again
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

  if (availableSource !== undefined) return { state: 'ready', source: availableSource }
  if (!shouldLoad || !threadId || !visualId) return { state: 'none' }
  if (failed) return { state: 'failed' }
  return result?.key === key && result.source
    ? { state: 'ready', source: result.source }
    : { state: 'loading' }
}
