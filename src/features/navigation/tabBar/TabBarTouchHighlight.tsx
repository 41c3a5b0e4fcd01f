// The lens: a highlight that follows the finger along the tab bar. It grows while it is lifted, and stretches with the
// finger's speed.
import { Platform, StyleSheet } from 'react-native'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { RADIUS_CURVE, themedStyles, useElevation, useScheme, withAlpha } from '@/ui/theme/theme'
import type { TabBarAnimationValues } from './tabBarAnimations'
import {
  type BarGeometry,
  CAPSULE,
  FLOATING_TAB_BAR_HEIGHT,
  LENS_GROW,
  LENS_GROW_HEIGHT,
} from './tabBarGeometry'

export function TabBarTouchHighlight({ motion, geo }: { motion: TabBarAnimationValues; geo: BarGeometry }) {
  const styles = useStyles()
  const { sheet } = useElevation()
  const isDark = useScheme() === 'dark'
  const { lift, lensX, stretch } = motion
  const { slot, left } = geo
  const width = slot + LENS_GROW
  const lensStyle = useAnimatedStyle(() => {
    const up = lift.get()
    const stretched = stretch.get()
    return {
      opacity: up <= 0.02 ? 0 : Math.min(1, 2 * up),
      transform: [
        { translateX: left + lensX.get() - width / 2 },
        { scaleX: ((slot + LENS_GROW * up) * (1 + stretched)) / width },
        { scaleY: ((CAPSULE + LENS_GROW_HEIGHT * up) * (1 - 1.4 * stretched)) / FLOATING_TAB_BAR_HEIGHT },
      ],
    }
  })
  return (
    <Animated.View
      style={[styles.lens, isDark && styles.lit, Platform.OS !== 'android' && sheet, { width }, lensStyle]}
    />
  )
}

const useStyles = themedStyles(colors => ({
  lens: {
    position: 'absolute',
    left: 0,
    top: 0,
    height: FLOATING_TAB_BAR_HEIGHT,
    borderRadius: FLOATING_TAB_BAR_HEIGHT / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
    pointerEvents: 'none',
    ...RADIUS_CURVE,
  },
  /** On a dark bar, the shadow alone doesn't make the lens stand out. */
  lit: { borderColor: withAlpha(colors.ink, 0.2), backgroundColor: colors.surfaceRaised },
}))
