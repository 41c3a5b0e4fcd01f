// Whether someone writes right now. Decoration rests meanwhile, so that every frame is the letters' own.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

const PAUSE_MS = 800

const listeners = createListeners()
let rests: ReturnType<typeof setTimeout> | undefined

/** Called with every letter. */
export function noteWriting(): void {
  const began = rests === undefined
  clearTimeout(rests)
  rests = setTimeout(() => {
    rests = undefined
    listeners.notify()
  }, PAUSE_MS)
  if (began) listeners.notify()
}

const isWriting = () => rests !== undefined

export function useWriting(): boolean {
  return useSyncExternalStore(listeners.subscribe, isWriting, isWriting)
}
