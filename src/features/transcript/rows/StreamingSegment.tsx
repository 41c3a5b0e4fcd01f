// Lets a reply that begins before the reader's eyes come in softly. What was there already stands still.
import { type ReactNode, use, useState } from 'react'
import Animated from '@/platform/motion'
import { motion } from '@/ui/theme/animationTimings'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { hasTranscriptOpened, TranscriptOpened } from '../contexts'

const FADE_IN = {
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: motion.appear,
  animationTimingFunction: 'ease-out',
} as const

export function StreamingSegment({ streaming, children }: { streaming?: boolean; children: ReactNode }) {
  const opened = use(TranscriptOpened)
  const reduceMotion = useReduceMotion()
  // Once and for all: a wrapper that came or went later would build the reply anew.
  const [shouldFadeIn] = useState(() => !!streaming && !reduceMotion && hasTranscriptOpened(opened))
  return shouldFadeIn ? <Animated.View style={FADE_IN}>{children}</Animated.View> : children
}
