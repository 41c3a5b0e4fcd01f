import { useState } from 'react'

/** The latest value while `isCurrent`, and after that the last one of then. */
export function useHeld<Value>(latest: Value, isCurrent: boolean): Value {
  const [held, setHeld] = useState(latest)
  if (!isCurrent || held === latest) return held
  setHeld(latest)
  return latest
}
