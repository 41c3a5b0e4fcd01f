// Reads the space of a computer that this phone knows nothing of yet: its first visit, and the quick jump, find it there.
import { useEffect } from 'react'
import { useConnected, useConnection } from '@/features/connection/useConnection'

/** The chats come first. */
const QUIET_MS = 1200

export function SpaceWarmer(): null {
  const connected = useConnected()
  const { deviceKey, computer, command } = useConnection()
  const computerId = computer?.id
  useEffect(() => {
    if (!connected || !computerId) return
    const warm = async () => {
      const { shelfOf } = await import('@/features/space/hub/useShelf')
      await shelfOf(deviceKey, computerId, command).warm()
    }
    // Without it, the space is read when it is opened.
    const timer = setTimeout(() => warm().catch(() => {}), QUIET_MS)
    return () => clearTimeout(timer)
  }, [connected, deviceKey, computerId, command])
  return null
}
