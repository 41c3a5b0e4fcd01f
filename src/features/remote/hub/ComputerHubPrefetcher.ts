// Asks the computer how it is soon after the link has opened, so that its page has something to show when it is opened
// for the first time.
import { useEffect } from 'react'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'

/** What the user looks at comes first. */
const PREFETCH_DELAY_MS = 1200

export function ComputerHubPrefetcher() {
  const { value } = useConnectionStore()
  const connected = useIsComputerConnected()
  useEffect(() => {
    if (!connected) return
    const timer = setTimeout(async () => {
      const { computerHubStoreOf } = await import('./useComputerHub')
      const hubStore = computerHubStoreOf(value())
      if (!hubStore.snapshot().loaded) void hubStore.load()
    }, PREFETCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
