// What is drawn unseen, and then fades in as it rises to its place. Showing it draws nothing again.
import { type ReactNode, type Ref, useImperativeHandle } from 'react'
import Animated, { Easing, ReduceMotion, useAnimatedStyle, useSharedValue, withTiming } from './motion'

export interface AppearingHandle {
  show(): void
  hide(): void
}

export interface AppearingProps {
  ref?: Ref<AppearingHandle>
  children: ReactNode
  testID?: string
  /** In milliseconds; 0 shows it at once. */
  duration: number
  curve: readonly [x1: number, y1: number, x2: number, y2: number]
  /** In points. */
  rise: number
}

export function Appearing({ ref, children, testID, duration, curve, rise }: AppearingProps) {
  const shown = useSharedValue(0)
  useImperativeHandle(ref, () => ({
    show() {
      // Whether motion is reduced has been decided by whoever gave the duration.
      const timing = { duration, easing: Easing.bezier(...curve), reduceMotion: ReduceMotion.Never }
      shown.set(duration > 0 ? withTiming(1, timing) : 1)
    },
    hide: () => shown.set(0),
  }))
  const style = useAnimatedStyle(() => ({
    opacity: shown.get(),
    transform: [{ translateY: (1 - shown.get()) * rise }],
  }))
  return (
    <Animated.View testID={testID} style={[FILLING, style]}>
      {children}
    </Animated.View>
  )
}

const FILLING = { flex: 1 } as const
