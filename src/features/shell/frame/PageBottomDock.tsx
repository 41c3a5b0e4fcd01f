// Area for controls that float above the bottom of a page, and above the keyboard when it is open.
import type { ReactNode } from 'react'
import { View, type ViewStyle } from 'react-native'
import Animated from '@/platform/motion'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { themedStyles, useColors } from '@/ui/theme/theme'
import { useKeyboardLift, useSessionInsets } from './sessionScreenLayout'

interface PageBottomDockProps {
  height: number
  /** Height of the opaque part, from the bottom. Above it, the page fades out. */
  solid: number
  /** Padding below the controls. */
  bottomPadding: number
  /** Background of the page. */
  background: 'paper' | 'sheet'
  style?: ViewStyle
  children: ReactNode
}

export function PageBottomDock({
  height,
  solid,
  bottomPadding,
  background,
  style,
  children,
}: PageBottomDockProps) {
  const styles = useStyles()
  const colors = useColors()
  const lift = useKeyboardLift(useSessionInsets().keyboardOffset)
  return (
    <Animated.View style={[styles.dock, { height }, lift]}>
      <GradualFade edge="bottom" height={height} solid={solid} color={colors[background]} />
      <View style={[SETTINGS_PAGE_COLUMN_STYLE, styles.controls, { paddingBottom: bottomPadding }, style]}>
        {children}
      </View>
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
