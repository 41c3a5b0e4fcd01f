// Four dots that chase one another: the agent works.
import { View } from 'react-native'
import Animated from '@/platform/motion'
import { useIdleMotion } from '@/ui/activity/idleMotion'
import { useColors } from '@/ui/theme/theme'

const SIDE = 14
const DOT = 3
const EDGE = 1
const MIDDLE = (SIDE - DOT) / 2

/** Clockwise from the top, each fainter than the one before. */
const DOTS = [
  { top: EDGE, left: MIDDLE, opacity: 1 },
  { top: MIDDLE, right: EDGE, opacity: 0.78 },
  { bottom: EDGE, left: MIDDLE, opacity: 0.56 },
  { top: MIDDLE, left: EDGE, opacity: 0.36 },
]

const TURNING = {
  animationName: { from: { transform: [{ rotate: '0deg' }] }, to: { transform: [{ rotate: '360deg' }] } },
  animationDuration: 1200,
  animationIterationCount: 'infinite',
  animationTimingFunction: 'linear',
} as const

export function OrbitalDotsSpinner() {
  const turns = useIdleMotion()
  const { inkSecondary } = useColors()
  return (
    <Animated.View
      testID="orbital-spinner"
      aria-hidden
      style={[{ width: SIDE, height: SIDE }, turns && TURNING]}
    >
      {DOTS.map(place => (
        <View
          key={place.opacity}
          style={{
            position: 'absolute',
            width: DOT,
            height: DOT,
            borderRadius: DOT / 2,
            backgroundColor: inkSecondary,
            ...place,
          }}
        />
      ))}
    </Animated.View>
  )
}
