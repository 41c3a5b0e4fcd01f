// A rounded, slightly translucent surface for small controls that float above the content.
import { type ReactNode, useState } from 'react'
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { haptics as vibration } from '../haptics'
import { useReduceMotion } from '../theme/animationTimings'
import { motion, RADIUS_CURVE, radii, themedStyles, useColors, useScheme } from '../theme/theme'

interface LiquidViewProps {
  children?: ReactNode
  /** If this is set, the surface is a button. */
  onPress?: () => void
  onPressIn?: () => void
  accessibilityLabel?: string
  /** Scale while the surface is pressed, at least 0.985. Default 1. */
  pressedScale?: number
  /** Vibrates briefly when the surface is touched. */
  haptics?: boolean
  /** Default: fully rounded ends. */
  borderRadius?: number
  /** If false, the children are in a column. */
  row?: boolean
  /** Replaces the background color. */
  tintColor?: string
  disabled?: boolean
  /** For the outer view: size, position and margins. */
  style?: StyleProp<ViewStyle>
  /** For the surface itself: padding and size. The background and border in this style are ignored. */
  innerStyle?: StyleProp<ViewStyle>
  /** Makes the surface as large as the outer view. */
  fill?: boolean
}

const PRESS_TIMING = { duration: motion.press, easing: Easing.linear }
const HIT_SLOP = 4

/** Limits how much a pressed surface shrinks, so that its text stays sharp. Surfaces never grow. */
export function clampPressedScale(scale: number | undefined): number {
  return scale !== undefined && scale < 1 ? Math.max(scale, motion.cardPressScale) : 1
}

export function LiquidView(props: LiquidViewProps) {
  if (props.onPress) return <GlassButton {...props} />
  return (
    <View style={props.style}>
      <Surface {...props} />
    </View>
  )
}

function GlassButton(props: LiquidViewProps) {
  const { onPress, onPressIn, accessibilityLabel, haptics, disabled = false, style } = props
  const [pressed, setPressed] = useState(false)
  const [hovered, setHovered] = useState(false)
  const reduceMotion = useReduceMotion()
  const scale = useSharedValue(1)
  const pressedScale = reduceMotion ? 1 : clampPressedScale(props.pressedScale)
  const shrink = useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] }))
  const animateTo = (target: number) => {
    if (pressedScale !== 1) scale.set(withTiming(target, PRESS_TIMING))
  }
  return (
    <Pressable
      role="button"
      aria-label={accessibilityLabel}
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={HIT_SLOP}
      onHoverIn={() => setHovered(true)}
      onHoverOut={() => setHovered(false)}
      onPress={onPress}
      onPressIn={() => {
        setPressed(true)
        onPressIn?.()
        animateTo(pressedScale)
        if (haptics) vibration.selection()
      }}
      onPressOut={() => {
        setPressed(false)
        animateTo(1)
      }}
      // Makes the keyboard's focus ring as round as the surface.
      style={{ borderRadius: props.borderRadius ?? radii.pill }}
    >
      <Animated.View style={[shrink, style]}>
        <Surface {...props} isHighlighted={(pressed || hovered) && !disabled} />
      </Animated.View>
    </Pressable>
  )
}

function Surface({
  children,
  borderRadius = radii.pill,
  row = true,
  fill = false,
  tintColor,
  innerStyle,
  isHighlighted = false,
}: LiquidViewProps & { isHighlighted?: boolean }) {
  const styles = useStyles()
  const { popover, hairline } = useColors()
  const border = useScheme() === 'dark' ? DARK_BORDER : hairline
  const shape: ViewStyle = { borderRadius, flexDirection: row ? 'row' : 'column', ...(fill && { flex: 1 }) }
  return (
    <View
      style={[
        styles.surface,
        shape,
        innerStyle,
        { borderWidth: 1, borderColor: border, backgroundColor: tintColor ?? popover },
      ]}
    >
      {children}
      {isHighlighted && <View style={styles.lit} />}
    </View>
  )
}

const DARK_BORDER = 'rgba(255, 255, 255, 0.1)'

const useStyles = themedStyles(colors => ({
  surface: { ...RADIUS_CURVE, alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  lit: { ...StyleSheet.absoluteFill, backgroundColor: colors.fillHover, pointerEvents: 'none' },
}))
