// Loads the pages, files and library for a hub's overview. Reloads them after every change in the hub or in the lists
// of projects and chats, and when the user returns from another page.
import { useIsFocused } from 'expo-router'
import { useEffect } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import { useStableCallback } from '@/ui/useStableCallback'
import type { UseHubResult } from '../useHub'

export function useHubPagesAndFiles(hubId: string, onHubChange: UseHubResult['onHubChange']) {
  const { pairing, connected } = useConnection()
  const isFocused = useIsFocused()
  const pages = useQueryResult(useCachedQuery('pages.list', { includeTrashed: false }))
  const outputs = useQueryResult(useCachedQuery('pages.outputs', { includeTrashed: false }))
  const library = useQueryResult(useCachedQuery('tarnbot.library', { tarnbotId: hubId, path: '' }))
  const refresh = useStableCallback(() =>
    Promise.all([pages, outputs, library].map(source => source.refresh())),
  )
  useEffect(() => {
    if (!connected || !pairing || !isFocused) return
    const stops = [adapterFor(pairing).live.onShell(refresh), onHubChange(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, pairing, isFocused, onHubChange, refresh])
  return { pages, outputs, library, refresh }
}
