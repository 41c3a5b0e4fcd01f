// Whether looping decoration may move: not with reduced motion, in a hidden subtree, behind another app or while
// someone writes.
import { useContext } from 'react'
import { useReduceMotion } from '../theme/motion'
import { useAppActive } from './appActive'
import { AnimationsPaused } from './frameToggle'
import { useWriting } from './writing'

export function useIdleMotion(): boolean {
  const reduced = useReduceMotion()
  const paused = useContext(AnimationsPaused)
  const visible = useAppActive()
  const writing = useWriting()
  return visible && !reduced && !paused && !writing
}
