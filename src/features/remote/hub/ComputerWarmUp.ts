// Asks the computer how it is soon after the link has opened, so that its page has something to show when it is opened
// for the first time.
import { useEffect } from 'react'
import { useConnection } from '@/features/connection/useConnection'

/** What the user looks at comes first. */
const WARM_UP_AFTER_MS = 1200

export function ComputerWarmUp() {
  const { connected, deviceKey, computer, command } = useConnection()
  const id = computer?.id
  useEffect(() => {
    if (!connected || !id) return
    const timer = setTimeout(async () => {
      const { factsOf } = await import('./useComputerFacts')
      const facts = factsOf(deviceKey, id, command)
      if (!facts.snapshot().loaded) void facts.load()
    }, WARM_UP_AFTER_MS)
    return () => clearTimeout(timer)
  }, [connected, deviceKey, id, command])
  return null
}
