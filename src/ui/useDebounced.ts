// Returns the typed text once the user has stopped typing for a moment. Nobody reads search results for an unfinished
// word.
import { useEffect, useState } from 'react'

/** Returns an empty string until the user has paused for the first time. */
export function useDebounced(text: string, debounceMs: number): string {
  const [settled, setSettled] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), text === '' ? 0 : debounceMs)
    return () => clearTimeout(timer)
  }, [text, debounceMs])
  return settled
}
