// What the overview of a hub reads beside the hub itself: the space, which knows what its chats made, and its library. Read
// again with everything that happens in it, and when the user comes back from a page where he may have changed them.
import { useIsFocused } from 'expo-router'
import { useCallback, useEffect } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useAnswer, useQuestion } from '@/features/connection/useRemote'
import type { Hub } from '../useHub'

export function useHubSources(hubId: string, onNews: Hub['onNews']) {
  const { pairing, connected } = useConnection()
  const isFocused = useIsFocused()
  const looks = isFocused || null
  const pages = useAnswer(useQuestion('pages.list', { includeTrashed: false }), looks)
  const outputs = useAnswer(useQuestion('pages.outputs', { includeTrashed: false }), looks)
  const library = useAnswer(useQuestion('tarnbot.library', { tarnbotId: hubId, path: '' }), looks)
  const readers = [pages.refresh, outputs.refresh, library.refresh]
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them stays the same
  const refresh = useCallback(() => Promise.all(readers.map(read => read())), readers)
  useEffect(() => {
    if (!connected || !pairing || !isFocused) return
    const stops = [adapterFor(pairing).live.onShell(refresh), onNews(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, pairing, isFocused, onNews, refresh])
  return { pages, outputs, library, refresh }
}
