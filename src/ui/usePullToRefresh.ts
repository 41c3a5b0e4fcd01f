// For pages that the user pulls down to refresh. The indicator is shown until the refresh has succeeded or failed.
import { useState } from 'react'
import { useStableCallback } from './useStableCallback'

/** Returns the props for a `RefreshControl`. Automatic updates don't show the indicator. */
export function usePullToRefresh(refresh: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  const onRefresh = useStableCallback(() => {
    setRefreshing(true)
    const end = () => setRefreshing(false)
    refresh().then(end, end)
  })
  return { refreshing, onRefresh }
}
