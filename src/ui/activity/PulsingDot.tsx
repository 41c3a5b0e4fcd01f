// A small dot whose ring swells and fades: something is under way.
import { useEffect } from 'react'
import { View } from 'react-native'
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated'
import { sizes, useColors } from '../theme/theme'
import { useIdleMotion } from './idleMotion'

const PULSE = { duration: 1400, easing: Easing.out(Easing.cubic) }

/** The palette's danger unless another colour is given. */
export function PulsingDot({ color }: { color?: string }) {
  const { danger } = useColors()
  const moves = useIdleMotion()
  const progress = useSharedValue(0)
  useEffect(() => {
    if (!moves) return
    progress.set(withRepeat(withTiming(1, PULSE), -1))
    return () => {
      cancelAnimation(progress)
      progress.set(0)
    }
  }, [moves, progress])
  const ring = useAnimatedStyle(() => ({
    opacity: moves ? 0.6 * (1 - progress.get()) : 0,
    transform: [{ scale: 1 + 1.6 * progress.get() }],
  }))
  const core = useAnimatedStyle(() => ({
    opacity: moves ? 0.55 + 0.45 * Math.abs(Math.cos(progress.get() * Math.PI)) : 0.85,
  }))
  const dot = {
    position: 'absolute',
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: sizes.dot / 2,
    backgroundColor: color ?? danger,
  } as const
  return (
    <View style={{ width: sizes.dot, height: sizes.dot }}>
      <Animated.View style={[dot, ring]} />
      <Animated.View style={[dot, core]} />
    </View>
  )
}
