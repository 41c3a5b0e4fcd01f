// Four rotating dots, shown while an agent is working.
import { View } from 'react-native'
import Animated from '@/platform/motion'
import { useShouldAnimate } from '@/ui/activity/useShouldAnimate'
import { useColors } from '@/ui/theme/theme'

/**
 * Both sizes are in layout units, and the positions below are worked out from them, so a change of
 * size needs no other edit.
 */
const SIZE = 14
const DOT_SIZE = 3
const EDGE = 1
/**
 * Offset that centres a dot on an axis: (14 - 3) / 2 = 5.5.
 */
const MIDDLE = (SIZE - DOT_SIZE) / 2

/** Clockwise from the top. Each dot is fainter than the previous one. */
const DOTS = [
  { top: EDGE, left: MIDDLE, opacity: 1 },
  { top: MIDDLE, right: EDGE, opacity: 0.78 },
  { bottom: EDGE, left: MIDDLE, opacity: 0.56 },
  { top: MIDDLE, left: EDGE, opacity: 0.36 },
]

/**
 * The first and last angles look the same and the timing is linear, so the loop has no visible
 * jump or pause between rotations.
 */
const ROTATION = {
  animationName: { from: { transform: [{ rotate: '0deg' }] }, to: { transform: [{ rotate: '360deg' }] } },
  animationDuration: 1200,
  animationIterationCount: 'infinite',
  animationTimingFunction: 'linear',
} as const

/**
 * The rotation style is added only while `useShouldAnimate` allows it; otherwise the dots stand
 * still. Dots are keyed by opacity, so the values in `DOTS` must stay distinct.
 */
export function OrbitalDotsSpinner() {
  const shouldAnimate = useShouldAnimate()
  const { inkSecondary } = useColors()
  return (
    <Animated.View
      testID="orbital-spinner"
      aria-hidden
      style={[{ width: SIZE, height: SIZE }, shouldAnimate && ROTATION]}
    >
      {DOTS.map(dot => (
        <View
          key={dot.opacity}
          style={{
            position: 'absolute',
            width: DOT_SIZE,
            height: DOT_SIZE,
            borderRadius: DOT_SIZE / 2,
            backgroundColor: inkSecondary,
            ...dot,
          }}
        />
      ))}
    </Animated.View>
  )
}
