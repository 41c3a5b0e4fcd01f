// A small square in the project's color, with the first letter of its name. It pulses while work is running.
import { useEffect } from 'react'

import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from '@/platform/motion'
import { Text } from '@/ui/text/Text'
import { useAppActive } from '../activity/appActive'
import { useShouldAnimate } from '../activity/useShouldAnimate'
import { useReduceMotion } from '../theme/animationTimings'
import { motion, RADIUS_CURVE, useColors, weights } from '../theme/theme'

/** Returns the first letter or digit of the name in upper case, or "#" if there is none. */
export function projectInitial(name: string): string {
  const [first] = name.replace(/^[^\p{L}\p{N}]+/u, '')
  return first?.toLocaleUpperCase() ?? '#'
}

interface ProjectTileProps {
  name: string
  /** If this is empty, the tile has no background. */
  color: string
  /** Default 20. */
  size?: number
  /** Work is running. */
  active?: boolean
}

const HALF_PULSE = { duration: 700, easing: Easing.inOut(Easing.quad) }

export function ProjectTile({ name, color, size = 20, active = false }: ProjectTileProps) {
  const { onColor } = useColors()
  const pulse = usePulse(active)
  const square = { width: size, height: size, borderRadius: size * 0.28, backgroundColor: color || undefined }
  return (
    <Animated.View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[{ alignItems: 'center', justifyContent: 'center', ...RADIUS_CURVE }, square, pulse]}
    >
      <Text
        allowFontScaling={false}
        style={{
          color: onColor,
          fontSize: size * 0.56,
          lineHeight: size * 0.72,
          fontWeight: weights.medium,
          includeFontPadding: false,
        }}
      >
        {projectInitial(name)}
      </Text>
    </Animated.View>
  )
}

function usePulse(active: boolean) {
  const canAnimate = useShouldAnimate()
  const reduced = useReduceMotion()
  const isAppActive = useAppActive()
  const skipsTransition = reduced || !isAppActive
  const isPulsing = active && canAnimate
  const opacity = useSharedValue(1)
  useEffect(() => {
    if (isPulsing) opacity.set(withRepeat(withTiming(0.55, HALF_PULSE), -1, true))
    else opacity.set(skipsTransition ? 1 : withTiming(1, { duration: motion.content }))
    return () => cancelAnimation(opacity)
  }, [isPulsing, skipsTransition, opacity])
  return useAnimatedStyle(() => ({ opacity: opacity.get() }))
}
