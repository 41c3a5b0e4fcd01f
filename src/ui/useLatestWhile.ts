import { useState } from 'react'

/** The latest value while `isActive`, and after that the last one of then. */
export function useLatestWhile<Value>(latest: Value, isActive: boolean): Value {
  const [lastValue, setLastValue] = useState(latest)
  if (!isActive || lastValue === latest) return lastValue
  setLastValue(latest)
  return latest
}
