// A small dot with a ring that expands and fades, to show that something is in progress.
import { View } from 'react-native'
import Animated from '@/platform/motion'
import { sizes, useColors } from '../theme/theme'
import { useShouldAnimate } from './useShouldAnimate'

// The platform runs this animation by itself. If a script moved the dot, a browser would have to draw the whole page
// again for every frame.
const PULSE_TIMING = {
  animationDuration: 1400,
  animationTimingFunction: 'ease-out',
  animationIterationCount: 'infinite',
} as const
const RING_ANIMATION = {
  ...PULSE_TIMING,
  animationName: {
    from: { opacity: 0.6, transform: [{ scale: 1 }] },
    to: { opacity: 0, transform: [{ scale: 2.6 }] },
  },
} as const
const DOT_ANIMATION = {
  ...PULSE_TIMING,
  animationName: { from: { opacity: 1 }, '50%': { opacity: 0.55 }, to: { opacity: 1 } },
} as const
const STILL_STYLE = { opacity: 0.85 }

/** Default color: the palette's `danger`. */
export function PulsingDot({ color }: { color?: string }) {
  const { danger } = useColors()
  const isAnimated = useShouldAnimate()
  const dot = {
    position: 'absolute',
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: sizes.dot / 2,
    backgroundColor: color ?? danger,
  } as const
  return (
    <View style={{ width: sizes.dot, height: sizes.dot }}>
      {isAnimated && <Animated.View style={[dot, RING_ANIMATION]} />}
      <Animated.View style={[dot, isAnimated ? DOT_ANIMATION : STILL_STYLE]} />
    </View>
  )
}
