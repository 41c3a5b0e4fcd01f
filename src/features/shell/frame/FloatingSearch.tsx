// The search field that floats over the end of a page, and above the keyboard.
import { StyleSheet, View } from 'react-native'
import Animated from '@/platform/motion'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { SearchField } from '@/ui/search/SearchField'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useKeyboardLift, useSessionInsets } from './sessionLayout'

/** What it covers of the page: the last row must be able to scroll clear of it. */
export const SEARCH_BAND = sizes.touch + 2 * space.md
const FADE = 12

interface FloatingSearchProps {
  value: string
  onChangeText: (text: string) => void
  /** What can be looked for; it is also what screen readers call the field. */
  placeholder: string
  /** The page's ground. Default "paper". */
  ground?: 'paper' | 'sheet'
}

export function FloatingSearch({ value, onChangeText, placeholder, ground = 'paper' }: FloatingSearchProps) {
  const styles = useStyles()
  const colors = useColors()
  const { dockBottom, keyboardOffset } = useSessionInsets()
  const lift = useKeyboardLift(keyboardOffset)
  const solid = dockBottom + SEARCH_BAND
  return (
    <Animated.View style={[styles.band, { height: solid + FADE }, lift]}>
      <GradualFade edge="bottom" height={solid + FADE} solid={solid} color={colors[ground]} />
      <View style={[PAGE_COLUMN, { paddingBottom: dockBottom + space.md, pointerEvents: 'box-none' }]}>
        <SearchField
          value={value}
          onChangeText={onChangeText}
          placeholder={placeholder}
          label={placeholder}
          style={styles.field}
        />
      </View>
    </Animated.View>
  )
}

const useStyles = themedStyles(colors => ({
  band: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
  },
  field: {
    minHeight: sizes.touch,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.surface,
  },
}))
