// Sheet with the full text of a task's instructions or memory.
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { haptics } from '@/ui/haptics'
import { HeaderButton } from '@/ui/navigation/headerComponents'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, radii, space, themedStyles } from '@/ui/theme/theme'
import { useCopyToClipboard } from '@/ui/useCopyToClipboard'

/**
 * Shows a long text in a sheet where it can be selected or copied as a whole with the header
 * button. The caller owns both the text and the open state. This duration, one minute in
 * milliseconds, is handed to the clipboard hook, whose isCopied flag switches the button's icon
 * and label.
 */
const COPIED_MS = 60_000

interface CopyableTextSheetProps {
  open: boolean
  onClose: () => void
  title: string
  text: string
}

export function CopyableTextSheet({ open, onClose, title, text }: CopyableTextSheetProps) {
  const t = useT()
  const styles = useStyles()
  // Copies the text as it was passed in, without the marks that the displayed version has for
  // invisible characters.
  const { isCopied, copy } = useCopyToClipboard(text, COPIED_MS)
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={title}
      maxHeight="80%"
      headerRight={
        <HeaderButton
          icon={isCopied ? 'check' : 'copy'}
          label={t(isCopied ? 'Copied' : 'Copy')}
          onPress={async () => {
            // An empty text is not copied at all, and the success haptic waits until copying has
            // worked.
            if (text && (await copy())) haptics.success()
          }}
        />
      }
    >
      <View style={styles.card}>
        <AppText variant="reply" tone="ink" selectable>
          {markInvisibleCharacters(text)}
        </AppText>
      </View>
    </ScrollableSheet>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    padding: space.xl,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
}))
