// Reports each new connection to the computer. After time in the background or a change of network, the link replaces
// its socket without ever being disconnected, but other requests that were running may fail.
import { use, useEffect, useSyncExternalStore } from 'react'
import type { Stop } from '@/tarn/clock'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { useStableCallback } from '@/ui/useStableCallback'
import { adapterFor } from './connectionDependencies'
import { ConnectionContext } from './useConnection'

const neverChanges = () => () => {}

export function useOnNewConnection(listener: () => void): void {
  const source = use(ConnectionContext)
  const read = () => source?.value().pairing ?? null
  const pairing = useSyncExternalStore(source?.subscribe ?? neverChanges, read, read)
  const latest = useStableCallback(listener)
  useEffect(() => (pairing ? onNewConnection(pairing, latest) : undefined), [pairing, latest])
}

function onNewConnection(pairing: Pairing, listener: () => void): Stop | undefined {
  try {
    return adapterFor(pairing).link.onNewConnection(listener)
  } catch {
    // The phone has just been unpaired from this computer.
  }
}
