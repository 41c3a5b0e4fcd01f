// Provides the items in the paired computer's Space to every screen that lists them.
import { useSyncExternalStore } from 'react'
import { CachedQuery } from '@/features/connection/cachedQuery'
import { computerStores } from '@/features/connection/connectionDependencies'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import { useQueryResult } from '@/features/connection/useRemote'
import { afterPaint } from '@/ui/activity/afterPaint'
import { measureWorkAfterTabSwitch } from '@/ui/perf/useMeasureTabRender'
import { SpaceStore } from '../spaceStore'

export const spaceStoreOf = cachePerPairing(
  ({ command, computer }) => new SpaceStore(command, computerStores.of(computer?.id ?? '')),
)

export const useSpaceStore = (): SpaceStore => usePerPairingCache(spaceStoreOf)

export function useSpaceState(store: SpaceStore) {
  return useSyncExternalStore(store.subscribe, store.snapshot, store.snapshot)
}

const spaceQueryOf = cachePerPairing(
  connection =>
    new CachedQuery(async () => {
      const store = spaceStoreOf(connection)
      // Show the stored items before loading new ones.
      await new Promise<void>(afterPaint)
      await measureWorkAfterTabSwitch('space-rpc', () => store.load())
      const { error } = store.snapshot()
      if (error !== null) throw error
      return true
    }),
)

/** Loads the items again when the screen becomes visible and when the computer is back online. */
export function useAutoRefreshSpace(): void {
  useQueryResult(usePerPairingCache(spaceQueryOf))
}
