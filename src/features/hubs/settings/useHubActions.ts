// What the user has the computer do with a hub right now. Each thing runs once, however often it is pressed.
import { useRef, useState } from 'react'
import { reportFailure } from '@/ui/dialogs/dialogQueue'

export interface HubActions {
  running: ReadonlySet<string>
  /** A failure is told under this title. */
  run: (action: string, title: string, work: () => Promise<unknown>) => Promise<void>
}

export function useHubActions(): HubActions {
  const [running, setRunning] = useState<ReadonlySet<string>>(new Set())
  // The state is drawn too late for the second of two quick presses.
  const now = useRef(running)
  const change = (next: ReadonlySet<string>) => {
    now.current = next
    setRunning(next)
  }
  return {
    running,
    async run(action, title, work) {
      if (now.current.has(action)) return
      change(new Set([...now.current, action]))
      try {
        await work()
      } catch (failure) {
        reportFailure(title, failure)
      }
      change(new Set([...now.current].filter(each => each !== action)))
    },
  }
}
