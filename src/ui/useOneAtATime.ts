// For buttons that ask the computer for something: a press that comes while the last one is still on its way counts
// for nothing, and a failure is told in a dialog, or where the caller says.
import { useRef, useState } from 'react'
import { reportFailure, type Titled } from './dialogs/dialogQueue'

interface OneAtATime {
  busy: boolean
  /** A text heads the dialog that tells of a failure. */
  run: (onFailure: string | ((failure: unknown) => void), work: () => Promise<unknown>) => Promise<void>
}

interface OneAtATimeOptions {
  atLeastMs?: number
  about?: () => Titled
}

/**
 * `atLeastMs`: for a button that would act anew each time. The answer can be here before what it did is shown, and a
 * double tap would do it again. Default 0.
 * `about`, called with the press, heads the dialog with what it is about.
 */
export function useOneAtATime({ atLeastMs = 0, about }: OneAtATimeOptions = {}): OneAtATime {
  // The state is drawn too late for the second of two quick presses.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const run: OneAtATime['run'] = async (onFailure, work) => {
    if (running.current) return
    running.current = true
    const titled = about?.()
    setBusy(true)
    try {
      // Counted by a timer: after a standstill of the app the answer comes first, then the tap that waited, then this.
      await Promise.all([work(), new Promise(resolve => setTimeout(resolve, atLeastMs))])
    } catch (error) {
      if (typeof onFailure === 'string') reportFailure(onFailure, error, titled)
      else onFailure(error)
    }
    running.current = false
    setBusy(false)
  }
  return { busy, run }
}
