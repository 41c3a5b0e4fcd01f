// Asks the computer how it is soon after the link has opened, so that its page has something to show when it is opened
// for the first time.
import { useEffect } from 'react'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'

/** What the user looks at comes first. */
const WARM_UP_AFTER_MS = 1200

export function ComputerWarmUp() {
  const { value } = useConnectionSource()
  const connected = useConnected()
  useEffect(() => {
    if (!connected) return
    const timer = setTimeout(async () => {
      const { factsOf } = await import('./useComputerFacts')
      const facts = factsOf(value())
      if (!facts.snapshot().loaded) void facts.load()
    }, WARM_UP_AFTER_MS)
    return () => clearTimeout(timer)
  }, [connected, value])
  return null
}
