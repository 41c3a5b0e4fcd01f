// The files of a project: its folders, or what a search in them found.
import { useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { WorkingFolder } from '@/tarn/methods/git'
import { isUnread } from '@/tarn/unread'
import { hiddenWhen } from '@/ui/hiddenWhen'
import { CardPart } from '@/ui/lists/CardPart'
import { List } from '@/ui/lists/List'
import { useTopFor } from '@/ui/lists/useTopFor'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { GLASS_SEARCH } from '@/ui/search/SearchField'
import { AppText } from '@/ui/text/AppText'
import { useFontScale } from '@/ui/text/useFontScale'
import { inMiddle, sizes, space, useColors, widths } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { LineRow, lineAt, MatchRow, TREE_ROW, TreeRow } from './FileRows'
import { FileSearchBar } from './FileSearchBar'
import type { FileTreeRow } from './folderTree'
import { openWorkingFile } from './openWorkingFile'
import { useFileSearch } from './useFileSearch'
import { useFileTree } from './useFileTree'

export function FilesView(folder: WorkingFolder) {
  const { paper } = useColors()
  const { dockBottom } = useSessionInsets()
  const [text, setText] = useState('')
  const isSearching = text.trim() !== ''
  return (
    <View style={{ flex: 1 }}>
      <View {...hiddenWhen(isSearching)} style={{ flex: 1 }}>
        <Tree folder={folder} />
      </View>
      {isSearching && (
        // The tree stays as it was left beneath.
        <View style={{ position: 'absolute', inset: 0, backgroundColor: paper }}>
          <Found folder={folder} text={text} />
        </View>
      )}
      <GradualBlur edge="bottom" height={dockBottom + GLASS_SEARCH + 16} color={paper} />
      <FileSearchBar value={text} onChange={setText} />
    </View>
  )
}

/** The room that a list of files keeps free around itself. */
function useListRoom() {
  const { pageTop, dockBottom } = useSessionInsets()
  return {
    ...inMiddle(widths.page + 20),
    // Clear of the header's fade.
    paddingTop: pageTop + 16,
    paddingHorizontal: 10,
    paddingBottom: dockBottom + GLASS_SEARCH + 16,
  }
}

function Tree({ folder }: { folder: WorkingFolder }) {
  const t = useT()
  const { accent, surfaceRaised } = useColors()
  const { pageTop } = useSessionInsets()
  const room = useListRoom()
  const whyAway = useNothingSaved()
  const { rows, ready, error, toggle, refresh } = useFileTree(folder)
  const pull = usePull(refresh)
  const height = TREE_ROW * useFontScale()
  const press = (row: FileTreeRow) =>
    row.entry.isDir ? void toggle(row.path) : openWorkingFile(folder, row.path)
  return (
    <List
      data={rows}
      keyExtractor={row => row.path}
      renderItem={({ item, index }) => (
        <TreeRow
          row={item}
          height={height}
          first={index === 0}
          last={index === rows.length - 1}
          onPress={press}
        />
      )}
      getItemLayout={(_, index) => ({ index, length: height, offset: height * index })}
      initialNumToRender={24}
      windowSize={3}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={room}
      ListEmptyComponent={
        error ? (
          <Missing reason={error} onRetry={pull.onRefresh} />
        ) : (
          <Note>{ready ? t('This folder is empty.') : (whyAway ?? t('Reading from your computer…'))}</Note>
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

function Found({ folder, text }: { folder: WorkingFolder; text: string }) {
  const t = useT()
  const room = useListRoom()
  const { results, matches, truncated, searching, error, refresh } = useFileSearch(folder, text)
  const names = results.map(file => ({
    key: file.path,
    row: <MatchRow file={file} onPress={() => openWorkingFile(folder, file.path)} />,
  }))
  const lines = isUnread(matches)
    ? [{ key: ' unread', row: <Missing reason={matches.unreadBecause} onRetry={refresh} /> }]
    : matches.map(match => ({
        key: `${match.path}:${match.line}`,
        row: <LineRow match={match} onPress={() => openWorkingFile(folder, match.path, match.line)} />,
      }))
  const items = [...titled(t('File names'), names), ...titled(t('In files'), lines)]
  const list = useTopFor<(typeof items)[number]>(text)
  return (
    <List
      ref={list}
      data={items}
      keyExtractor={({ key }) => key}
      renderItem={({ item, index }) => (
        <CardPart
          first={index === 0}
          last={index === items.length - 1}
          lineFrom={item.isTitle || items[index - 1]?.isTitle ? undefined : lineAt(0)}
        >
          {item.row}
        </CardPart>
      )}
      initialNumToRender={16}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={room}
      {...(truncated && {
        ListFooterComponent: <Note>{t('There are more results. Keep typing to narrow them down.')}</Note>,
      })}
      ListEmptyComponent={
        error ? (
          <Missing reason={error} onRetry={refresh} />
        ) : (
          <Note>{searching ? t('Searching…') : t('No matching files.')}</Note>
        )
      }
    />
  )
}

function titled(title: string, rows: readonly { key: string; row: React.ReactNode }[]) {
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
  // Paths never begin with a blank.
  return [{ key: ` ${title}`, row: heading, isTitle: true }, ...rows.map(row => ({ ...row, isTitle: false }))]
}

function Note({ children }: { children: string }) {
  return (
    <CardPart first last>
      <AppText tone="muted" style={{ padding: sizes.screenPadding, fontSize: 15 }}>
        {children}
      </AppText>
    </CardPart>
  )
}
