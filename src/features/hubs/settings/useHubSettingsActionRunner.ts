// Runs the actions in a hub's settings, such as "Restart coordinator". While an action is running, pressing its button
// again has no effect.
import { useRef, useState } from 'react'
import { reportFailure } from '@/ui/dialogs/dialogQueue'

export interface HubSettingsActionRunner {
  running: ReadonlySet<string>
  /** `title` is the title of the error dialog if `work` fails. */
  run: (action: string, title: string, work: () => Promise<unknown>) => Promise<void>
}

export function useHubSettingsActionRunner(): HubSettingsActionRunner {
  const [running, setRunning] = useState<ReadonlySet<string>>(new Set())
  // A ref, because the state would be updated too late for the second of two quick taps.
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
