// The buttons at the ends of a sheet's header: close, back, copy.
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopied } from '@/ui/useCopied'

/**
 * Provides two round icon buttons with the same pressed background. One is general: the caller
 * chooses its icon, label and action. The other copies a text and keeps its own state through
 * `useCopied`, whose flag switches label, icon and color together for 1.5 seconds.
 */
interface SheetIconButtonProps {
  icon: IconName
  label: string
  onPress: () => void
  testID?: string
}

export function SheetIconButton({ icon, label, onPress, testID }: SheetIconButtonProps) {
  const styles = useStyles()
  const { ink } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={label}
      testID={testID}
      hitSlop={space.sm}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      onPress={() => {
        // The haptic comes before the action, so it is felt even if `onPress` closes the sheet
        // that holds the button.
        haptics.selection()
        onPress()
      }}
    >
      <Icon name={icon} size={sizes.icon} color={ink} />
    </Pressable>
  )
}

const COPIED_MS = 1500

export function CopyIconButton({ text }: { text: string }) {
  const t = useT()
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  const { isCopied, copy } = useCopied(text, COPIED_MS)
  return (
    <Pressable
      role="button"
      aria-label={t(isCopied ? 'Copied' : 'Copy')}
      hitSlop={8}
      style={({ pressed }) => [styles.small, pressed && styles.pressed]}
      onPress={() => {
        haptics.selection()
        // `void` marks the promise as deliberately not awaited. The button learns the outcome from
        // `isCopied`.
        void copy()
      }}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={sizes.iconSm} color={isCopied ? accent : inkSecondary} />
    </Pressable>
  )
}

/**
 * Both radii are half the side, which makes the squares circles. The small one measures 28, and
 * its `hitSlop` of 8 on each side brings the touch area to 44.
 */
const useStyles = themedStyles(colors => ({
  button: {
    width: sizes.touch,
    height: sizes.touch,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: sizes.touch / 2,
  },
  small: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
