// Loads the details for an item's page. They are loaded again when the item changes: a connector has tools only after
// it was connected. The page also works without details.
import { useRemote } from '@/features/connection/useRemote'
import type { AppDetail, AppItem } from '@/tarn/apps/appsListingTypes'
import { useAppsStore } from '../useApps'

const EMPTY_DETAIL: AppDetail = {}

interface AppDetailResult {
  /** Empty until the details for the item's current state have been loaded. */
  detail: AppDetail
  isLoading: boolean
  refresh: () => Promise<void>
}

export function useAppDetail({ ref, signIn, state }: AppItem): AppDetailResult {
  const { projectId } = useAppsStore()
  const connected = state === 'connected'
  const { data, loading, refresh } = useRemote('apps.detail', { ref, signIn, connected, projectId })
  return { detail: data ?? EMPTY_DETAIL, isLoading: loading && data === null, refresh }
}
