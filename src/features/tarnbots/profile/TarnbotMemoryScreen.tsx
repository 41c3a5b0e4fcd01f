// Searchable list of what a Tarnbot should remember: the user's notes for it, and its own notes.
import { router } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useT } from '@/i18n'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { isUnavailable } from '@/tarn/unavailableResponseParts'
import { LazyRows } from '@/ui/lists/LazyRows'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { SearchField } from '@/ui/search/SearchField'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { memoryEntryToPlainText, parseMemoryRecallEntries } from './memoryEntries'
import { TarnbotProfilePlaceholder } from './ProfilePlaceholders'
import { TarnbotNotes } from './TarnbotFileRows'

/**
 * Filters the memory entries and the Tarnbot's own notes with one search text. They come from two
 * queries: the memory file decides whether the page shows content or a placeholder, while a
 * library failure affects only the notes section. Entries are parsed from the file's text and
 * shown read-only; the Edit row opens the text editor for the same file.
 */
export function TarnbotMemoryScreen() {
  const t = useT()
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const [searchText, setSearchText] = useState('')
  const { data, error, refresh } = usePolledQuery('tarnbot.file', { tarnbotId, file: 'memory' })
  const library = usePolledQuery('tarnbot.library', { tarnbotId, path: '' })
  // Pulling down reloads both queries and waits for both.
  const pull = usePullToRefresh(() => Promise.all([refresh(), library.refresh()]))
  // The search text and the searched texts go through the same normalization, so they stay
  // comparable. An empty query keeps every entry and note, since includes('') is true.
  const query = normalizeForSearch(searchText.trim())
  const text = data?.text ?? ''
  // Parsing depends only on the file's text, so typing in the search field filters the existing
  // list without parsing it again.
  const allEntries = useMemo(() => parseMemoryRecallEntries(text).map(memoryEntryToPlainText), [text])
  const entries = allEntries.filter(entry => normalizeForSearch(entry).includes(query))
  // Notes that have loaded are used even if a later poll failed. With an error and no data, the
  // error takes the shape of an unavailable part, so TarnbotNotes offers a retry. While the
  // library is still loading, the empty list hides the section.
  const allNotes = library.data?.notes ?? (library.error ? { unreadBecause: library.error } : [])
  // An unavailable part has no names to filter. It passes through unchanged, so its notice stays
  // visible during a search.
  const notes = isUnavailable(allNotes)
    ? allNotes
    : allNotes.filter(({ name }) => normalizeForSearch(name).includes(query))
  return (
    <SettingsPage {...pull}>
      <SearchField
        value={searchText}
        onChangeText={setSearchText}
        placeholder={t('Search memory & notes…')}
        style={{ marginBottom: space.lg }}
      />
      {!data ? (
        <TarnbotProfilePlaceholder error={error} onRetry={refresh} cardCount={3} />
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
            <LazyRows>
              {entries.map((entry, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two entries can have the same text
                <SettingsCard key={index}>
                  <AppText selectable style={{ paddingVertical: space.lg, paddingHorizontal: space.xl }}>
                    {entry}
                  </AppText>
                </SettingsCard>
              ))}
            </LazyRows>
          </View>
          {entries.length === 0 && (
            <SettingsNote>
              {query ? t('No matching memory entries.') : t('No memory entries yet.')}
            </SettingsNote>
          )}
          <TarnbotNotes tarnbotId={tarnbotId} notes={notes} onRetry={library.refresh} />
        </>
      )}
    </SettingsPage>
  )
}
