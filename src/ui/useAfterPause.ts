// What is typed, once it has stood still for a moment: nobody reads the hits of a word that is still being written.
import { useEffect, useState } from 'react'

/** Empty until then. */
export function useAfterPause(typed: string, pauseMs: number): string {
  const [settled, setSettled] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setSettled(typed), typed === '' ? 0 : pauseMs)
    return () => clearTimeout(timer)
  }, [typed, pauseMs])
  return settled
}
