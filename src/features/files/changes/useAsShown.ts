import { useState } from 'react'

/**
 * What stood there when the user began to decide on it, until `since` is another one. What changes meanwhile is something
 * else to decide on.
 */
export function useAsShown<Value>(value: Value | null, since: string): Value | null {
  const [held, hold] = useState({ value, since })
  if (held.since === since && held.value !== null) return held.value
  if (held.since !== since || value !== null) hold({ value, since })
  return value
}
