// A short option in a row of several. Its colors are inverted when it's selected.
import { Pressable } from 'react-native'
import { haptics } from '@/ui/haptics'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

interface ChipProps {
  label: string
  /** For screen readers, if the label alone isn't clear enough. */
  accessibilityLabel?: string
  selected: boolean
  onPress: () => void
  /** Use "radio" inside a radio group. Default "button". */
  role?: 'button' | 'radio'
}

export function Chip({ label, accessibilityLabel, selected, onPress, role = 'button' }: ChipProps) {
  const styles = useStyles()
  return (
    <Pressable
      role={role}
      aria-label={accessibilityLabel}
      {...(role === 'radio' ? { 'aria-checked': selected } : toggleProps(selected))}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [styles.chip, selected && styles.chosen, pressed && PRESSED_STYLE]}
    >
      <AppText variant={selected ? 'uiMedium' : 'ui'} tone={selected ? 'paper' : 'ink'}>
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  chip: {
    minHeight: 38,
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  chosen: { backgroundColor: colors.ink },
}))
