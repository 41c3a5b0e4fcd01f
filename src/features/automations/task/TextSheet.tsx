// A task's instructions or its memory, whole.
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { visibleText } from '@/i18n/visibleText'
import { haptics } from '@/ui/haptics'
import { HeaderButton } from '@/ui/navigation/headerPieces'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { panel, radii, space, themedStyles } from '@/ui/theme/theme'
import { useCopied } from '@/ui/useCopied'

/**
 * Shows a long text in a sheet and offers to copy all of it. The parent owns the text and whether
 * the sheet is open. `useCopied` provides both the copying and the state that switches the
 * button's icon and label; this constant, one minute, is the duration handed to it.
 */
const COPIED_MS = 60_000

interface TextSheetProps {
  open: boolean
  onClose: () => void
  title: string
  text: string
}

export function TextSheet({ open, onClose, title, text }: TextSheetProps) {
  const t = useT()
  const styles = useStyles()
  // Gets the text as it is, not the result of `visibleText` that is displayed below, so the two
  // can differ.
  const { isCopied, copy } = useCopied(text, COPIED_MS)
  return (
    <PageSheet
      open={open}
      onClose={onClose}
      title={title}
      maxHeight="80%"
      headerRight={
        <HeaderButton
          icon={isCopied ? 'check' : 'copy'}
          label={t(isCopied ? 'Copied' : 'Copy')}
          onPress={async () => {
            // An empty text is not copied, and the success haptic waits until `copy` has reported
            // success.
            if (text && (await copy())) haptics.success()
          }}
        />
      }
    >
      <View style={styles.card}>
        <AppText variant="reply" tone="ink" selectable>
          {visibleText(text)}
        </AppText>
      </View>
    </PageSheet>
  )
}

const useStyles = themedStyles(colors => ({
  card: { padding: space.xl, ...panel(colors, radii.cardGroup), borderWidth: StyleSheet.hairlineWidth },
}))
