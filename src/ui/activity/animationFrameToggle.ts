// One slow flip-flop drives every idle animation, and stops when nobody can see any of them.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'
import { useAppActive } from './appActive'

const PERIOD_MS = 300

/** True in a subtree that is hidden: looping animations stand still there. */
export const AnimationsPaused = createContext(false)

let phase = false
const listeners = createListeners(() => {
  const timer = setInterval(() => {
    phase = !phase
    listeners.notify()
  }, PERIOD_MS)
  return () => clearInterval(timer)
})

const neverNotify = () => () => {}

/** The shared phase while the caller animates and can be seen, else false. */
export function useFrameToggle(isAnimating: boolean): boolean {
  const paused = useContext(AnimationsPaused)
  const visible = useAppActive()
  const runs = isAnimating && visible && !paused
  return useSyncExternalStore(
    runs ? listeners.subscribe : neverNotify,
    () => runs && phase,
    () => false,
  )
}
