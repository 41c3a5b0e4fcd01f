// Loads the computer's status and recent activity shortly after the phone has connected, so that the computer's page
// has content on the first visit.
import { useEffect } from 'react'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'

/** Delay that lets the visible screen load its data first. */
const PREFETCH_DELAY_MS = 1200

export function ComputerOverviewPrefetcher() {
  const { value } = useConnectionStore()
  const connected = useIsComputerConnected()
  useEffect(() => {
    if (!connected) return
    const timer = setTimeout(async () => {
      const { computerOverviewStoreOf } = await import('./useComputerOverview')
      const overviewStore = computerOverviewStoreOf(value())
      if (!overviewStore.snapshot().loaded) void overviewStore.tryLoad()
    }, PREFETCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
