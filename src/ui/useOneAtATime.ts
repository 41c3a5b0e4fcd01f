// For buttons that ask the computer for something: a press that comes while the last one is still on its way counts
// for nothing, and a failure is told in a dialog.
import { useRef, useState } from 'react'
import { reportFailure } from './dialogs/dialogQueue'

export interface OneAtATime {
  busy: boolean
  /** `failureTitle` heads the dialog. */
  run: (failureTitle: string, work: () => Promise<unknown>) => Promise<void>
}

export function useOneAtATime(): OneAtATime {
  // The state is drawn too late for the second of two quick presses.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const run = async (failureTitle: string, work: () => Promise<unknown>) => {
    if (running.current) return
    running.current = true
    setBusy(true)
    try {
      await work()
    } catch (error) {
      reportFailure(failureTitle, error)
    }
    running.current = false
    setBusy(false)
  }
  return { busy, run }
}
