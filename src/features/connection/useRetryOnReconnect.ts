// Repeats failed requests when the computer is connected again, or when the phone's network changes. The link may not
// notice a short loss of the network, and then never reports a reconnect.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useIsComputerConnectedOrUnknown } from './useConnection'

/** Retries once for each lost connection, even if the failure is only reported after the reconnect. */
export function useRetryOnReconnect(failed: boolean, retry: () => void): void {
  const connected = useIsComputerConnectedOrUnknown()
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
