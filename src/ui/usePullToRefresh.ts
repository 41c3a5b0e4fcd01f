// A page that is pulled down to be read anew shows that it runs until it was read, or could not be.
import { useState } from 'react'
import { useStableCallback } from './useStableCallback'

/** For a `RefreshControl`, or a page that has one. What the page reads by itself shows no sign. */
export function usePullToRefresh(refresh: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  const onRefresh = useStableCallback(() => {
    setRefreshing(true)
    const end = () => setRefreshing(false)
    refresh().then(end, end)
  })
  return { refreshing, onRefresh }
}
