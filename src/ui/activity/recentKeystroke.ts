// Whether the user typed a moment ago. Decorative animations pause meanwhile, so that typed letters appear without
// delay.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

const TYPING_PAUSE_MS = 800

const listeners = createListeners()
let pauseTimer: ReturnType<typeof setTimeout> | undefined

/** Called for every typed letter. */
export function recordKeystroke(): void {
  const hasStarted = pauseTimer === undefined
  clearTimeout(pauseTimer)
  pauseTimer = setTimeout(() => {
    pauseTimer = undefined
    listeners.notify()
  }, TYPING_PAUSE_MS)
  if (hasStarted) listeners.notify()
}

const hasRecentKeystroke = () => pauseTimer !== undefined

export function useHasRecentKeystroke(): boolean {
  return useSyncExternalStore(listeners.subscribe, hasRecentKeystroke, hasRecentKeystroke)
}
