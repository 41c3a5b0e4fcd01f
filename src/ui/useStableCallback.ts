// A function that stays the same for a component's life and always runs what the last drawing gave it.
import { useCallback, useLayoutEffect, useRef } from 'react'

/** Not to be called while drawing. */
export function useStableCallback<Run extends (...args: never[]) => unknown>(callback: Run): Run {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback(((...args) => latest.current(...args)) as Run, [])
}
