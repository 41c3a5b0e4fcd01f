// Whether looping decoration may move: not with reduced motion, in a hidden subtree, behind another app or while
// someone writes.
import { useContext } from 'react'
import { useReduceMotion } from '../theme/animationTimings'
import { AnimationsPaused } from './animationFrameToggle'
import { useAppActive } from './appActive'
import { useHasRecentKeystroke } from './recentKeystroke'

export function useShouldAnimate(): boolean {
  const reduced = useReduceMotion()
  const paused = useContext(AnimationsPaused)
  const visible = useAppActive()
  const isTyping = useHasRecentKeystroke()
  return visible && !reduced && !paused && !isTyping
}
