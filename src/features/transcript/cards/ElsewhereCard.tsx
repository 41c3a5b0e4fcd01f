// Cards for content that an agent showed on the computer, and for secrets that must be entered there. A visual is shown
// here if the computer has sent its metadata.
import { View } from 'react-native'
import { InlineVisualCard } from '@/features/markdown/visuals/InlineVisualCard'
import { useInlineVisualMetadata } from '@/features/sessions/useTurnMetadata'
import { useT } from '@/i18n'
import type { ShownOnComputerItem } from '@/tarn/conversation/conversationTypes'
import { sizes, useColors } from '@/ui/theme/theme'
import { TranscriptHintCard } from './TranscriptCard'

/**
 * Picks between two cards: the visual itself when its metadata is at hand, otherwise a hint that
 * points to the computer.
 */
export function ElsewhereCard({ item: { id, what, title } }: { item: ShownOnComputerItem }) {
  const t = useT()
  // Hooks must run on every render, so the call can't be skipped for other content. It gets
  // undefined instead of an id then.
  const visual = useInlineVisualMetadata(what === 'visual' ? id : undefined)
  if (visual) {
    const { visualId, threadId, format } = visual
    return (
      <View style={{ paddingHorizontal: sizes.screenPadding }}>
        <InlineVisualCard
          visualId={visualId}
          threadId={threadId}
          format={format}
          title={title ?? visual.title}
        />
      </View>
    )
  }
  // Used only if the item has no title. As `??` tests for null and undefined, an empty title would
  // be kept.
  const defaultTitle = what === 'app' ? t("An app's card") : t('A chart or page')
  return (
    <TranscriptHintCard
      icon="computer"
      title={title ?? defaultTitle}
      hint={t('Open this chat on your computer to see it.')}
    />
  )
}

/**
 * An empty label selects the sentence without a name, so the title never ends in a bare colon. The
 * card has no press handler.
 */
export function SecretCard({ label }: { label: string }) {
  const t = useT()
  const { warning } = useColors()
  return (
    <TranscriptHintCard
      shouldAnnounce
      icon="lock"
      iconColor={warning}
      title={label ? t('Tarn asked for a secret: {label}', { label }) : t('Tarn asked for a secret')}
      hint={t('Type it on your computer.')}
    />
  )
}
