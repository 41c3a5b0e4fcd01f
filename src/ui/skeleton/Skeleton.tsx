// Pulsing placeholder shapes, shown until the computer's first response arrives.
import { type ReactNode, useEffect } from 'react'
import { type DimensionValue, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from '@/platform/motion'
import { useShouldAnimate } from '../activity/useShouldAnimate'
import { RADIUS_CURVE, radii, space, themedStyles } from '../theme/theme'

/**
 * One direction only, so a full pulse there and back takes 2400 ms.
 */
const HALF_PULSE = { duration: 1200, easing: Easing.inOut(Easing.ease) }
/**
 * Used while nothing animates. It lies between the 0.55 and 1 of the pulse.
 */
const STILL_OPACITY = 0.72

interface CommonProps {
  /** Overrides the other styles. */
  style?: StyleProp<ViewStyle>
  testID?: string
}

interface SkeletonProps extends CommonProps {
  /** Default "100%". */
  width?: DimensionValue
  /** Default 14. */
  height?: number
  radius?: number
  /**
   * Takes precedence over radius. The shape is round only if width and height are equal, so pass
   * both.
   */
  circle?: boolean
}

export function Skeleton({
  width = '100%',
  height = 14,
  radius = radii.row,
  circle = false,
  style,
  testID,
}: SkeletonProps) {
  const styles = useStyles()
  const isAnimated = useShouldAnimate()
  const pulse = useSharedValue(0)

  // The last argument of withRepeat reverses every second run, so the value goes from 0 to 1 and
  // back instead of jumping. When animation is turned off, the cleanup stops the pulse and resets
  // it, so the next one begins at 0.
  useEffect(() => {
    if (!isAnimated) return
    pulse.set(withRepeat(withTiming(1, HALF_PULSE), -1, true))
    return () => {
      cancelAnimation(pulse)
      pulse.set(0)
    }
  }, [isAnimated, pulse])

  const pulseStyle = useAnimatedStyle(() => ({
    opacity: isAnimated ? 0.55 + 0.45 * pulse.get() : STILL_OPACITY,
  }))
  return (
    <Animated.View
      aria-hidden
      testID={testID}
      style={[styles.block, { width, height, borderRadius: circle ? radii.pill : radius }, pulseStyle, style]}
    />
  )
}

interface SkeletonTextProps extends CommonProps {
  /** Default 2, minimum 1. */
  lines?: number
  /** Default 14. */
  lineHeight?: number
  gap?: number
  /** Default "64%". A single line always has the full width. */
  lastLineWidth?: DimensionValue
}

export function SkeletonText({
  lines = 2,
  lineHeight = 14,
  gap = space.md,
  lastLineWidth = '64%',
  style,
  testID,
}: SkeletonTextProps) {
  // Zero and negative numbers become 1. With 3 lines, those at index 0 and 1 have the full width
  // and index 2 gets lastLineWidth. With 1 line, the check for count > 1 below keeps it at full
  // width.
  const count = Math.max(1, lines)
  return (
    <View testID={testID} style={[{ width: '100%', gap }, style]}>
      {Array.from({ length: count }, (_, line) => (
        <Skeleton
          // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever added at the end
          key={line}
          height={lineHeight}
          radius={radii.inline}
          width={count > 1 && line === count - 1 ? lastLineWidth : '100%'}
        />
      ))}
    </View>
  )
}

interface SkeletonCardProps extends CommonProps {
  lines?: number
  hasAvatar?: boolean
  /** Default 40. */
  avatarSize?: number
  radius?: number
  /** Custom placeholders, which replace the avatar and the lines. */
  children?: ReactNode
}

export function SkeletonCard({
  lines = 2,
  hasAvatar = false,
  avatarSize = 40,
  radius = radii.cardGroup,
  children,
  style,
  testID,
}: SkeletonCardProps) {
  const styles = useStyles()
  // Only null or undefined children bring up the avatar and the lines. An empty array or false
  // leaves the card empty.
  return (
    <View testID={testID} style={[styles.card, { borderRadius: radius }, style]}>
      {children ?? (
        <View style={styles.row}>
          {hasAvatar && <Skeleton circle width={avatarSize} height={avatarSize} />}
          <SkeletonText lines={lines} style={styles.text} />
        </View>
      )}
    </View>
  )
}

/**
 * The auto width in text replaces the 100% that SkeletonText sets, because its style prop is
 * applied last. Together with flex 1, the lines take the space left beside the avatar.
 */
const useStyles = themedStyles(colors => ({
  block: { ...RADIUS_CURVE, backgroundColor: colors.fillSecondary },
  card: {
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg + 2,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  text: { flex: 1, width: 'auto' },
}))
