// A small dot whose ring spreads and fades: the computer is being looked for.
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

const PULSE = { duration: 1400, easing: Easing.out(Easing.quad) }

export function PulsingDot() {
  const { warning } = useColors()
  const moves = useIdleMotion()
  const spread = useSharedValue(0)
  useEffect(() => {
    if (!moves) return
    spread.set(0)
    spread.set(withRepeat(withTiming(1, PULSE), -1))
    return () => cancelAnimation(spread)
  }, [moves, spread])
  const ring = useAnimatedStyle(() => ({
    opacity: 0.5 * (1 - spread.get()),
    transform: [{ scale: 1 + 1.6 * spread.get() }],
  }))
  const dot = {
    position: 'absolute',
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: sizes.dot / 2,
    backgroundColor: warning,
  } as const
  return (
    <View style={{ width: sizes.dot, height: sizes.dot }}>
      {moves && <Animated.View style={[dot, ring]} />}
      <View style={dot} />
    </View>
  )
}
