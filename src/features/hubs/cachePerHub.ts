// Caches the data of hubs, so that a screen can start with what an earlier screen has loaded. A hub is a project whose
// coordinator directs other agents.
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { RunCommand } from '@/tarn/methods/command'

/** Returns a function that looks up the cached value of a hub. `create` is called once for each hub and computer. */
export function cachePerHub<Value>(
  create: (adapter: TarnAdapter, command: RunCommand, hubId: string) => Value,
) {
  const cache = new WeakMap<TarnAdapter, Map<string, Value>>()
  return (adapter: TarnAdapter, command: RunCommand, hubId: string): Value => {
    const valuesByHub = cache.get(adapter) ?? new Map<string, Value>()
    cache.set(adapter, valuesByHub)
    const value = valuesByHub.get(hubId) ?? create(adapter, command, hubId)
    valuesByHub.set(hubId, value)
    return value
  }
}
