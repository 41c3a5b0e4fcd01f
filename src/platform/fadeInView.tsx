// Renders its content invisibly. `show` fades it in and moves it up to its final position, without rendering it again.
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
  /** With 0, the content appears without an animation. */
  durationMs: number
  curve: readonly [x1: number, y1: number, x2: number, y2: number]
  /** How far the content moves up. */
  risePx: number
}

export function FadeInView({ ref, children, testID, durationMs, curve, risePx }: FadeInViewProps) {
  const progress = useSharedValue(0)
  useImperativeHandle(ref, () => ({
    show() {
      // Ignore the system's setting for reduced motion here, because `durationMs` already takes it into account.
      const timing = {
        duration: durationMs,
        easing: Easing.bezier(...curve),
        reduceMotion: ReduceMotion.Never,
      }
      progress.set(durationMs > 0 ? withTiming(1, timing) : 1)
    },
    hide: () => progress.set(0),
  }))
  const style = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ translateY: (1 - progress.get()) * risePx }],
  }))
  return (
    <Animated.View testID={testID} style={[FILL_STYLE, style]}>
      {children}
    </Animated.View>
  )
}

const FILL_STYLE = { flex: 1 } as const
