// What the pages of a Tarnbot's profile share.
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { space } from '@/ui/theme/theme'

interface NotReadProps {
  error: string | null
  onRetry?: () => unknown
  cards?: number
}

/** In place of what is not read yet, or can't be. */
export function NotRead({ error, onRetry, cards = 2 }: NotReadProps) {
  if (error) return <Missing reason={error} onRetry={onRetry} />
  return (
    <View style={{ gap: space.lg }}>
      {Array.from({ length: cards }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <SkeletonCard key={place} />
      ))}
    </View>
  )
}

/** In place of a page about a Tarnbot that the lists don't have: not yet, or no longer. */
export function MissingTarnbot() {
  const t = useT()
  const { catalogIsCurrent, catalog, refresh } = useConnection()
  const nothingSaved = useNothingSaved()
  return (
    <SettingsPage>
      {catalogIsCurrent && catalog.tarnbotsUnread === undefined ? (
        <SettingsNote>{t('This Tarnbot was archived or deleted.')}</SettingsNote>
      ) : (
        <NotRead
          error={catalogIsCurrent ? (catalog.tarnbotsUnread ?? null) : nothingSaved}
          onRetry={refresh}
        />
      )}
    </SettingsPage>
  )
}
