// A short choice among others in a row, in the opposite colours once it is chosen.
import { Pressable } from 'react-native'
import { haptics } from '@/ui/haptics'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles } from '@/ui/theme/theme'
import { toggleState } from '@/ui/toggleState'

interface ChipProps {
  label: string
  /** Where the label alone says too little. */
  spoken?: string
  chosen: boolean
  onPress: () => void
  /** "radio" within a radio group. Default "button". */
  role?: 'button' | 'radio'
}

export function Chip({ label, spoken, chosen, onPress, role = 'button' }: ChipProps) {
  const styles = useStyles()
  return (
    <Pressable
      role={role}
      aria-label={spoken}
      {...(role === 'radio' ? { 'aria-checked': chosen } : toggleState(chosen))}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [styles.chip, chosen && styles.chosen, pressed && PRESSED]}
    >
      <AppText variant={chosen ? 'uiMedium' : 'ui'} tone={chosen ? 'paper' : 'ink'}>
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
