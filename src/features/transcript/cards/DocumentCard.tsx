// A document that was created in a turn. Pressing the card opens the document.
import { router } from 'expo-router'
import { useT } from '@/i18n'
import type { DocumentCardItem } from '@/tarn/conversation/conversationTypes'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, useColors } from '@/ui/theme/theme'
import { TranscriptCard } from './TranscriptCard'

export function openDocument(documentId: string, title: string): void {
  // An empty title spreads nothing into the params, so the route then gets no `title` key at all
  // instead of an empty one.
  router.push({ pathname: '/document', params: { documentId, ...(title && { title }) } })
}

export function DocumentCard({ document }: { document: DocumentCardItem }) {
  const t = useT()
  const { inkSecondary } = useColors()
  const { documentId, title, kind } = document
  // Kinds "html" and "visual" get the chart-like icon, and every other kind falls back to the note
  // icon. The kind changes nothing else: the press handler passes on only the id and the title.
  const isVisual = kind === 'html' || kind === 'visual'
  return (
    <TranscriptCard label={t('Open {title}', { title })} onPress={() => openDocument(documentId, title)}>
      <Icon name={isVisual ? 'metrics' : 'note'} size={sizes.icon} color={inkSecondary} />
      <AppText variant="uiMedium" numberOfLines={1} style={{ flex: 1 }}>
        {title}
      </AppText>
    </TranscriptCard>
  )
}
