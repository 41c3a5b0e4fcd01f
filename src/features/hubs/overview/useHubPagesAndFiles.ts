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
  const pagesQuery = useCachedQuery('pages.list', { includeTrashed: false })
  const outputsQuery = useCachedQuery('pages.outputs', { includeTrashed: false })
  const libraryQuery = useCachedQuery('tarnbot.library', { tarnbotId: hubId, path: '' })
  const queries = [pagesQuery, outputsQuery, libraryQuery]
  const pages = useQueryResult(pagesQuery)
  const outputs = useQueryResult(outputsQuery)
  const library = useQueryResult(libraryQuery)
  const refresh = () => Promise.all(queries.map(query => query.refresh()))
  const reloadAfterChange = useStableCallback(() => {
    for (const query of queries) void query.reloadAfterChange()
  })
  useEffect(() => {
    if (!connected || !pairing || !isFocused) return
    const stops = [adapterFor(pairing).live.onShell(reloadAfterChange), onHubChange(reloadAfterChange)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, pairing, isFocused, onHubChange, reloadAfterChange])
  return { pages, outputs, library, refresh }
}
