import { useState } from 'react'

/**
 * What stood there when the user began to decide on it, until `since` is another one. What changes meanwhile is something
 * else to decide on. While that is null, what stands there now counts.
 */
export function useFrozenValue<Value>(value: Value | null, freezeKey: string | null): Value | null {
  const [frozen, setFrozen] = useState({ value, since: freezeKey })
  const isSameKey = frozen.since === freezeKey
  if (isSameKey && freezeKey === null) return value
  if (isSameKey && frozen.value !== null) return frozen.value
  if (!isSameKey || value !== null) setFrozen({ value, since: freezeKey })
  return value
}

/** What `useFrozenValue` needs where an act, or its refusal, brings news: whoever presses something while that comes in has just seen it. */
export function useFreezeKey(
  open: boolean,
  refresh: () => Promise<unknown>,
): { freezeKey: string | null; refreshFrozenValues: () => Promise<void> } {
  const [refreshes, setRefreshes] = useState({ running: 0, finished: 0 })
  const refreshFrozenValues = async () => {
    setRefreshes(({ running, finished }) => ({ running: running + 1, finished }))
    await refresh()
    setRefreshes(({ running, finished }) => ({ running: running - 1, finished: finished + 1 }))
  }
  return { freezeKey: refreshes.running > 0 ? null : `${open} ${refreshes.finished}`, refreshFrozenValues }
}
