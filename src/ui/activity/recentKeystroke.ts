// Whether someone writes right now. Decoration rests meanwhile, so that every frame is the letters' own.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

const TYPING_PAUSE_MS = 800

const listeners = createListeners()
let pauseTimer: ReturnType<typeof setTimeout> | undefined

/** Called with every letter. */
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
