// The hubs of the paired computer. All lists of hubs share one `HubListLoader`.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor, computerStores } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { RunCommand } from '@/tarn/methods/command'
import { HubListLoader, type HubListState } from './hubListLoader'

const hubLists = new WeakMap<TarnAdapter, HubListLoader>()

function hubListLoaderOf(adapter: TarnAdapter, command: RunCommand, computerId: string): HubListLoader {
  const hubList =
    hubLists.get(adapter) ??
    new HubListLoader({
      read: async () => (await command('projectHubs.list', { includeArchived: true })).hubs,
      onChange: listener => adapter.live.onShell(listener),
      computerStore: computerStores.of(computerId),
      clock: adapter.phone.clock,
    })
  hubLists.set(adapter, hubList)
  return hubList
}

const NO_HUB_LIST: Pick<HubListLoader, 'snapshot' | 'subscribe' | 'refresh'> = {
  snapshot: () => INITIAL_STATE,
  subscribe: () => () => {},
  refresh: async () => {},
}
const INITIAL_STATE: HubListState = { hubs: null, error: null }

export interface UseHubsResult extends HubListState {
  /** Never rejects. */
  refresh: () => Promise<void>
}

/** Updates the hubs only while `shouldRefresh` is true. Otherwise, returns what is already known. */
export function useHubs(shouldRefresh = true): UseHubsResult {
  const { pairing, connected, command } = useConnection()
  const hubList = useMemo(
    () => pairing && hubListLoaderOf(adapterFor(pairing), command, pairing.desktop.fingerprint),
    [pairing, command],
  )
  useEffect(
    () => (connected && shouldRefresh ? hubList?.loadAndWatchChanges() : undefined),
    [connected, shouldRefresh, hubList],
  )
  const { snapshot, subscribe, refresh } = hubList ?? NO_HUB_LIST
  const { hubs, error } = useSyncExternalStore(subscribe, snapshot, snapshot)
  return { hubs, error: useMissingContentReason(hubs !== null, error), refresh }
}
