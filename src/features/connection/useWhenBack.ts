// What failed for want of the computer is asked again when it is back, and for want of a network when there is one: a
// link may sleep through that loss, and then never comes back.
import { useEffect, useRef } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'
import { useConnected } from './useConnection'

export function useWhenBack(failed: boolean, again: () => void): void {
  const connected = useConnected()
  const wasConnected = useRef(true)
  const latest = useStableCallback(again)
  useEffect(() => {
    if (failed && connected && !wasConnected.current) latest()
    wasConnected.current = connected
  }, [failed, connected, latest])
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
