// How the computer is signed in to a service, for those that are signed in to by a code.
import { useCallback, useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { ServicePluginAuthStatus } from '@/tarn/apps/shapes'

export interface ServiceAuth {
  /** Null while it isn't known. The last one stays until the next is there. */
  status: ServicePluginAuthStatus | null
  readAgain: () => void
}

/** `pluginId` is null for everything else. It is read anew when `connected` changes. */
export function useServiceAuth(pluginId: string | null, connected: boolean): ServiceAuth {
  const { command } = useConnection()
  const [status, setStatus] = useState<ServicePluginAuthStatus | null>(null)
  const [reading, setReading] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: both mean that the answer may be another one now
  useEffect(() => {
    if (pluginId === null) return
    let wanted = true
    command('apps.serviceAuthStatus', { pluginId }).then(
      now => wanted && setStatus(now),
      () => wanted && setStatus(null),
    )
    return () => {
      wanted = false
    }
  }, [command, pluginId, connected, reading])
  const readAgain = useCallback(() => setReading(now => now + 1), [])
  return { status: pluginId === null ? null : status, readAgain }
}
