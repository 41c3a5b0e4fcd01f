// What the pages of a Tarnbot's profile share.
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useNotSavedOnPhoneReason } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'

interface ProfilePlaceholderProps {
  error: string | null
  onRetry?: () => unknown
  cardCount?: number
}

/** In place of what is not read yet, or can't be. */
export function TarnbotProfilePlaceholder({ error, onRetry, cardCount = 2 }: ProfilePlaceholderProps) {
  if (error) return <MissingContentNotice reason={error} onRetry={onRetry} />
  return (
    <View style={{ gap: space.lg }}>
      {Array.from({ length: cardCount }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <SkeletonCard key={index} />
      ))}
    </View>
  )
}

/** In place of a page about a Tarnbot that the lists don't have: not yet, or no longer. */
export function MissingTarnbotPage() {
  const t = useT()
  const { catalogIsCurrent, catalog, refresh } = useConnection()
  const notSavedReason = useNotSavedOnPhoneReason()
  return (
    <SettingsPage>
      {catalogIsCurrent && catalog.tarnbotsUnread === undefined ? (
        <SettingsNote>{t('This Tarnbot was archived or deleted.')}</SettingsNote>
      ) : (
        <TarnbotProfilePlaceholder
          error={catalogIsCurrent ? (catalog.tarnbotsUnread ?? null) : notSavedReason}
          onRetry={refresh}
        />
      )}
    </SettingsPage>
  )
}
