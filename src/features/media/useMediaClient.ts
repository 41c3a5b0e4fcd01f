// The way to the paired computer's media service.
import { useMemo } from 'react'
import { phoneNetwork } from '@/features/connection/phoneNetwork'
import { useConnection } from '@/features/connection/useConnection'
import { randomUuid } from '@/platform/random'
import { type MediaClient, mediaClientFromPairing } from '@/tarn/media/mediaClient'

const { clock, http } = phoneNetwork

/** The same object as long as the phone is paired with the same computer; null without one. */
export function useMediaClient(): MediaClient | null {
  const { pairing } = useConnection()
  return useMemo(
    () => mediaClientFromPairing(pairing, { clock, newId: randomUuid, fetch: http.platformFetch }),
    [pairing],
  )
}
