// Reads the space of a computer that this phone knows nothing of yet: its first visit, and the quick jump, find it there.
import { useEffect } from 'react'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'

/** The chats come first. */
const PREFETCH_DELAY_MS = 1200

export function SpacePrefetcher(): null {
  const { value } = useConnectionStore()
  const connected = useIsComputerConnected()
  useEffect(() => {
    if (!connected) return
    const prefetch = async () => {
      const { spaceStoreOf } = await import('@/features/space/hub/useSpaceStore')
      await spaceStoreOf(value()).loadIfNeeded()
    }
    // Without it, the space is read when it is opened.
    const timer = setTimeout(() => prefetch().catch(() => {}), PREFETCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
