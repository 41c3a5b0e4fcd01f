// What is drawn unseen, and then fades in as it rises to its place. Showing it draws nothing again.
import { type ReactNode, type Ref, useImperativeHandle } from 'react'
import Animated, { Easing, ReduceMotion, useAnimatedStyle, useSharedValue, withTiming } from './motion'

export interface FadeInViewHandle {
  show(): void
  hide(): void
}

export interface FadeInViewProps {
  ref?: Ref<FadeInViewHandle>
  children: ReactNode
  testID?: string
  /** In milliseconds; 0 shows it at once. */
  duration: number
  curve: readonly [x1: number, y1: number, x2: number, y2: number]
  /** In points. */
  rise: number
}

export function FadeInView({ ref, children, testID, duration, curve, rise }: FadeInViewProps) {
  const progress = useSharedValue(0)
  useImperativeHandle(ref, () => ({
    show() {
      // Whether motion is reduced has been decided by whoever gave the duration.
      const timing = { duration, easing: Easing.bezier(...curve), reduceMotion: ReduceMotion.Never }
      progress.set(duration > 0 ? withTiming(1, timing) : 1)
    },
    hide: () => progress.set(0),
  }))
  const style = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ translateY: (1 - progress.get()) * rise }],
  }))
  return (
    <Animated.View testID={testID} style={[FILL_STYLE, style]}>
      {children}
    </Animated.View>
  )
}

const FILL_STYLE = { flex: 1 } as const
