// Loads the items in the computer's Space if this phone doesn't have them yet, so that the quick-jump panel and the
// first visit to Space can show them at once.
import { useEffect } from 'react'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'

/** Delay that lets the chats load first. */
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
    // If this fails, the items are loaded when the user opens Space.
    const timer = setTimeout(() => prefetch().catch(() => {}), PREFETCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
