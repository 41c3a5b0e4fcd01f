// The buttons that a page ends with. They stay in reach above the keyboard, over what scrolls.
import type { ReactNode } from 'react'
import type { ViewStyle } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import Animated from '@/platform/motion'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { space, useColors } from '@/ui/theme/theme'
import { useKeyboardLift } from './sessionLayout'

/** What a page keeps free for them between a field and the keyboard. */
export const FOOT_ROOM = 54 + 2 * space.xl

export function PageFoot({ style, children }: { style?: ViewStyle; children: ReactNode }) {
  const { sheet } = useColors()
  const below = useSafeAreaInsets().bottom + space.lg
  const lift = useKeyboardLift(below - space.md)
  const place = { paddingTop: space.md, paddingBottom: below, backgroundColor: sheet }
  return <Animated.View style={[PAGE_COLUMN, place, style, lift]}>{children}</Animated.View>
}
