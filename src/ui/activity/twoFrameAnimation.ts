// One shared timer toggles a value for all animations that alternate between two frames, such as blinking avatars. The
// timer stops while none of them is visible.
import { createContext, useContext, useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'
import { useAppActive } from './appActive'

const PERIOD_MS = 300

/** True in a hidden subtree. Looping animations pause there. */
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

/** Returns the shared value while `isAnimating` is true and the caller is visible, otherwise false. */
export function useFrameToggle(isAnimating: boolean): boolean {
  const paused = useContext(AnimationsPaused)
  const isActive = useAppActive()
  const runs = isAnimating && isActive && !paused
  return useSyncExternalStore(
    runs ? listeners.subscribe : neverNotify,
    () => runs && phase,
    () => false,
  )
}
