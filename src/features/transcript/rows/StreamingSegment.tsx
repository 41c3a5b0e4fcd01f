// Lets a reply that begins before the reader's eyes come in softly. What was there already stands still.
import { type ReactNode, use, useState } from 'react'
import Animated from '@/platform/motion'
import { motion } from '@/ui/theme/motion'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { hasOpened, TranscriptOpened } from '../contexts'

const FADING_IN = {
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: motion.appear,
  animationTimingFunction: 'ease-out',
} as const

export function StreamingSegment({ streaming, children }: { streaming?: boolean; children: ReactNode }) {
  const opened = use(TranscriptOpened)
  const still = useReduceMotion()
  // Once and for all: a wrapper that came or went later would build the reply anew.
  const [fades] = useState(() => !!streaming && !still && hasOpened(opened))
  return fades ? <Animated.View style={FADING_IN}>{children}</Animated.View> : children
}
