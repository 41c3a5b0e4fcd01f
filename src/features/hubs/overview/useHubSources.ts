// What the overview of a hub reads beside the hub itself: the space, which knows what its chats made, and its library. Read
// again with everything that happens in it, and when the user comes back from a page where he may have changed them.
import { useIsFocused } from 'expo-router'
import { useEffect } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useAnswer, useQuestion } from '@/features/connection/useRemote'
import { useStableCallback } from '@/ui/useStableCallback'
import type { Hub } from '../useHub'

export function useHubSources(hubId: string, onNews: Hub['onNews']) {
  const { pairing, connected } = useConnection()
  const isFocused = useIsFocused()
  const pages = useAnswer(useQuestion('pages.list', { includeTrashed: false }))
  const outputs = useAnswer(useQuestion('pages.outputs', { includeTrashed: false }))
  const library = useAnswer(useQuestion('tarnbot.library', { tarnbotId: hubId, path: '' }))
  const refresh = useStableCallback(() =>
    Promise.all([pages, outputs, library].map(source => source.refresh())),
  )
  useEffect(() => {
    if (!connected || !pairing || !isFocused) return
    const stops = [adapterFor(pairing).live.onShell(refresh), onNews(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, pairing, isFocused, onNews, refresh])
  return { pages, outputs, library, refresh }
}
