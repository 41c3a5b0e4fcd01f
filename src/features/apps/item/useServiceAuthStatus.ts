// How the computer is signed in to a service, for those that are signed in to by a code.
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import type { ServicePluginAuthStatus } from '@/tarn/apps/shapes'

interface ServiceAuthResult {
  /** Null while it isn't known. The last one stays until the next is there. */
  status: ServicePluginAuthStatus | null
  refresh: () => void
}

/** `pluginId` is null for everything else. It is read anew when `connected` changes. */
export function useServiceSignInStatus(pluginId: string | null, connected: boolean): ServiceAuthResult {
  const cachedQuery = useCachedQuery('apps.serviceAuthStatus', pluginId === null ? null : { pluginId })
  const { data, error, refresh } = useQueryResult(cachedQuery, connected)
  return { status: error ? null : data, refresh: () => void refresh() }
}
