// Shows the folder tree of a project, or the results while the user searches its files.
import { useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { ProjectOrWorktree } from '@/tarn/methods/gitMethods'
import { isUnavailable } from '@/tarn/unavailableResponseParts'
import { hiddenWhen } from '@/ui/hiddenViewProps'
import { List } from '@/ui/lists/List'
import { ListCardRow } from '@/ui/lists/ListCardRow'
import { useScrollToTopOnSearch } from '@/ui/lists/useScrollToTopOnSearch'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { GLASS_SEARCH_FIELD_HEIGHT } from '@/ui/search/SearchField'
import { AppText } from '@/ui/text/AppText'
import { useFontScale } from '@/ui/text/useFontScale'
import { centeredColumnStyle, maxContentWidths, sizes, space, useColors } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { FileSearchBar } from './FileSearchBar'
import {
  FILE_TREE_ROW_HEIGHT,
  LineRow,
  MatchRow,
  TreeEntryRow,
  treeRowDividerInset,
} from './FileTreeAndSearchRows'
import type { FileTreeRow } from './folderTree'
import { openWorkingFile } from './openWorkingFile'
import { useFileSearch } from './useFileSearch'
import { useFileTree } from './useFileTree'

/**
 * Owns the search text and decides which of the two lists is in front. The tree is hidden during a
 * search but not unmounted, while the results exist only as long as there is text to search for.
 */
export function FilesView(folder: ProjectOrWorktree) {
  const { paper } = useColors()
  const { dockBottom } = useSessionInsets()
  const [text, setText] = useState('')
  // Text made only of spaces doesn't count as a search. useFileSearch trims in the same way, so
  // the results never open for a query that it would treat as empty.
  const isSearching = text.trim() !== ''
  return (
    <View style={{ flex: 1 }}>
      <View {...hiddenWhen(isSearching)} style={{ flex: 1 }}>
        <FileTreeList folder={folder} />
      </View>
      {isSearching && (
        // The results cover the tree, which stays mounted and keeps its scroll position.
        <View style={{ position: 'absolute', inset: 0, backgroundColor: paper }}>
          <SearchResults folder={folder} text={text} />
        </View>
      )}
      <GradualBlur edge="bottom" height={dockBottom + GLASS_SEARCH_FIELD_HEIGHT + 16} color={paper} />
      <FileSearchBar value={text} onChange={setText} />
    </View>
  )
}

/**
 * Shared by both lists, so that rows don't shift when the results cover the tree. The bottom
 * padding is the same sum as the height of the blur in FilesView. Change both together, or the
 * last row can no longer be scrolled clear of the search field.
 */
function useListPadding() {
  const { pageTop, dockBottom } = useSessionInsets()
  return {
    ...centeredColumnStyle(maxContentWidths.page + 20),
    // Start the list below the header's fade.
    paddingTop: pageTop + 16,
    paddingHorizontal: 10,
    paddingBottom: dockBottom + GLASS_SEARCH_FIELD_HEIGHT + 16,
  }
}

/**
 * Shows the tree as a flat list: useFileTree already returns the visible rows in order, each with
 * its depth. Opening a folder therefore inserts rows into the data instead of nesting lists.
 */
function FileTreeList({ folder }: { folder: ProjectOrWorktree }) {
  const t = useT()
  const { accent, surfaceRaised } = useColors()
  const { pageTop } = useSessionInsets()
  const padding = useListPadding()
  const offlineMessage = useNotAvailableOfflineMessage()
  const { rows, ready, error, toggle, refresh } = useFileTree(folder)
  // The retry button of the error notice calls the same onRefresh as the pull gesture, so both go
  // through this hook.
  const pull = usePullToRefresh(refresh)
  // Rows have a fixed height that grows with the font scale. getItemLayout relies on it: row 3 is
  // expected at 3 × height, so a row that rendered taller or shorter would put the list's
  // positions out of step with the screen.
  const height = FILE_TREE_ROW_HEIGHT * useFontScale()
  // The promise of toggle isn't awaited, because the tree reports its progress and its errors
  // through the rows.
  const onRowPress = (row: FileTreeRow) =>
    row.entry.isDir ? void toggle(row.path) : openWorkingFile(folder, row.path)
  // The empty list has several meanings, checked in this order: the top folder failed to load, it
  // loaded without entries, the app is offline, or the first read is still running. Without the
  // check of ready, a folder that is still loading would be called empty.
  return (
    <List
      data={rows}
      keyExtractor={row => row.path}
      renderItem={({ item, index }) => (
        <TreeEntryRow
          row={item}
          height={height}
          first={index === 0}
          last={index === rows.length - 1}
          onPress={onRowPress}
        />
      )}
      getItemLayout={(_, index) => ({ index, length: height, offset: height * index })}
      initialNumToRender={24}
      windowSize={3}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={padding}
      ListEmptyComponent={
        error ? (
          <MissingContentNotice reason={error} onRetry={pull.onRefresh} />
        ) : (
          <NoteCard>
            {ready ? t('This folder is empty.') : (offlineMessage ?? t('Reading from your computer…'))}
          </NoteCard>
        )
      }
      refreshControl={
        <RefreshControl
          {...pull}
          tintColor={accent}
          colors={[accent]}
          progressBackgroundColor={surfaceRaised}
          progressViewOffset={pageTop}
        />
      }
    />
  )
}

/**
 * Puts two groups, matching file names and matching lines, into one list with headings, so that
 * they scroll together. Pressing a line result also passes its line number on to the file page.
 */
function SearchResults({ folder, text }: { folder: ProjectOrWorktree; text: string }) {
  const t = useT()
  const padding = useListPadding()
  const { results, matches, truncated, searching, error, refresh } = useFileSearch(folder, text)
  // A file can appear in both groups. Its keys still differ, because line results add the line
  // number: "src/a.ts" here and "src/a.ts:12" below.
  const nameRows = results.map(file => ({
    key: file.path,
    row: <MatchRow file={file} onPress={() => openWorkingFile(folder, file.path)} />,
  }))
  // If the file contents couldn't be searched, the group consists of one row with the reason and a
  // retry button. The file names that were found stay visible above it.
  const lineRows = isUnavailable(matches)
    ? [{ key: ' unread', row: <MissingContentNotice reason={matches.unreadBecause} onRetry={refresh} /> }]
    : matches.map(match => ({
        key: `${match.path}:${match.line}`,
        row: <LineRow match={match} onPress={() => openWorkingFile(folder, match.path, match.line)} />,
      }))
  // A group without rows adds no heading, so the list is empty only if both groups are, and only
  // then does ListEmptyComponent appear. Two names and three lines give seven items, with headings
  // at index 0 and 3.
  const items = [...withHeading(t('File names'), nameRows), ...withHeading(t('In files'), lineRows)]
  const list = useScrollToTopOnSearch<(typeof items)[number]>(text)
  // Headings, and the rows directly below them, get no divider inset. Other rows use the inset of
  // a tree row at depth 0. For the first item, items[index - 1] is undefined, which the optional
  // chaining allows for.
  return (
    <List
      ref={list}
      data={items}
      keyExtractor={({ key }) => key}
      renderItem={({ item, index }) => (
        <ListCardRow
          first={index === 0}
          last={index === items.length - 1}
          dividerInset={item.isTitle || items[index - 1]?.isTitle ? undefined : treeRowDividerInset(0)}
        >
          {item.row}
        </ListCardRow>
      )}
      initialNumToRender={16}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={padding}
      {...(truncated && {
        ListFooterComponent: (
          <NoteCard>{t('There are more results. Keep typing to narrow them down.')}</NoteCard>
        ),
      })}
      ListEmptyComponent={
        error ? (
          <MissingContentNotice reason={error} onRetry={refresh} />
        ) : (
          <NoteCard>{searching ? t('Searching…') : t('No matching files.')}</NoteCard>
        )
      }
    />
  )
}

/**
 * Returns the heading followed by its rows, or nothing for an empty group. The isTitle flag lets
 * the list choose the divider without inspecting the rendered row.
 */
function withHeading(title: string, rows: readonly { key: string; row: React.ReactNode }[]) {
  if (rows.length === 0) return []
  const heading = (
    <AppText
      role="heading"
      variant="captionMedium"
      tone="muted"
      style={{ paddingHorizontal: sizes.screenPadding, paddingTop: space.lg, paddingBottom: space.xs }}
    >
      {title}
    </AppText>
  )
  // The space keeps this key apart from the paths of the results.
  return [{ key: ` ${title}`, row: heading, isTitle: true }, ...rows.map(row => ({ ...row, isTitle: false }))]
}

/**
 * A single message in place of the rows. It is marked as both first and last, because it is the
 * only row of its card.
 */
function NoteCard({ children }: { children: string }) {
  return (
    <ListCardRow first last>
      <AppText tone="muted" style={{ padding: sizes.screenPadding, fontSize: 15 }}>
        {children}
      </AppText>
    </ListCardRow>
  )
}
