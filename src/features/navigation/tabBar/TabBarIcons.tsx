// Icons of the tab bar and its menu. An icon grows while it is covered by the lens, the highlight that follows the
// finger.
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { View } from 'react-native'
import { type Place, tabIcon } from '@/features/shell/places/navigationDestinations'
import { useT } from '@/i18n'
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from '@/platform/motion'
import { type AccessibilityValueProps, useAccessibilityValue } from '@/ui/accessibilityValue'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import { sizes, themedStyles, useColors } from '@/ui/theme/theme'
import { MORE_ICON_SPRING, type TabBarAnimationValues } from './tabBarAnimations'
import { LENS_GROW } from './tabBarGeometry'

const MAGNIFICATION = 0.15
/**
 * Icons grow gradually as the lens (the highlight that follows the finger) moves over them. This is the distance, in
 * points, over which they reach their full size.
 */
const MAGNIFICATION_FADE_WIDTH = 28

interface TabIconMagnifierProps {
  motion: TabBarAnimationValues
  /** Horizontal center of the icon's slot. */
  center: number
  slotWidth: number
  children: ReactNode
}

export function TabIconMagnifier({ motion, center, slotWidth, children }: TabIconMagnifierProps) {
  const { lift, stretch, lensX } = motion
  const scaleStyle = useAnimatedStyle(() => {
    const up = lift.get()
    if (up <= 0) return { transform: [{ scale: 1 }] }
    const half = ((slotWidth + LENS_GROW * up) * (1 + stretch.get())) / 2
    const coverage =
      (half + MAGNIFICATION_FADE_WIDTH / 2 - Math.abs(lensX.get() - center)) / MAGNIFICATION_FADE_WIDTH
    return { transform: [{ scale: 1 + MAGNIFICATION * up * Math.min(1, Math.max(0, coverage)) }] }
  })
  return <Animated.View style={scaleStyle}>{children}</Animated.View>
}

/** Accessibility props for a tab whose dot shows that something needs the user. */
export function useAttentionDotAccessibility(hasDot: boolean): AccessibilityValueProps {
  const t = useT()
  return useAccessibilityValue(hasDot ? t('Needs you') : undefined)
}

interface IconWithAttentionDotProps {
  dot: boolean
  dotAccessibility: AccessibilityValueProps
  children: ReactNode
}

/** Shows a dot on the icon if something needs the user. */
export function IconWithAttentionDot({ children, dot, dotAccessibility }: IconWithAttentionDotProps) {
  const t = useT()
  const styles = useStyles()
  if (!dot) return children
  return (
    <View>
      {children}
      <View {...dotAccessibility.valueProps} aria-label={t('Needs you')} style={styles.dot} />
    </View>
  )
}

/** Icon of the "More" slot. If the current page belongs to the menu, shows that page's icon as well. */
export function MoreIcon({ page, color }: { page: Place | undefined; color: string }) {
  const styles = useStyles()
  const reduceMotion = useReduceMotion()
  const scale = useSharedValue(1)
  const id = page?.id
  const shownId = useRef(id)
  useLayoutEffect(() => {
    if (shownId.current === id) return
    shownId.current = id
    if (reduceMotion) return
    scale.set(0)
    scale.set(withSpring(1, MORE_ICON_SPRING))
  }, [id, reduceMotion, scale])
  const scaleStyle = useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] }))
  return (
    <Animated.View style={[styles.more, scaleStyle]}>
      {page && <Icon name={page.icon} size={sizes.iconLg} color={color} />}
      <View style={page && styles.faint}>
        <Icon name={MORE_ICON} size={page ? sizes.iconSm : sizes.icon} color={color} />
      </View>
    </Animated.View>
  )
}

const MORE_ICON: IconName = 'chevronUpDown'

export function TabIcon({ tab, color }: { tab: Parameters<typeof tabIcon>[0]; color?: string }) {
  const { ink } = useColors()
  return <Icon name={tabIcon(tab)} size={sizes.iconLg} color={color ?? ink} />
}

const useStyles = themedStyles(colors => ({
  dot: {
    position: 'absolute',
    top: -2,
    right: -4,
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: sizes.dot / 2,
    borderWidth: 1.5,
    borderColor: colors.popoverSolid,
    backgroundColor: colors.accent,
  },
  more: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  faint: { opacity: 0.55 },
}))
