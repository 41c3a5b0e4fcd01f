// Shows a message that another chat sent to this one.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles } from '@/ui/theme/theme'
import { CopyIconButton } from './CopyIconButton'

/**
 * Presents a message in a bottom sheet, with its sender above a card that holds the text. The
 * caller owns the open state, and both the sheet and the button on the left report back through
 * `onClose`. The body reaches the card and the copy button unchanged. If it is empty, the copy
 * button is left out, but the card remains.
 */
const DETENTS: SheetDetents = [0.6, 0.92]

interface MessageSheetProps {
  open: boolean
  sender: string
  body: string
  onClose: () => void
}

export function MessageSheet({ open, sender, body, onClose }: MessageSheetProps) {
  const t = useT()
  const styles = useStyles()
  // A sender of only spaces becomes empty here, which drops the `From` line instead of showing it
  // without a name.
  const name = sender.trim()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t('Message')}
      detents={DETENTS}
      testID="message-sheet"
      headerLeft={<BackOrCloseButton onPress={onClose} />}
      headerRight={body !== '' && <CopyIconButton text={body} />}
    >
      <ScrollView contentContainerStyle={styles.content} showsVerticalScrollIndicator={false}>
        {name !== '' && (
          <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
            {t('From: {name}', { name })}
          </AppText>
        )}
        <View style={styles.card}>
          <AppText variant="reply" selectable>
            {body}
          </AppText>
        </View>
      </ScrollView>
    </BottomSheet>
  )
}

const useStyles = themedStyles(colors => ({
  content: { paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.md },
  card: {
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
}))
