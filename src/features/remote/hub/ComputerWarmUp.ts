// Asks the computer how it is soon after the link has opened, so that its page has something to show when it is opened
// for the first time. A phone that was removed forgets it.
import { useEffect } from 'react'
import { useConnection } from '@/features/connection/useConnection'

/** What the user looks at comes first. */
const WARM_UP_AFTER_MS = 1200

export function ComputerWarmUp() {
  const { connected, removed, deviceKey, computer, command } = useConnection()
  const id = computer?.id
  useEffect(() => {
    if (!id || (!connected && !removed)) return
    const timer = setTimeout(
      async () => {
        const { factsOf } = await import('./useComputerFacts')
        const facts = factsOf(deviceKey, id, command)
        if (removed) facts.forget()
        else if (!facts.snapshot().loaded) void facts.load()
      },
      removed ? 0 : WARM_UP_AFTER_MS,
    )
    return () => clearTimeout(timer)
  }, [connected, removed, deviceKey, id, command])
  return null
}
