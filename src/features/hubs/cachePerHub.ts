// What is known of a hub outlives its screens, so that the next one opens with it. It goes with the pairing.
import type { TarnAdapter } from '@/tarn/adapter/tarnAdapter'
import type { RunCommand } from '@/tarn/methods/command'

/** Makes one for each hub of each computer, when it is first asked for. */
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
