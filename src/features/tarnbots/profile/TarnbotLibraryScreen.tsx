// What a Tarnbot, or a hub, keeps on the computer: folder by folder.
import { Stack } from 'expo-router'
import { useReading } from '@/features/connection/useReading'
import { useT } from '@/i18n'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { usePull } from '@/ui/usePull'
import { ItsNotes, LibraryRows } from './LibraryRows'
import { NotRead } from './ProfilePieces'

export function TarnbotLibraryScreen() {
  const t = useT()
  const { tarnbotId = '', path = '' } = useAddressParams<{ tarnbotId?: string; path?: string }>()
  const { data, error, refresh } = useReading('tarnbot.library', { tarnbotId, path })
  const pull = usePull(refresh)
  const folder = path.split('/').at(-1)
  return (
    <SettingsPage {...pull}>
      {folder ? <Stack.Screen options={{ title: folder, ...androidBackHeader(folder) }} /> : null}
      {data ? (
        <>
          <SettingsHeading first>{t('Files')}</SettingsHeading>
          {data.files.length > 0 ? (
            <LibraryRows tarnbotId={tarnbotId} root={data.root} items={data.files} />
          ) : (
            <SettingsNote>
              {folder
                ? t('This folder is empty.')
                : t('Nothing here yet. Files the Tarnbot saves to its library show up here.')}
            </SettingsNote>
          )}
          <ItsNotes tarnbotId={tarnbotId} notes={data.notes} onRetry={refresh} />
        </>
      ) : (
        <NotRead error={error} onRetry={refresh} />
      )}
    </SettingsPage>
  )
}
