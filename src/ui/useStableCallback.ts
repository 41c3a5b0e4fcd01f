// Returns a function that stays the same for the life of a component, and always calls the function from the latest
// render.
import { useCallback, useLayoutEffect, useRef } from 'react'

/** Don't call the returned function during a render. */
export function useStableCallback<Run extends (...args: never[]) => unknown>(callback: Run): Run {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback(((...args) => latest.current(...args)) as Run, [])
}
