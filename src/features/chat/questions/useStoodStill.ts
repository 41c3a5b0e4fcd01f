// A card that takes another's place must not get the tap that was meant for the other one.
import { useEffect, useState } from 'react'

/** Long enough to notice that something changed, and to hold back a finger that is on its way. */
export const STILL_MS = 600

/** True once `what` has been on the screen for a moment. */
export function useStoodStill(what: string): boolean {
  const [seen, setSeen] = useState<string | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setSeen(what), STILL_MS)
    return () => clearTimeout(timer)
  }, [what])
  return seen === what
}
