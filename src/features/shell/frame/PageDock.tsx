// What floats over the end of a page, and above the keyboard.
import type { ReactNode } from 'react'
import { View, type ViewStyle } from 'react-native'
import Animated from '@/platform/motion'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { themedStyles, useColors } from '@/ui/theme/theme'
import { useKeyboardLift, useSessionInsets } from './sessionLayout'

interface PageDockProps {
  height: number
  /** How much of it hides the page: above that, the page fades. */
  solid: number
  /** What it keeps free below its controls. */
  below: number
  /** The page's. */
  ground: 'paper' | 'sheet'
  style?: ViewStyle
  children: ReactNode
}

export function PageDock({ height, solid, below, ground, style, children }: PageDockProps) {
  const styles = useStyles()
  const colors = useColors()
  const lift = useKeyboardLift(useSessionInsets().keyboardOffset)
  return (
    <Animated.View style={[styles.dock, { height }, lift]}>
      <GradualFade edge="bottom" height={height} solid={solid} color={colors[ground]} />
      <View style={[PAGE_COLUMN, styles.controls, { paddingBottom: below }, style]}>{children}</View>
    </Animated.View>
  )
}

const useStyles = themedStyles(() => ({
  dock: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
  },
  controls: { pointerEvents: 'box-none' },
}))
