// Shows the library of the computer, in which the user can find, organize and open files.

import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { openFile } from '@/features/media/openFile'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { t, useLanguage } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import {
  filterLibrary,
  type LibraryRow as LibraryEntry,
  type LibraryFilter,
  type LibraryFolderRow,
} from '@/tarn/words/fileLibrary'
import { ask } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPromptHost'
import { PillButton } from '@/ui/forms/PillButton'
import { List } from '@/ui/lists/List'
import type { ChoiceItem, ChoiceSection } from '@/ui/menus/menuSections'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SETTINGS_PAGE_COLUMN_STYLE, SettingsOpaqueHeaderContext } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { useFontScale } from '@/ui/text/useFontScale'
import { space, useColors } from '@/ui/theme/theme'
import { keepExtension } from './keepExtension'
import { LibraryFilterChips } from './LibraryFilterChips'
import { LIBRARY_ROW_HEIGHT, LibraryRow } from './LibraryRow'
import { type ChangeFileLibraryFunction, useFileLibrary } from './useFileLibrary'

/**
 * Used until the library has loaded. As a constant it is the same array on every render, unlike a
 * literal in the component.
 */
const NO_FILES: LibraryEntry[] = []
const NO_FOLDERS: LibraryFolderRow[] = []

/**
 * Functions rather than strings, because `t` must run while rendering: a string made here would
 * keep the language in use when the module loaded. `satisfies` makes the compiler demand a text
 * for each kind of filter.
 */
const EMPTY_TEXTS = {
  all: () =>
    t(
      'Nothing in the library yet. Files you attach, and files agents save or generate on your computer, show up here.',
    ),
  favorites: () => t('No favorites yet.'),
  trash: () => t('The trash is empty.'),
  folder: () => t('This folder is empty.'),
} satisfies Record<LibraryFilter['kind'], () => string>

export function LibraryScreen() {
  // The texts here come from the plain `t`, which is no hook, so this call is what ties the screen
  // to changes of the language.
  useLanguage()
  const { muted } = useColors()
  const { bottom } = useSafeAreaInsets()
  const headerHeight = use(HeaderHeightContext) ?? 0
  // Below an opaque header a small fixed gap is enough. Otherwise the list runs beneath the header
  // and must start after its height, which counts as 0 without a navigation header.
  const top = use(SettingsOpaqueHeaderContext) ? 20 : headerHeight + space.lg
  const { library, error, refreshing, sync, change } = useFileLibrary()
  // Holds what the user chose, which may no longer exist. Use `filter` below for anything that is
  // shown.
  const [selectedFilter, setSelectedFilter] = useState<LibraryFilter>({ kind: 'all' })
  const { items, folders } = library ?? { items: NO_FILES, folders: NO_FOLDERS }
  // Looked up on each render instead of kept in state, so a renamed folder shows its new title and
  // a deleted one becomes undefined.
  const folder =
    selectedFilter.kind === 'folder' ? folders.find(({ id }) => id === selectedFilter.id) : undefined
  // The folder may have been deleted since the user selected it.
  const filter: LibraryFilter = selectedFilter.kind === 'folder' && !folder ? { kind: 'all' } : selectedFilter
  const rows = filterLibrary(items, filter)
  // Grows with the user's font size so that both lines of text fit: at a scale of 1.25 a row is 80
  // high.
  const height = LIBRARY_ROW_HEIGHT * useFontScale()
  const getActions = (entry: LibraryEntry) => buildFileActions(entry, folders, change)

  // The chips wait for the library, because folders and trash are unknown before. The trash chip
  // stays while the trash is being shown, even after its last file is restored, so the selection
  // never points to a hidden chip. The folder buttons depend on `folder`, so they vanish together
  // with it.
  const listHeader = (
    <View style={{ gap: space.lg, paddingBottom: space.lg }}>
      {library && (
        <LibraryFilterChips
          filter={filter}
          folders={folders}
          shouldShowTrash={filter.kind === 'trash' || items.some(({ trashed }) => trashed)}
          onSelect={setSelectedFilter}
          onNewFolder={() => void createFolder(change)}
        />
      )}
      {folder && (
        <View style={{ flexDirection: 'row', gap: space.md }}>
          <PillButton label={t('Rename folder')} onPress={() => void renameFolder(folder, change)} />
          <PillButton
            variant="danger"
            label={t('Delete folder')}
            onPress={() => void deleteFolder(folder, change)}
          />
        </View>
      )}
    </View>
  )
  // Once a library has loaded, it stays on screen: a later error goes to the footer, and an empty
  // list explains the current filter. Without a library, an error replaces the list and offers a
  // retry, and no error means that it is still loading. `rows` also decides which row rounds off
  // the card at the top and bottom.
  return (
    <List
      data={rows}
      keyExtractor={({ id }) => id}
      renderItem={({ item, index }) => (
        <LibraryRow
          entry={item}
          height={height}
          first={index === 0}
          last={index === rows.length - 1}
          getActions={getActions}
          // Leave out images that aren't on the paired computer, so that the user can't swipe to them.
          onOpen={entry =>
            openFile(
              entry,
              rows.filter(({ available }) => available),
            )
          }
        />
      )}
      initialNumToRender={12}
      windowSize={3}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={{ ...SETTINGS_PAGE_COLUMN_STYLE, paddingTop: top, paddingBottom: bottom + 40 }}
      ListHeaderComponent={listHeader}
      ListEmptyComponent={
        library ? (
          <CenteredNote>{EMPTY_TEXTS[filter.kind]()}</CenteredNote>
        ) : error ? (
          <MissingContentNotice reason={error} onRetry={sync} />
        ) : (
          <View style={{ alignItems: 'center', paddingTop: space.xxxl }}>
            <ActivityIndicator color={muted} />
            <CenteredNote>{t('Reading the library from your computer…')}</CenteredNote>
          </View>
        )
      }
      ListFooterComponent={library && error ? <SettingsNote tone="error">{error}</SettingsNote> : undefined}
      refreshControl={
        <RefreshControl refreshing={refreshing} onRefresh={sync} tintColor={muted} colors={[muted]} />
      }
    />
  )
}

function CenteredNote({ children }: { children: ReactNode }) {
  return (
    <AppText
      tone="muted"
      style={[CENTERED_TEXT, { paddingVertical: space.xxl, paddingHorizontal: space.xl }]}
    >
      {children}
    </AppText>
  )
}

/**
 * Files in the trash can only be restored or deleted for good. Each inner array is a section of
 * the menu. `change` takes the message for a failure and a function that sends the commands.
 */
function buildFileActions(
  entry: LibraryEntry,
  folders: readonly LibraryFolderRow[],
  change: ChangeFileLibraryFunction,
): ChoiceSection[] {
  const { favorite, folderId, trashed } = entry
  const ids = [entry.id]
  if (trashed) {
    return [
      [
        {
          label: t('Restore'),
          icon: 'refresh',
          onPress: () =>
            void change("Couldn't restore the file", command => command('library.restore', { ids })),
        },
        {
          label: t('Delete forever'),
          icon: 'trash',
          destructive: true,
          onPress: () => void deleteFile(entry, change),
        },
      ],
    ]
  }
  // Returns the handler instead of moving at once, so `move(id)` can be assigned to `onPress`.
  // Null takes the file out of its folder.
  const move = (to: string | null) => () =>
    void change("Couldn't move the file", command => command('library.move', { ids, folderId: to }))
  // Leaves out the folder that the file is in: with folders A, B and C, a file in B is offered A
  // and C. If there are no folders, the menu's middle section is empty.
  const moveItems = folders
    .filter(({ id }) => id !== folderId)
    .map(({ id, title }): ChoiceItem => {
      return { label: t('Move to {folder}', { folder: title }), icon: 'folder', onPress: move(id) }
    })
  return [
    [
      {
        label: favorite ? t('Remove from favorites') : t('Add to favorites'),
        icon: 'star',
        // Sends the wanted state instead of a request to toggle, based on the entry as it was
        // rendered.
        onPress: () =>
          void change("Couldn't change the file", command =>
            command('library.favorite', { ids, favorite: !favorite }),
          ),
      },
      { label: t('Rename'), icon: 'edit', onPress: () => void renameFile(entry, change) },
    ],
    [
      ...moveItems,
      ...(folderId ? [{ label: t('Remove from folder'), icon: 'minus' as const, onPress: move(null) }] : []),
    ],
    [
      {
        label: t('Move to trash'),
        icon: 'trash',
        destructive: true,
        onPress: () =>
          void change("Couldn't move the file to the trash", command => command('library.trash', { ids })),
      },
    ],
  ]
}

async function renameFile({ id, name }: LibraryEntry, change: ChangeFileLibraryFunction): Promise<void> {
  // The id in the key keeps the unfinished name of one file out of the prompt for another, even if
  // both files have the same name.
  const draft = fieldDraft(`file name:${id}`)
  const typed = await promptText({ title: t('Rename file'), initial: name, confirm: t('Rename'), draft })
  if (!typed) return
  // If “Report.pdf” is renamed to “Summary”, the name sent is “Summary.pdf”.
  const title = keepExtension(name, typed)
  // Typing “Report” for “Report.pdf” leads back to the old name. There is nothing to send then,
  // but the draft is finished and has to go.
  if (title === name) {
    draft.removeAnswer(typed)
    return
  }
  await change("Couldn't rename the file", async command => {
    await command('library.rename', { id, title })
    // Reached only if the command succeeded. If it throws, the draft keeps what the user typed for
    // another try. It takes `typed`, not `title`, because the draft knows nothing of the added
    // extension.
    draft.removeAnswer(typed)
  })
}

async function deleteFile(file: LibraryEntry, change: ChangeFileLibraryFunction): Promise<void> {
  const isConfirmed = await ask({
    title: t('Delete “{name}” forever?', { name: file.name }),
    message: t('This file will be permanently deleted from your computer.'),
    confirm: t('Delete forever'),
    destructive: true,
  })
  // Sends the whole entry as the user saw it when confirming, where the other file commands send
  // just an id.
  if (isConfirmed)
    await change("Couldn't delete the file", command => command('library.delete', { seen: [file] }))
}

async function createFolder(change: ChangeFileLibraryFunction): Promise<void> {
  // There is no id yet, so all attempts to create a folder share this draft.
  const draft = fieldDraft('new folder')
  const title = await promptText({ title: t('New folder'), confirm: t('Create'), draft })
  if (!title) return
  // As with renaming a file, the draft is removed after the command, so a failure doesn't cost the
  // user the typed title.
  await change("Couldn't create the folder", async command => {
    await command('library.createFolder', { title })
    draft.removeAnswer(title)
  })
}

async function renameFolder(
  { id, title: initial }: LibraryFolderRow,
  change: ChangeFileLibraryFunction,
): Promise<void> {
  // Has its own prefix, so a folder and a file with the same id don't share a draft.
  const draft = fieldDraft(`folder name:${id}`)
  const title = await promptText({ title: t('Rename folder'), initial, confirm: t('Rename'), draft })
  if (!title) return
  await change("Couldn't rename the folder", async command => {
    await command('library.renameFolder', { id, title })
    draft.removeAnswer(title)
  })
}

/**
 * The selection needs no reset afterwards: once the folder is missing from the library,
 * LibraryScreen falls back to all files.
 */
async function deleteFolder(folder: LibraryFolderRow, change: ChangeFileLibraryFunction): Promise<void> {
  const isConfirmed = await ask({
    title: t('Delete folder “{name}”?', { name: folder.title }),
    message: t('Files inside the folder stay in All files.'),
    confirm: t('Delete folder'),
    destructive: true,
  })
  if (isConfirmed)
    await change("Couldn't delete the folder", command => command('library.deleteFolder', { seen: folder }))
}
