// What the phone has read of its computer, for as long as the app runs. All of it belongs to the pairing: when that
// ends, here or at the computer, nothing finds it any more.
import { useSyncExternalStore } from 'react'
import { type ConnectionValue, useConnectionStore } from './useConnection'

/** Makes one for each pairing, when it is first asked for. */
export function cachePerPairing<Value extends object>(create: (connection: ConnectionValue) => Value) {
  const caches = new WeakMap<object, Value>()
  return (connection: ConnectionValue): Value => {
    const cache = caches.get(connection.era) ?? create(connection)
    caches.set(connection.era, cache)
    return cache
  }
}

/** Draws again only when another pairing has begun. */
export function usePairingCache<Value>(cacheOf: (connection: ConnectionValue) => Value): Value {
  const { subscribe, value } = useConnectionStore()
  const read = () => cacheOf(value())
  return useSyncExternalStore(subscribe, read, read)
}
