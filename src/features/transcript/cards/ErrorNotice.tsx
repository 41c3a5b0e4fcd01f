// An error within a turn. Pressing the card shows the details.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import type { ConversationNoticeItem } from '@/tarn/conversation/conversationTypes'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, useColors } from '@/ui/theme/theme'
import { TranscriptCard } from './TranscriptCard'

export function ErrorNotice({ item, onPress }: { item: ConversationNoticeItem; onPress: () => void }) {
  const t = useT()
  const { danger, inkHint } = useColors()
  // The title comes from the notice's text by way of `sessionErrorContent`, not straight from the
  // item. Here `recovery` only decides the icon: a lock if it is set, a chat bubble otherwise.
  const { title, recovery } = sessionErrorContent(item.text)
  // The whole card is one button, so its label joins the title and the "View details" line into
  // one phrase. What opens is up to the caller's `onPress`.
  return (
    <TranscriptCard label={t('{title}. View details', { title })} onPress={onPress}>
      <Icon name={recovery ? 'lock' : 'chat'} size={sizes.icon} color={danger} />
      <View style={{ flex: 1 }}>
        <AppText variant="uiMedium">{title}</AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {t('View details')}
        </AppText>
      </View>
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </TranscriptCard>
  )
}
