// Caches for data from the computer, kept while the app runs. Each pairing has its own caches, which are lost when the
// pairing ends.
import { useSyncExternalStore } from 'react'
import { type ConnectionValue, useConnectionStore } from './useConnection'

/** Returns a function that returns the cache of a pairing. `create` is called when a pairing first needs its cache. */
export function cachePerPairing<Value extends object>(create: (connection: ConnectionValue) => Value) {
  const caches = new WeakMap<object, Value>()
  return (connection: ConnectionValue): Value => {
    const cache = caches.get(connection.era) ?? create(connection)
    caches.set(connection.era, cache)
    return cache
  }
}

/** Returns the cache of the current pairing. Rerenders only when the pairing ends or is replaced. */
export function usePerPairingCache<Value>(cacheOf: (connection: ConnectionValue) => Value): Value {
  const { subscribe, value } = useConnectionStore()
  const read = () => cacheOf(value())
  return useSyncExternalStore(subscribe, read, read)
}
