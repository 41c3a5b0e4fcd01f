// The one rule for every question whose answer lets something happen: it can be answered once it stood in sight,
// uncovered and untouched, for a moment. A tap that was meant for what was there before is never the answer.
import { useEffect, useState } from 'react'
import { Platform } from 'react-native'
import { useInSight } from './layers'
import { beginAnswers, isHeld, onTouch, stillFor } from './touches'

/** Long enough to notice that something changed, and to hold back a finger that is on its way. */
export const STILL_MS = 600

/** `what` is all that the user reads before answering: another text is another question. */
export function useStoodStill(what: string, ms = STILL_MS): boolean {
  const inSight = useInSight()
  const [seen, setSeen] = useState<string | null>(null)
  useEffect(() => {
    if (!inSight) return
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        if (isHeld()) return
        stopHearing()
        // A phone's touches have a clock of their own, which may be seconds behind.
        if (Platform.OS === 'web') beginAnswers()
        setSeen(what)
      }, stillFor(ms))
    }
    const stopHearing = onTouch(wait)
    wait()
    return () => {
      stopHearing()
      clearTimeout(timer)
      setSeen(null)
    }
  }, [what, ms, inSight])
  return inSight && seen === what
}
