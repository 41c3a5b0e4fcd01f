// Returns whether decorative animations may loop. They stop with reduced motion, in a hidden subtree, while the app is
// in the background, and while the user is typing.
import { useContext } from 'react'
import { useReduceMotion } from '../theme/animationTimings'
import { useAppActive } from './appActive'
import { useHasRecentKeystroke } from './recentKeystroke'
import { AnimationsPaused } from './twoFrameAnimation'

export function useShouldAnimate(): boolean {
  const reduced = useReduceMotion()
  const paused = useContext(AnimationsPaused)
  const isActive = useAppActive()
  const isTyping = useHasRecentKeystroke()
  return isActive && !reduced && !paused && !isTyping
}
