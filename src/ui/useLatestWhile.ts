import { useState } from 'react'

/** Returns the latest value while `isActive` is true. After that, returns the last value from that time. */
export function useLatestWhile<Value>(latest: Value, isActive: boolean): Value {
  const [lastValue, setLastValue] = useState(latest)
  if (!isActive || lastValue === latest) return lastValue
  setLastValue(latest)
  return latest
}
