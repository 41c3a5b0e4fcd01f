// Fades in a reply that starts while the reader is watching. Replies that were already there aren't animated.
import { type ReactNode, use, useState } from 'react'
import Animated from '@/platform/motion'
import { motion } from '@/ui/theme/animationTimings'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { readBooleanOrRef, TranscriptOpened } from '../transcriptContexts'

const FADE_IN = {
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: motion.appear,
  animationTimingFunction: 'ease-out',
} as const

export function StreamingSegment({ streaming, children }: { streaming?: boolean; children: ReactNode }) {
  const opened = use(TranscriptOpened)
  const reduceMotion = useReduceMotion()
  // Decided only once: adding or removing the wrapper later would remount the reply.
  const [shouldFadeIn] = useState(() => !!streaming && !reduceMotion && readBooleanOrRef(opened))
  return shouldFadeIn ? <Animated.View style={FADE_IN}>{children}</Animated.View> : children
}
