// The hubs of the paired computer. All lists of hubs share one `HubListLoader`.
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor, computerStores } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { RunCommand } from '@/tarn/methods/command'
import { HubListLoader, type HubsLoadState } from './hubListLoader'

/**
 * One loader per adapter, so lists on different screens share their state, requests and timers.
 * The weak keys let a loader be freed together with its adapter.
 */
const hubListLoaders = new WeakMap<TarnAdapter, HubListLoader>()

/**
 * `command` and `computerId` are used only when the adapter has no loader yet. Later calls get the
 * existing one.
 */
function hubListLoaderOf(adapter: TarnAdapter, command: RunCommand, computerId: string): HubListLoader {
  const loader =
    hubListLoaders.get(adapter) ??
    new HubListLoader({
      read: async () => (await command('projectHubs.list', { includeArchived: true })).hubs,
      onChange: listener => adapter.live.onShell(listener),
      computerStore: computerStores.of(computerId),
      clock: adapter.phone.clock,
    })
  hubListLoaders.set(adapter, loader)
  return loader
}

/**
 * Used while no computer is paired, so `useHubs` can call the same hooks in every render.
 */
const NO_LOADER: Pick<HubListLoader, 'snapshot' | 'subscribe' | 'refresh'> = {
  // Returns the same object each time. A new one per call would look like a change to
  // `useSyncExternalStore` and cause endless rendering.
  snapshot: () => INITIAL_STATE,
  subscribe: () => () => {},
  refresh: async () => {},
}
const INITIAL_STATE: HubsLoadState = { hubs: null, error: null }

export interface UseHubsResult extends HubsLoadState {
  /** Never rejects. */
  refresh: () => Promise<void>
}

/** Updates the hubs only while `shouldRefresh` is true. Otherwise, returns what is already known. */
export function useHubs(shouldRefresh = true): UseHubsResult {
  const { pairing, connected, command } = useConnection()
  const loader = useMemo(
    () => pairing && hubListLoaderOf(adapterFor(pairing), command, pairing.desktop.fingerprint),
    [pairing, command],
  )
  // The returned stop function is the effect's cleanup, so losing the connection ends the
  // watching. Reconnecting runs the effect again, which also reloads at once.
  useEffect(
    () => (connected && shouldRefresh ? loader?.loadAndWatchChanges() : undefined),
    [connected, shouldRefresh, loader],
  )
  // These can be taken off the loader because they are arrow functions or bound fields, not
  // methods that need `this` from the call.
  const { snapshot, subscribe, refresh } = loader ?? NO_LOADER
  const { hubs, error } = useSyncExternalStore(subscribe, snapshot, snapshot)
  return { hubs, error: useMissingContentReason(hubs !== null, error), refresh }
}
