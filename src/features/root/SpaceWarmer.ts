// Reads the space of a computer that this phone knows nothing of yet: its first visit, and the quick jump, find it there.
import { useEffect } from 'react'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'

/** The chats come first. */
const QUIET_MS = 1200

export function SpaceWarmer(): null {
  const { value } = useConnectionSource()
  const connected = useConnected()
  useEffect(() => {
    if (!connected) return
    const warm = async () => {
      const { shelfOf } = await import('@/features/space/hub/useShelf')
      await shelfOf(value()).warm()
    }
    // Without it, the space is read when it is opened.
    const timer = setTimeout(() => warm().catch(() => {}), QUIET_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
