// For buttons that ask the computer for something: a press that comes while the last one is still on its way counts
// for nothing, and a failure is told in a dialog, or where the caller says.
import { useRef, useState } from 'react'
import { type FormatTitle, reportFailure } from './dialogs/dialogQueue'

interface OneAtATime {
  busy: boolean
  /** A text heads the dialog that tells of a failure. */
  run: (onFailure: string | ((failure: unknown) => void), work: () => Promise<unknown>) => Promise<void>
}

interface OneAtATimeOptions {
  minBusyMs?: number
  trackTitle?: () => FormatTitle
}

/**
 * `minBusyMs`: for a button that would act anew each time. The answer can be here before what it did is shown, and a
 * double tap would do it again. Default 0.
 * `trackTitle`, called with the press, heads the dialog with what it is about.
 */
export function useOneAtATime({ minBusyMs = 0, trackTitle }: OneAtATimeOptions = {}): OneAtATime {
  // The state is drawn too late for the second of two quick presses.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const run: OneAtATime['run'] = async (onFailure, work) => {
    if (running.current) return
    running.current = true
    const formatTitle = trackTitle?.()
    setBusy(true)
    try {
      // Counted by a timer: after a standstill of the app the answer comes first, then the tap that waited, then this.
      await Promise.all([work(), new Promise(resolve => setTimeout(resolve, minBusyMs))])
    } catch (error) {
      if (typeof onFailure === 'string') reportFailure(onFailure, error, formatTitle)
      else onFailure(error)
    }
    running.current = false
    setBusy(false)
  }
  return { busy, run }
}
