// What greets in an empty chat makes room for what is being written.
import type { ReactNode } from 'react'
import { useKeyboardAnimation } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { useSessionInsets } from './sessionLayout'

/** Leaves with the rising keyboard, on its frames. */
export function HiddenWhileTyping({ children }: { children: ReactNode }) {
  const { keyboardProgress } = useSessionInsets()
  const keyboard = useKeyboardAnimation()
  const progress = keyboardProgress ?? keyboard.progress
  const fadeStyle = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }))
  return <Animated.View style={[{ alignSelf: 'stretch' }, fadeStyle]}>{children}</Animated.View>
}
