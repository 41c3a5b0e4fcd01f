// One hub as its chat, its overview and its settings show it: what was last known at once, then whatever changes.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/phoneServices'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { record } from '@/tarn/shapes/shapes'
import { cachePerHub } from './cachePerHub'
import { HubOverviewLoader, type HubOverviewState } from './hubOverviewLoader'

/** All screens of one hub share its reader. */
const hubReaderOf = cachePerHub(
  (adapter, command, hubId) =>
    new HubOverviewLoader({
      clock: systemClock,
      read: () => command('projectHubs.overview', { hubId }),
      subscribeToChanges(onChange) {
        const listedName = () => adapter.live.projects.get(hubId)?.title
        let name = listedName()
        const stops = [
          // That something was told is all that counts.
          adapter.openStream('projectAgent.subscribe', { projectId: hubId }, record({}), onChange),
          // Another name comes with the lists, perhaps later than the news of it. The first lists are awaited anyway.
          adapter.live.onShell(() => {
            const before = name
            name = listedName()
            if (before !== undefined && name !== before) onChange()
          }),
        ]
        return () => {
          for (const stop of stops) stop()
        }
      },
    }),
)

export interface UseHubResult extends HubOverviewState {
  /** Settles when all that had happened until now is shown. Never rejects. */
  refresh: () => Promise<void>
  /** For what else a screen reads of the hub whenever something in it changed. */
  onHubChange: (listener: () => void) => () => void
}

const INITIAL_STATE: HubOverviewState = { overview: null, error: null, isGone: false }
const NO_READER = {
  snapshot: () => INITIAL_STATE,
  subscribe: () => () => {},
  refresh: async () => {},
  onHubChange: () => () => {},
}

interface UseHubOptions {
  /** Reads it again at every change of the computer's projects and chats too. Default false: it costs more. */
  refreshOnListChanges?: boolean
}

export function useHub(hubId: string, { refreshOnListChanges = false }: UseHubOptions = {}): UseHubResult {
  const { pairing, connected, command } = useConnection()
  const adapter = useMemo(() => pairing && adapterFor(pairing), [pairing])
  const reader = useMemo(
    () => (adapter && hubId ? hubReaderOf(adapter, command, hubId) : null),
    [adapter, command, hubId],
  )
  useEffect(() => (connected && reader ? reader.loadAndWatchChanges() : undefined), [connected, reader])
  useEffect(() => {
    if (!connected || !reader || !adapter || !refreshOnListChanges) return
    const refresh = () => void reader.refresh()
    const stops = [adapter.live.onShell(refresh), adapter.listListeners.add(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, reader, adapter, refreshOnListChanges])
  const { snapshot, subscribe, refresh, onHubChange } = reader ?? NO_READER
  const state = useSyncExternalStore(subscribe, snapshot, snapshot)
  return useMemo(() => ({ ...state, refresh, onHubChange }), [state, refresh, onHubChange])
}
