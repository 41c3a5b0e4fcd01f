import { useState } from 'react'

/**
 * What stood there when the user began to decide on it, until `since` is another one. What changes meanwhile is something
 * else to decide on. While that is null, what stands there now counts.
 */
export function useAsShown<Value>(value: Value | null, since: string | null): Value | null {
  const [held, hold] = useState({ value, since })
  const isSame = held.since === since
  if (isSame && since === null) return value
  if (isSame && held.value !== null) return held.value
  if (!isSame || value !== null) hold({ value, since })
  return value
}
