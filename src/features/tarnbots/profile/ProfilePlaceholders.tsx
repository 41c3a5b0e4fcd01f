// Placeholders for the pages of a Tarnbot's profile.
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'

interface TarnbotProfilePlaceholderProps {
  error: string | null
  onRetry?: () => unknown
  cardCount?: number
}

/** Shows an error if there is one, otherwise empty cards while the data is loading. */
export function TarnbotProfilePlaceholder({ error, onRetry, cardCount = 2 }: TarnbotProfilePlaceholderProps) {
  if (error) return <MissingContentNotice reason={error} onRetry={onRetry} />
  return (
    <View style={{ gap: space.lg }}>
      {Array.from({ length: cardCount }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the cards are identical
        <SkeletonCard key={index} />
      ))}
    </View>
  )
}

/**
 * Shown instead of a page about a Tarnbot that isn't in the lists: either they are still loading, or the Tarnbot was
 * archived or deleted.
 */
export function MissingTarnbotPage() {
  const t = useT()
  const { catalogIsCurrent, catalog, refresh } = useConnection()
  const offlineMessage = useNotAvailableOfflineMessage()
  return (
    <SettingsPage>
      {catalogIsCurrent && catalog.tarnbotsUnread === undefined ? (
        <SettingsNote>{t('This Tarnbot was archived or deleted.')}</SettingsNote>
      ) : (
        <TarnbotProfilePlaceholder
          error={catalogIsCurrent ? (catalog.tarnbotsUnread ?? null) : offlineMessage}
          onRetry={refresh}
        />
      )}
    </SettingsPage>
  )
}
