// The glass under the finger: it rises out of the capsule, grows as it is lifted and stretches with the finger's speed.
import { Platform, StyleSheet } from 'react-native'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { RADIUS_CURVE, themedStyles, useElevation, useScheme, withAlpha } from '@/ui/theme/theme'
import { BAR, type BarGeometry, CAPSULE, LENS_GROW, LENS_GROW_HEIGHT } from './barGeometry'
import type { BarMotion } from './barMotion'

export function Lens({ motion, geo }: { motion: BarMotion; geo: BarGeometry }) {
  const styles = useStyles()
  const { sheet } = useElevation()
  const isDark = useScheme() === 'dark'
  const { lift, lensX, stretch } = motion
  const { slot, left } = geo
  // Layout uses the width of the fully lifted lens. Lift and stretch only scale it, so no frame
  // needs a new layout.
  const width = slot + LENS_GROW
  // Scaling keeps the center in place, so the shift puts the center at `left + lensX`. At lift 0
  // the lens measures `slot` by `CAPSULE`; it is hidden up to lift 0.02 and opaque from 0.5. A
  // stretch of 0.1 makes it 10% wider and 14% lower.
  const look = useAnimatedStyle(() => {
    const up = lift.get()
    const longer = stretch.get()
    return {
      opacity: up <= 0.02 ? 0 : Math.min(1, 2 * up),
      transform: [
        { translateX: left + lensX.get() - width / 2 },
        { scaleX: ((slot + LENS_GROW * up) * (1 + longer)) / width },
        { scaleY: ((CAPSULE + LENS_GROW_HEIGHT * up) * (1 - 1.4 * longer)) / BAR },
      ],
    }
  })
  // `look` is fresh on each frame, while the other styles change only on render. `lit` must follow
  // `lens` to replace its colors.
  return (
    <Animated.View
      style={[styles.lens, isDark && styles.lit, Platform.OS !== 'android' && sheet, { width }, look]}
    />
  )
}

const useStyles = themedStyles(colors => ({
  lens: {
    position: 'absolute',
    left: 0,
    top: 0,
    height: BAR,
    borderRadius: BAR / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
    pointerEvents: 'none',
    ...RADIUS_CURVE,
  },
  /** A shadow alone doesn't lift it off a dark bar. */
  lit: { borderColor: withAlpha(colors.ink, 0.2), backgroundColor: colors.surfaceRaised },
}))
