// The space of the paired computer, as every screen that lists it reads it.
import { useSyncExternalStore } from 'react'
import { CachedQuery } from '@/features/connection/cachedQuery'
import { cachePerPairing, usePairingCache } from '@/features/connection/pairingCache'
import { computerStores } from '@/features/connection/phoneServices'
import { useQueryResult } from '@/features/connection/useRemote'
import { afterPaint } from '@/ui/activity/afterPaint'
import { measureWorkAfterTabSwitch } from '@/ui/perf/useMeasureTabRender'
import { SpaceStore } from '../spaceStore'

export const spaceStoreOf = cachePerPairing(
  ({ command, computer }) => new SpaceStore(command, computerStores.of(computer?.id ?? '')),
)

export const useSpaceStore = (): SpaceStore => usePairingCache(spaceStoreOf)

export function useSpaceState(store: SpaceStore) {
  return useSyncExternalStore(store.subscribe, store.snapshot, store.snapshot)
}

const spaceQueryOf = cachePerPairing(
  connection =>
    new CachedQuery(async () => {
      const store = spaceStoreOf(connection)
      // What is known shows first.
      await new Promise<void>(afterPaint)
      await measureWorkAfterTabSwitch('space-rpc', () => store.load())
      const { error } = store.snapshot()
      if (error !== null) throw error
      return true
    }),
)

/** Reads the space whenever its place comes into sight, and when the computer is back. */
export function useAutoRefreshSpace(): void {
  useQueryResult(usePairingCache(spaceQueryOf))
}
