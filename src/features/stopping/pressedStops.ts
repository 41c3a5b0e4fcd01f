// How the stops fare that were pressed on this phone, for whatever shows the work that they end.
import { use, useSyncExternalStore } from 'react'
import { t } from '@/i18n'
import { type PressedStop, type Stops, stopsOf } from '@/tarn/adapter/stops'
import type { Pairing } from '@/tarn/pairing/records'
import { adapterFor } from '../connection/thisPhone'
import { ConnectionContext } from '../connection/useConnection'

const NONE: ReadonlyMap<string, PressedStop> = new Map()
const never = () => () => {}

function useStops(): Stops | null {
  const source = use(ConnectionContext)
  const read = () => source?.value().pairing ?? null
  return stopsAt(useSyncExternalStore(source?.subscribe ?? never, read, read))
}

/** Null while unpaired, and when the phone has just left this computer. */
function stopsAt(pairing: Pairing | null): Stops | null {
  try {
    return pairing && stopsOf(adapterFor(pairing))
  } catch {
    return null
  }
}

export function usePressedStops(): ReadonlyMap<string, PressedStop> {
  const stops = useStops()
  const read = stops?.snapshot ?? (() => NONE)
  return useSyncExternalStore(stops?.subscribe ?? never, read, read)
}

/** By its `stopKey`. Null when none is pressed, or the computer has confirmed it. */
export function usePressedStop(key: string | undefined): PressedStop['state'] | null {
  const stops = useStops()
  const read = () => (key === undefined ? null : (stops?.snapshot().get(key)?.state ?? null))
  return useSyncExternalStore(stops?.subscribe ?? never, read, read)
}

/** In place of "Stop". */
export const stoppingText = (state: PressedStop['state']): string =>
  state === 'stopping' ? t('Stopping…') : t('Stop not confirmed')
