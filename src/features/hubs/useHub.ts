// Returns a hub, a project whose coordinator directs other agents. Starts with the last known state, then follows all
// changes.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { record } from '@/tarn/shapes/shapes'
import { cachePerHub } from './cachePerHub'
import { HubOverviewLoader, type HubOverviewState } from './hubOverviewLoader'

/** Returns the `HubOverviewLoader` of a hub. All screens of the hub share it. */
const hubOverviewLoaderOf = cachePerHub(
  (adapter, command, hubId) =>
    new HubOverviewLoader({
      clock: systemClock,
      read: () => command('projectHubs.overview', { hubId }),
      subscribeToChanges(onChange) {
        const listedName = () => adapter.live.projects.get(hubId)?.title
        let name = listedName()
        const stops = [
          // The content of these events isn't needed. Each one just means that something has changed.
          adapter.openStream('projectAgent.subscribe', { projectId: hubId }, record({}), onChange),
          // Also reload the hub when its name changes in the project list, because the list may arrive after the event.
          // The first list doesn't count as a change.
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
  /**
   * Loads the hub again, even if a request is already running, so that the result includes all changes up to this call.
   * Never rejects.
   */
  refresh: () => Promise<void>
  /** Subscribes to changes in the hub. For screens that load other data of the hub as well. */
  onHubChange: (listener: () => void) => () => void
}

const INITIAL_STATE: HubOverviewState = { overview: null, error: null, isDeleted: false }
const NO_LOADER = {
  snapshot: () => INITIAL_STATE,
  subscribe: () => () => {},
  refresh: async () => {},
  onHubChange: () => () => {},
}

interface UseHubOptions {
  /**
   * Also reload the hub whenever any project or chat of the computer changes. Off by default, because it causes many
   * requests.
   */
  refreshOnListChanges?: boolean
}

export function useHub(hubId: string, { refreshOnListChanges = false }: UseHubOptions = {}): UseHubResult {
  const { pairing, connected, command } = useConnection()
  const adapter = useMemo(() => pairing && adapterFor(pairing), [pairing])
  const loader = useMemo(
    () => (adapter && hubId ? hubOverviewLoaderOf(adapter, command, hubId) : null),
    [adapter, command, hubId],
  )
  useEffect(() => (connected && loader ? loader.loadAndWatchChanges() : undefined), [connected, loader])
  useEffect(() => {
    if (!connected || !loader || !adapter || !refreshOnListChanges) return
    const refresh = () => void loader.refresh()
    const stops = [adapter.live.onShell(refresh), adapter.listListeners.add(refresh)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [connected, loader, adapter, refreshOnListChanges])
  const { snapshot, subscribe, refresh, onHubChange } = loader ?? NO_LOADER
  const state = useSyncExternalStore(subscribe, snapshot, snapshot)
  return useMemo(() => ({ ...state, refresh, onHubChange }), [state, refresh, onHubChange])
}
