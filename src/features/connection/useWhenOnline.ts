// What failed for want of a network is asked again once there is one. The link may have slept through the loss, and
// then never comes back.
import { useEffect } from 'react'
import { onNetworkChange } from '@/platform/networkChange'
import { useStableCallback } from '@/ui/useStableCallback'

export function useWhenOnline(failed: boolean, again: () => void): void {
  const latest = useStableCallback(again)
  useEffect(() => (failed ? onNetworkChange(latest) : undefined), [failed, latest])
}
