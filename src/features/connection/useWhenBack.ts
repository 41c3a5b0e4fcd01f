// For what a screen asks again once the link to the computer is back.
import { useEffect, useRef } from 'react'
import { useStableCallback } from '@/ui/useStableCallback'
import { useConnected } from './useConnection'

export function useWhenBack(run: () => void): void {
  const connected = useConnected()
  const wasConnected = useRef(true)
  const latest = useStableCallback(run)
  useEffect(() => {
    if (connected && !wasConnected.current) latest()
    wasConnected.current = connected
  }, [connected, latest])
}
