// What the user has the computer do with a hub right now. Each thing runs once, however often it is pressed.
import { useRef, useState } from 'react'
import { reportFailure } from '@/ui/dialogs/dialogQueue'

export interface HubActionRunner {
  running: ReadonlySet<string>
  /** A failure is told under this title. */
  run: (action: string, title: string, work: () => Promise<unknown>) => Promise<void>
}

export function useHubActionRunner(): HubActionRunner {
  const [running, setRunning] = useState<ReadonlySet<string>>(new Set())
  // The state is drawn too late for the second of two quick presses.
  const runningRef = useRef(running)
  const updateRunning = (next: ReadonlySet<string>) => {
    runningRef.current = next
    setRunning(next)
  }
  return {
    running,
    async run(action, title, work) {
      if (runningRef.current.has(action)) return
      updateRunning(new Set([...runningRef.current, action]))
      try {
        await work()
      } catch (failure) {
        reportFailure(title, failure)
      }
      updateRunning(new Set([...runningRef.current].filter(each => each !== action)))
    },
  }
}
