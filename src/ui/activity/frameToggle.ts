// One slow flip-flop drives every idle animation, and stops when nobody can see any of them.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { useAppActive } from './appActive'

const PERIOD_MS = 300

/** True in a subtree that is hidden: looping animations stand still there. */
export const AnimationsPaused = createContext(false)

let phase = false
let timer: ReturnType<typeof setInterval> | undefined
const listeners = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  timer ??= setInterval(() => {
    phase = !phase
    for (const notify of [...listeners]) notify()
  }, PERIOD_MS)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

const standStill = () => () => {}

/** The shared phase while the caller animates and can be seen, else false. */
export function useFrameToggle(animates: boolean): boolean {
  const paused = useContext(AnimationsPaused)
  const visible = useAppActive()
  const runs = animates && visible && !paused
  return useSyncExternalStore(
    runs ? subscribe : standStill,
    () => runs && phase,
    () => false,
  )
}
