// What the phone has read of its computer, for as long as the app runs. All of it belongs to the pairing: when that
// ends, here or at the computer, nothing finds it any more.
import { useSyncExternalStore } from 'react'
import { type ConnectionValue, useConnectionSource } from './useConnection'

/** Makes one for each pairing, when it is first asked for. */
export function perPairing<Kept extends object>(make: (connection: ConnectionValue) => Kept) {
  const kept = new WeakMap<object, Kept>()
  return (connection: ConnectionValue): Kept => {
    const known = kept.get(connection.era) ?? make(connection)
    kept.set(connection.era, known)
    return known
  }
}

/** Draws again only when another pairing has begun. */
export function useOfPairing<Kept>(of: (connection: ConnectionValue) => Kept): Kept {
  const { subscribe, value } = useConnectionSource()
  const read = () => of(value())
  return useSyncExternalStore(subscribe, read, read)
}
