// Provides access to the media service of the paired computer.
import { useMemo, useSyncExternalStore } from 'react'
import { platformNetworkClient } from '@/features/connection/platformNetworkClient'
import { useConnectionStore } from '@/features/connection/useConnection'
import { randomUuid } from '@/platform/random'
import { type MediaClient, mediaClientFromPairing } from '@/tarn/media/mediaClient'

const { clock, http } = platformNetworkClient

/** Returns the same object as long as the pairing is the same. Null without a pairing. */
export function useMediaClient(): MediaClient | null {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().pairing
  const pairing = useSyncExternalStore(subscribe, read, read)
  return useMemo(
    () => mediaClientFromPairing(pairing, { clock, newId: randomUuid, fetch: http.platformFetch }),
    [pairing],
  )
}
