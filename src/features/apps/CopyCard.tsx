// An address that the user needs elsewhere: a press copies it.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { panel, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopied } from '@/ui/useCopied'

/**
 * Shows a text in a pressable row and copies it on a press. `useCopied` holds the copied state for
 * both the caption and the icon, so they change together, and `useSpokenValue` supplies one set of
 * props for the row and another for the text inside. The card reports nothing to its parent.
 */
const COPIED_MS = 1600

interface CopyCardProps {
  /** What the address is for; it says "Copied" for a moment. */
  title: string
  /** What the press does. */
  spoken: string
  text: string
}

export function CopyCard({ title, spoken, text }: CopyCardProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary, success } = useColors()
  // Takes the full `text`, although the card cuts the display off after two lines, so a long
  // address isn't shortened for the copy.
  const { isCopied, copy } = useCopied(text, COPIED_MS)
  const spokenText = useSpokenValue(text)
  return (
    <RowButton
      role="button"
      aria-label={spoken}
      {...spokenText.row}
      onPress={() => {
        haptics.selection()
        // The press doesn't wait for the copy. The caption changes when `isCopied` does.
        void copy()
      }}
      style={styles.card}
    >
      <View style={{ flex: 1, minWidth: 0, gap: space.xs }}>
        <AppText variant="captionMedium" tone={isCopied ? 'success' : 'inkSecondary'} aria-live="polite">
          {isCopied ? t('Copied') : title}
        </AppText>
        <AppText
          {...spokenText.value}
          variant="code"
          tone="ink"
          numberOfLines={2}
          style={{ fontFamily: MONO_FONT }}
        >
          {text}
        </AppText>
      </View>
      <Icon
        name={isCopied ? 'check' : 'copy'}
        size={sizes.iconSm}
        color={isCopied ? success : inkSecondary}
      />
    </RowButton>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    padding: space.xl,
    ...panel(colors, radii.cardGroup),
  },
}))
