// Repeats failed requests when the computer is connected again, or when the phone's network changes. The link may not
// notice a short loss of the network, and then never reports a reconnect.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useIsComputerConnectedOrUnknown } from './useConnection'
import { useOnNewConnection } from './useOnNewConnection'

/** Retries once for each lost connection, even if the failure is only reported after the reconnect. */
export function useRetryOnReconnect(failed: boolean, retry: () => void): void {
  useRetryAfterInterruption(failed, retry)
}

/**
 * Like `useRetryOnReconnect`, for downloads. They also break when the link replaces its socket without being
 * disconnected. This happens often, so a download that the computer has refused isn't retried then.
 */
export function useRetryDownloadOnReconnect(failed: boolean, retry: () => void, isRefused = false): void {
  const onInterruption = useRetryAfterInterruption(failed, retry)
  useOnNewConnection(() => {
    if (!isRefused) onInterruption()
  })
}

/** Returns a function that reports an interruption during which the link wasn't disconnected. */
function useRetryAfterInterruption(failed: boolean, retry: () => void): () => void {
  const connected = useIsComputerConnectedOrUnknown()
  const wasInterrupted = useRef(false)
  const latest = useStableCallback(retry)
  const retryOnce = useStableCallback(() => {
    if (!connected || !failed || !wasInterrupted.current) return
    wasInterrupted.current = false
    latest()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a failure may be reported after the reconnect
  useEffect(() => {
    if (!connected) wasInterrupted.current = true
    retryOnce()
  }, [failed, connected, retryOnce])
  useRetryWhenOnline(failed, latest)
  return () => {
    wasInterrupted.current = true
    retryOnce()
  }
}

export function useRetryWhenOnline(failed: boolean, retry: () => void): void {
  const latest = useStableCallback(retry)
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
