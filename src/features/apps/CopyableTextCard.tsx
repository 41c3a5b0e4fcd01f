// Card with a URL that the user needs in another app. A press copies it.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { panelBoxStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'

/**
 * Turns a whole card into a copy button for the text it displays. A press starts the copy, and
 * `isCopied` then swaps the title for "Copied", colors it as a success and changes the icon to a
 * check mark. The title is a polite live region, so a screen reader can announce that swap without
 * interrupting. What is shown follows from the props and the hooks.
 */
const COPIED_MS = 1600

interface CopyableTextCardProps {
  /** What the URL is for. The card shows "Copied" instead for a moment after a press. */
  title: string
  /**
   * Names the action of the press, since the title only says what the URL is for.
   */
  accessibilityLabel: string
  text: string
}

export function CopyableTextCard({ title, accessibilityLabel, text }: CopyableTextCardProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary, success } = useColors()
  // The limit of two lines below affects the display, not the value that is handed over here.
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  const textAccessibility = useAccessibilityValue(text)
  return (
    <RowButton
      role="button"
      aria-label={accessibilityLabel}
      {...textAccessibility.rowProps}
      onPress={() => {
        haptics.selection()
        void copy()
      }}
      style={styles.card}
    >
      <View style={{ flex: 1, minWidth: 0, gap: space.xs }}>
        <AppText variant="captionMedium" tone={isCopied ? 'success' : 'inkSecondary'} aria-live="polite">
          {isCopied ? t('Copied') : title}
        </AppText>
        <AppText
          {...textAccessibility.valueProps}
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
    ...panelBoxStyle(colors, radii.cardGroup),
  },
}))
