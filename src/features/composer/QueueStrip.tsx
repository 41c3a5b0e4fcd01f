// The queued messages, shown above the composer. They are sent after the running turn.
import { Pressable, View } from 'react-native'
import { t } from '@/i18n'
import type { QueuedMessage } from '@/tarn/outgoing/chatMessageQueue'
import { separateQuoteFromMessage } from '@/tarn/words/prependQuote'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface QueueStripProps {
  queued: readonly QueuedMessage[]
  /** Null while the messages can't be sent, for example because the computer is unreachable. */
  onSendNow: ((id: string) => void) | null
  onRemove: (id: string) => void
  /** No turn is running. The messages wait until the user sends them, for example after a usage limit or an error. */
  waitsForUser?: boolean
}

export function QueueStrip({ queued, ...actions }: QueueStripProps) {
  const styles = useStyles()
  if (queued.length === 0) return null
  return (
    <ScrollView aria-live="polite" style={styles.panel}>
      <LazyRows>
        {queued.map((message, index) => (
          <View key={message.id} style={index > 0 && styles.divided}>
            <Row message={message} {...actions} />
          </View>
        ))}
      </LazyRows>
    </ScrollView>
  )
}

interface RowProps extends Omit<QueueStripProps, 'queued'> {
  message: QueuedMessage
}

function Row({ message, onSendNow, onRemove, waitsForUser }: RowProps) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const { id, attachments } = message
  // Leave out the quote: several messages about one page begin with the same quote and would look alike.
  const messageText = separateQuoteFromMessage(message.text)?.message || message.text
  const text = messageText.replace(/\s+/g, ' ').trim() || t('{n} attachments', { n: attachments.length })
  return (
    <View style={styles.row}>
      <AppText variant="secondary" numberOfLines={1} style={{ flex: 1 }}>
        {text}
      </AppText>
      <Pressable
        role="button"
        aria-label={
          waitsForUser
            ? t('Send now: {text}', { text })
            : t({ en: 'Send now: {text}', zh: '引导：{text}' }, { text })
        }
        aria-disabled={!onSendNow}
        disabled={!onSendNow}
        hitSlop={8}
        onPress={() => {
          haptics.send()
          onSendNow?.(id)
        }}
        style={!onSendNow && { opacity: 0.4 }}
      >
        <AppText variant="secondary" tone="accent">
          {waitsForUser ? t('Send') : t({ en: 'Steer', zh: '引导' })}
        </AppText>
      </Pressable>
      <Pressable
        role="button"
        aria-label={t('Remove: {text}', { text })}
        hitSlop={8}
        onPress={() => {
          haptics.selection()
          onRemove(id)
        }}
      >
        <Icon name="trash" size={sizes.iconSm} color={inkSecondary} />
      </Pressable>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  panel: {
    // Four and a half rows. The fifth row is cut in half to show that the list scrolls.
    maxHeight: 4.5 * sizes.touch,
    flexGrow: 0,
    marginHorizontal: space.lg,
    marginBottom: space.md,
    borderRadius: radii.cardGroup,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  divided: { borderTopWidth: 1, borderColor: colors.hairline },
  row: {
    minHeight: sizes.touch,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xl,
    paddingHorizontal: space.xl,
  },
}))
