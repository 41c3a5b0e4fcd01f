// Buttons at the end of a page. They stay visible above the keyboard and above scrolling content.
import type { ReactNode } from 'react'
import type { ViewStyle } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import Animated from '@/platform/motion'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { space, useColors } from '@/ui/theme/theme'
import { useKeyboardLift } from './sessionScreenLayout'

/** Space that a page keeps free for the buttons, between a focused field and the keyboard. */
export const PAGE_FOOTER_HEIGHT = 54 + 2 * space.xl

export function PageFooter({ style, children }: { style?: ViewStyle; children: ReactNode }) {
  const { sheet } = useColors()
  const bottomPadding = useSafeAreaInsets().bottom + space.lg
  const lift = useKeyboardLift(bottomPadding - space.md)
  const footerStyle = { paddingTop: space.md, paddingBottom: bottomPadding, backgroundColor: sheet }
  return (
    <Animated.View style={[SETTINGS_PAGE_COLUMN_STYLE, footerStyle, style, lift]}>{children}</Animated.View>
  )
}
