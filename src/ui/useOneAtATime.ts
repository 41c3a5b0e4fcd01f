// For buttons that ask the computer for something: a press that comes while the last one is still on its way, or right
// after it, counts for nothing, and a failure is told in a dialog, or where the caller says.
import { useRef, useState } from 'react'
import { QUICK_MS } from './consent/touches'
import { reportFailure } from './dialogs/dialogQueue'

interface OneAtATime {
  busy: boolean
  /** A text heads the dialog that tells of a failure. */
  run: (onFailure: string | ((failure: unknown) => void), work: () => Promise<unknown>) => Promise<void>
}

export function useOneAtATime(): OneAtATime {
  // The state is drawn too late for the second of two quick presses.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const run: OneAtATime['run'] = async (onFailure, work) => {
    if (running.current) return
    running.current = true
    setBusy(true)
    const pressedAt = performance.now()
    try {
      await work()
    } catch (error) {
      if (typeof onFailure === 'string') reportFailure(onFailure, error)
      else onFailure(error)
    }
    // The answer can be here before what it did: the same button would act again for a double tap.
    const left = pressedAt + QUICK_MS - performance.now()
    if (left > 0) await new Promise(resolve => setTimeout(resolve, left))
    running.current = false
    setBusy(false)
  }
  return { busy, run }
}
