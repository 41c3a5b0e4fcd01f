// Copies a text, and shows a check mark for a moment.
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { centeredCircleStyle, sizes, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'

/**
 * Copies a text and confirms it on the button itself. The hook gets the duration and returns one
 * flag, which the label, the icon and its color all follow, so they change together.
 */
const COPIED_MS = 1500

export function CopyIconButton({ text }: { text: string }) {
  const t = useT()
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  return (
    <Pressable
      role="button"
      aria-label={t(isCopied ? 'Copied' : 'Copy')}
      hitSlop={8}
      style={({ pressed }) => [styles.small, pressed && styles.pressed]}
      onPress={() => {
        // The haptic answers the press, not the result, because the copy only starts after it.
        haptics.selection()
        void copy()
      }}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={sizes.iconSm} color={isCopied ? accent : inkSecondary} />
    </Pressable>
  )
}

/**
 * With a `hitSlop` of 8 on each side, the 28 point circle can be touched across 44 points.
 */
const useStyles = themedStyles(colors => ({
  small: centeredCircleStyle(28),
  pressed: { backgroundColor: colors.fillHover },
}))
