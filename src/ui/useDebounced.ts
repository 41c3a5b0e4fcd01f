// What is typed, once it has stood still for a moment: nobody reads the hits of a word that is still being written.
import { useEffect, useState } from 'react'

/** Empty until then. */
export function useDebounced(text: string, debounceMs: number): string {
  const [settled, setSettled] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), text === '' ? 0 : debounceMs)
    return () => clearTimeout(timer)
  }, [text, debounceMs])
  return settled
}
