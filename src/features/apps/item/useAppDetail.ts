// What an item's page shows beyond the list. It is asked for anew whenever the item becomes another one: a connector
// that was just connected has tools. The page works on without what it could not get.
import { useRemote } from '@/features/connection/useRemote'
import type { AppDetail, AppItem } from '@/tarn/apps/records'
import { useAppsStore } from '../useApps'

const EMPTY_DETAIL: AppDetail = {}

interface AppDetailResult {
  /** Empty until the answer for the item as it is now is there. */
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
