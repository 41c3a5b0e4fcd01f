// What failed for want of the computer is asked again when it is back, and for want of a network when there is one: a
// link may sleep through that loss, and then never comes back.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useWithinReach } from './useConnection'

/** Once for each time that the computer was away, also where the failure comes only after its return. */
export function useWhenBack(failed: boolean, again: () => void): void {
  const connected = useWithinReach()
  const wasAway = useRef(false)
  const latest = useStableCallback(again)
  useEffect(() => {
    if (!connected) wasAway.current = true
    else if (failed && wasAway.current) {
      wasAway.current = false
      latest()
    }
  }, [failed, connected, latest])
  useWhenOnline(failed, latest)
}

export function useWhenOnline(failed: boolean, again: () => void): void {
  const latest = useStableCallback(again)
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
