// Whether looping decoration may move: not with reduced motion, in a hidden subtree or behind another app.
import { useContext } from 'react'
import { useReduceMotion } from '../theme/motion'
import { useAppActive } from './appActive'
import { AnimationsPaused } from './frameToggle'

export function useIdleMotion(): boolean {
  const reduced = useReduceMotion()
  const paused = useContext(AnimationsPaused)
  const visible = useAppActive()
  return visible && !reduced && !paused
}
