// The state of each stop that the user has requested on this phone, for components that show the stopped work.
import { use, useSyncExternalStore } from 'react'
import { t } from '@/i18n'
import {
  type PendingStopRequests,
  pendingStopRequestsOf,
  type StopRequestStatus,
} from '@/tarn/adapter/pendingStops'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { adapterFor } from '../connection/connectionDependencies'
import { ConnectionContext } from '../connection/useConnection'

const NO_STOPS: ReadonlyMap<string, StopRequestStatus> = new Map()
const subscribeToNothing = () => () => {}

function usePendingStopsStore(): PendingStopRequests | null {
  const source = use(ConnectionContext)
  const getSnapshot = () => source?.value().pairing ?? null
  return findPendingStops(
    useSyncExternalStore(source?.subscribe ?? subscribeToNothing, getSnapshot, getSnapshot),
  )
}

/** Returns the stops that the user has requested, or null if the phone isn't paired with this computer. */
function findPendingStops(pairing: Pairing | null): PendingStopRequests | null {
  try {
    return pairing && pendingStopRequestsOf(adapterFor(pairing))
  } catch {
    return null
  }
}

export function usePendingStopRequestStatuses(): ReadonlyMap<string, StopRequestStatus> {
  const stops = usePendingStopsStore()
  const getSnapshot = stops?.snapshot ?? (() => NO_STOPS)
  return useSyncExternalStore(stops?.subscribe ?? subscribeToNothing, getSnapshot, getSnapshot)
}

/** `key` comes from `stopRequestKey`. Returns null if no stop was requested, or if the computer has confirmed it. */
export function usePendingStopRequestState(key: string | undefined): StopRequestStatus['state'] | null {
  const stops = usePendingStopsStore()
  const getSnapshot = () => (key === undefined ? null : (stops?.snapshot().get(key)?.state ?? null))
  return useSyncExternalStore(stops?.subscribe ?? subscribeToNothing, getSnapshot, getSnapshot)
}

/** Label of a stop button after it was pressed, instead of "Stop". */
export const stopButtonLabel = (state: StopRequestStatus['state']): string =>
  state === 'stopping' ? t('Stopping…') : t('Stop not confirmed')
