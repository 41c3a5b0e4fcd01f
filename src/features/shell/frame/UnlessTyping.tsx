// What greets in an empty chat makes room for what is being written.
import type { ReactNode } from 'react'
import { useKeyboardMotion } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { useSessionInsets } from './sessionLayout'

/** Leaves with the rising keyboard, on its frames. */
export function UnlessTyping({ children }: { children: ReactNode }) {
  const { keyboardProgress } = useSessionInsets()
  const keyboard = useKeyboardMotion()
  const progress = keyboardProgress ?? keyboard.progress
  const faded = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }))
  return <Animated.View style={[{ alignSelf: 'stretch' }, faded]}>{children}</Animated.View>
}
