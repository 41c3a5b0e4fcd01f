// What failed for want of the computer is asked again when it is back, and for want of a network when there is one: a
// link may sleep through that loss, and then never comes back.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useIsComputerReachable } from './useConnection'

/** Once for each time that the computer was away, also where the failure comes only after its return. */
export function useRetryOnReconnect(failed: boolean, retry: () => void): void {
  const connected = useIsComputerReachable()
  const wasDisconnected = useRef(false)
  const latest = useStableCallback(retry)
  useEffect(() => {
    if (!connected) wasDisconnected.current = true
    else if (failed && wasDisconnected.current) {
      wasDisconnected.current = false
      latest()
    }
  }, [failed, connected, latest])
  useRetryWhenOnline(failed, latest)
}

export function useRetryWhenOnline(failed: boolean, retry: () => void): void {
  const latest = useStableCallback(retry)
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
