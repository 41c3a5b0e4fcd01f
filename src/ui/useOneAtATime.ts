// For buttons that send a request to the computer. While the request is running, further presses are ignored. A failure
// is shown in a dialog, or passed to the caller.
import { useRef, useState } from 'react'
import { type FormatTitle, reportFailure } from './dialogs/dialogQueue'

interface SingleRequestRunner {
  busy: boolean
  /** If `onFailure` is a text, it's the title of the dialog that reports a failure. */
  run: (onFailure: string | ((failure: unknown) => void), work: () => Promise<unknown>) => Promise<void>
}

interface SingleRequestOptions {
  minBusyMs?: number
  trackTitle?: () => FormatTitle
}

/**
 * `minBusyMs`: ignores further presses for at least this time. The response can arrive before its result is visible,
 * and a double tap would then repeat the action. Default 0.
 * `trackTitle`: called when the button is pressed. Adds to the title of the dialog what the dialog is about.
 */
export function useOneAtATime({ minBusyMs = 0, trackTitle }: SingleRequestOptions = {}): SingleRequestRunner {
  // Use a ref, because the state would be updated too late for the second of two quick presses.
  const running = useRef(false)
  const [busy, setBusy] = useState(false)
  const run: SingleRequestRunner['run'] = async (onFailure, work) => {
    if (running.current) return
    running.current = true
    const formatTitle = trackTitle?.()
    setBusy(true)
    try {
      // Wait for a timer instead of comparing times. If the app was blocked, the second tap is processed before this
      // timer, and is still ignored.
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
