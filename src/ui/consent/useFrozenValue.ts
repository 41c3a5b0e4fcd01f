import { useState } from 'react'

/**
 * Keeps a value unchanged while the user decides about it, for example in a dialog. After the first value that isn't
 * null, newer values are ignored until `freezeKey` changes. If the key is null, nothing is frozen.
 */
export function useFrozenValue<Value>(latestValue: Value | null, freezeKey: string | null): Value | null {
  const [frozen, setFrozen] = useState({ value: latestValue, since: freezeKey })
  const isSameKey = frozen.since === freezeKey
  if (isSameKey && freezeKey === null) return latestValue
  if (isSameKey && frozen.value !== null) return frozen.value
  if (!isSameKey || latestValue !== null) setFrozen({ value: latestValue, since: freezeKey })
  return latestValue
}

/**
 * Returns the key for `useFrozenValue`, and a function that updates the frozen values after an action. During the
 * update, nothing is frozen, so the user sees new values at once. `unfreezeDuring` does the same for any other update.
 */
export function useFreezeKey(
  open: boolean,
  refresh: () => Promise<unknown>,
): {
  freezeKey: string | null
  refreshFrozenValues: () => Promise<void>
  unfreezeDuring: (update: () => Promise<unknown>) => Promise<void>
} {
  const [refreshes, setRefreshes] = useState({ running: 0, finished: 0 })
  const unfreezeDuring = async (update: () => Promise<unknown>) => {
    setRefreshes(({ running, finished }) => ({ running: running + 1, finished }))
    await update()
    setRefreshes(({ running, finished }) => ({ running: running - 1, finished: finished + 1 }))
  }
  return {
    freezeKey: refreshes.running > 0 ? null : `${open} ${refreshes.finished}`,
    refreshFrozenValues: () => unfreezeDuring(refresh),
    unfreezeDuring,
  }
}
