// Shows one folder in the library of a Tarnbot or hub.
import { Stack } from 'expo-router'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useT } from '@/i18n'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { TarnbotProfilePlaceholder } from './ProfilePlaceholders'
import { TarnbotFileRows, TarnbotNotes } from './TarnbotFileRows'

/**
 * Polls one library folder and lists its files, followed by the Tarnbot's notes. The path
 * parameter chooses the folder, and an empty path means the top of the library. Pulling down and
 * both retry buttons share the same refresh, because files and notes arrive in one response.
 */
export function TarnbotLibraryScreen() {
  const t = useT()
  const { tarnbotId = '', path = '' } = useRouteParams<{ tarnbotId?: string; path?: string }>()
  const { data, error, refresh } = usePolledQuery('tarnbot.library', { tarnbotId, path })
  const pull = usePullToRefresh(refresh)
  // The last part of the path: 'plans/drafts' gives 'drafts'. An empty path gives '', which keeps
  // the title set by the layout and selects the longer hint for an empty library.
  const folder = path.split('/').at(-1)
  return (
    <SettingsPage {...pull}>
      {folder ? <Stack.Screen options={{ title: folder, ...androidBackHeader(folder) }} /> : null}
      {data ? (
        <>
          <SettingsHeading first>{t('Files')}</SettingsHeading>
          {data.files.length > 0 ? (
            <TarnbotFileRows tarnbotId={tarnbotId} root={data.root} items={data.files} />
          ) : (
            <SettingsNote>
              {folder
                ? t('This folder is empty.')
                : t('Nothing here yet. Files the Tarnbot saves to its library show up here.')}
            </SettingsNote>
          )}
          <TarnbotNotes tarnbotId={tarnbotId} notes={data.notes} onRetry={refresh} />
        </>
      ) : (
        <TarnbotProfilePlaceholder error={error} onRetry={refresh} />
      )}
    </SettingsPage>
  )
}
