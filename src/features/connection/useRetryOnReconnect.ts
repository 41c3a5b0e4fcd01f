// Repeats failed requests when the computer is connected again, or when the phone's network changes. The link may not
// notice a short loss of the network, and then never reports a reconnect.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useIsComputerConnectedOrUnknown } from './useConnection'
import { useOnNewConnection } from './useOnNewConnection'

/** Retries once for each lost connection, even if the failure is only reported after the reconnect. */
export function useRetryOnReconnect(failed: boolean, retry: () => void): void {
  const connected = useIsComputerConnectedOrUnknown()
  const wasDisconnected = useRef(false)
  const latest = useStableCallback(retry)
  const retryOnce = useStableCallback(() => {
    if (!connected || !failed || !wasDisconnected.current) return
    wasDisconnected.current = false
    latest()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a failure may be reported after the reconnect
  useEffect(() => {
    if (!connected) wasDisconnected.current = true
    retryOnce()
  }, [failed, connected, retryOnce])
  useOnNewConnection(() => {
    wasDisconnected.current = true
    retryOnce()
  })
  useRetryWhenOnline(failed, latest)
}

export function useRetryWhenOnline(failed: boolean, retry: () => void): void {
  const latest = useStableCallback(retry)
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
