// Loads the computer's sign-in status for a service that is connected by QR code.
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import type { ServicePluginAuthStatus } from '@/tarn/apps/appResponseShapes'

interface SignInStatusResult {
  /** Null before the first response and after a failed request. While the status is reloaded, the last one stays. */
  status: ServicePluginAuthStatus | null
  refresh: () => void
}

/** `pluginId` is null for items without a QR sign-in. The status is loaded again when `connected` changes. */
export function useServiceSignInStatus(pluginId: string | null, connected: boolean): SignInStatusResult {
  const cachedQuery = useCachedQuery('apps.serviceAuthStatus', pluginId === null ? null : { pluginId })
  const { data, error, refresh } = useQueryResult(cachedQuery, connected)
  return { status: error ? null : data, refresh: () => void refresh() }
}
