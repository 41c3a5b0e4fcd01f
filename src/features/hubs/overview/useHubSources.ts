// The space and the library of one hub, read again with everything that happens in it, and when the user comes back from
// a page where he may have changed them.
import { useIsFocused } from 'expo-router'
import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { perHub } from '../perHub'
import type { Hub } from '../useHub'
import { HubSources } from './hubSources'

const sourcesOf = perHub((_adapter, command, hubId) => new HubSources(command, hubId))

export function useHubSources(hubId: string, onNews: Hub['onNews']) {
  const { pairing, connected, command } = useConnection()
  const adapter = useMemo(() => pairing && adapterFor(pairing), [pairing])
  const sources = useMemo(
    () => (adapter ? sourcesOf(adapter, command, hubId) : new HubSources(command, hubId)),
    [adapter, command, hubId],
  )
  const isFocused = useIsFocused()
  const refresh = useCallback(() => void sources.refresh(), [sources])
  useEffect(() => {
    if (!connected || !adapter || !isFocused) return
    refresh()
    const stops = [adapter.live.onShell(refresh), onNews(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, adapter, isFocused, onNews, refresh])
  const known = useSyncExternalStore(sources.subscribe, sources.snapshot, sources.snapshot)
  return { known, refresh }
}
