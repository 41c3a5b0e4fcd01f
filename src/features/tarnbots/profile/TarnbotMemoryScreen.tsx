// What a Tarnbot remembers, to look through.
import { router } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { useReading } from '@/features/connection/useReading'
import { useT } from '@/i18n'
import { asSearched } from '@/i18n/asSearched'
import { isUnread } from '@/tarn/unread'
import { Rows } from '@/ui/lists/Rows'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { SearchField } from '@/ui/search/SearchField'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { ItsNotes } from './LibraryRows'
import { entryWords, parseMemoryRecallEntries } from './memoryEntries'
import { NotRead } from './ProfilePieces'

export function TarnbotMemoryScreen() {
  const t = useT()
  const { tarnbotId = '' } = useAddressParams<{ tarnbotId?: string }>()
  const [typed, setTyped] = useState('')
  const { data, error, refresh } = useReading('tarnbot.file', { tarnbotId, file: 'memory' })
  const library = useReading('tarnbot.library', { tarnbotId, path: '' })
  const pull = usePull(() => Promise.all([refresh(), library.refresh()]))
  const query = asSearched(typed.trim())
  const text = data?.text ?? ''
  const all = useMemo(() => parseMemoryRecallEntries(text).map(entryWords), [text])
  const entries = all.filter(entry => asSearched(entry).includes(query))
  const listed = library.data?.notes ?? (library.error ? { unreadBecause: library.error } : [])
  const notes = isUnread(listed) ? listed : listed.filter(({ name }) => asSearched(name).includes(query))
  return (
    <SettingsPage {...pull}>
      <SearchField
        value={typed}
        onChangeText={setTyped}
        placeholder={t('Search memory & notes…')}
        style={{ marginBottom: space.lg }}
      />
      {!data ? (
        <NotRead error={error} onRetry={refresh} cards={3} />
      ) : (
        <>
          <SettingsHeading first>{t('Notes for it')}</SettingsHeading>
          <SettingsCard>
            <SettingsRow
              icon="note"
              label={t('Edit')}
              value={entries.length > 0 ? String(entries.length) : undefined}
              onPress={() =>
                router.push({
                  pathname: '/tarnbot-profile/[tarnbotId]/file',
                  params: { tarnbotId, file: 'memory' },
                })
              }
            />
          </SettingsCard>
          <View style={{ gap: space.md, marginTop: space.md }}>
            <Rows>
              {entries.map((entry, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a line may be there twice
                <SettingsCard key={place}>
                  <AppText selectable style={{ paddingVertical: space.lg, paddingHorizontal: space.xl }}>
                    {entry}
                  </AppText>
                </SettingsCard>
              ))}
            </Rows>
          </View>
          {entries.length === 0 && (
            <SettingsNote>
              {query ? t('No matching memory entries.') : t('No memory entries yet.')}
            </SettingsNote>
          )}
          <ItsNotes tarnbotId={tarnbotId} notes={notes} onRetry={library.refresh} />
        </>
      )}
    </SettingsPage>
  )
}
