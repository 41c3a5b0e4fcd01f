// Hides the greeting of an empty chat while the user types. The greeting fades out together with the rising keyboard.
import type { ReactNode } from 'react'
import { useKeyboardAnimation } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { useSessionInsets } from './sessionScreenLayout'

export function HiddenWhileTyping({ children }: { children: ReactNode }) {
  const { keyboardProgress } = useSessionInsets()
  const keyboard = useKeyboardAnimation()
  const progress = keyboardProgress ?? keyboard.progress
  const fadeStyle = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }))
  return <Animated.View style={[{ alignSelf: 'stretch' }, fadeStyle]}>{children}</Animated.View>
}
