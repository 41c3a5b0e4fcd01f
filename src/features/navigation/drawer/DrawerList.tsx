// The drawer's list: the app's main pages, then the projects, pinned items and chats. During a search, shows the
// results instead.
import { type Href, router } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnectionStore } from '@/features/connection/useConnection'
import { WhenListsSynced } from '@/features/connection/WhenListsSynced'
import { useLatestModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { useProjectNotificationPrefs } from '@/features/projects/preferencesByProject'
import { useTarnbotRoster } from '@/features/roster/roster'
import { useUnreadTarnbots } from '@/features/roster/unreadTarnbots'
import type { RecentChatEntry, RecentConversation } from '@/features/sessions/recentConversations'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { chatHref, openConversation, openNewChat } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import { KEYBOARD_DISMISS_MODE } from '@/platform/keyboardDismissMode'
import { RefreshControl } from '@/platform/refreshControl'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useScrollToTopOnSearch } from '@/ui/lists/useScrollToTopOnSearch'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { useStableCallback } from '@/ui/useStableCallback'
import type { DrawerPinnedItem, DrawerProject, SpacePageSummary } from './drawerItems'
import { DrawerSectionHeading, DrawerTabRows, ShowMoreButton } from './drawerListParts'
import { type DrawerRow, INITIAL_DRAWER_EXPANSION, toggleInSet } from './drawerRows'
import { PinnedRow } from './PinnedRow'
import { ProjectGroupRow } from './ProjectGroupRow'
import { RecentRow } from './RecentRow'
import { type DrawerNavigation, drawerRowKeyForPath } from './useDrawerNavigation'
import { useDrawerRows } from './useDrawerRows'

/**
 * Shows everything in the drawer as one flat list. The query, the expansion state kept here and
 * the pages of Space go into useDrawerRows, and `renderRow` picks a component for each resulting
 * row by its `entryKind`. Presses either change the expansion state, which leads to new rows, or
 * go to another page through DrawerNavigation. Long presses are handed up to DrawerBody, which
 * owns the menus.
 */
interface DrawerListProps {
  /** Trimmed search text; empty without a search. */
  query: string
  /** Path of the current page. Its row is highlighted. */
  path: string
  spacePages: readonly SpacePageSummary[]
  navigation: DrawerNavigation
  /** Heights of the drawer's bars, which cover the top and the bottom of the list. */
  topInset: number
  bottomInset: number
  onOpenChatMenu: (row: RecentChatEntry) => void
  onOpenProjectMenu: (project: DrawerProject) => void
}

export function DrawerList(props: DrawerListProps) {
  const { query, path, spacePages, navigation, topInset, bottomInset, onOpenChatMenu, onOpenProjectMenu } =
    props
  const t = useT()
  const colors = useColors()
  // Holds what the user has folded or unfolded: the pinned section, single projects and long
  // lists. Each handler replaces the object and copies the other fields, so one toggle doesn't
  // reset the rest. The state is lost when the list unmounts.
  const [expansion, setExpansion] = useState(INITIAL_DRAWER_EXPANSION)
  const { rows, search } = useDrawerRows(query, expansion, spacePages)
  const { isMuted } = useProjectNotificationPrefs()
  const catalog = useLatestModelCatalog()
  const isUnread = useIsUnread()
  const openRow = useOpenRow(navigation)
  // The function is passed without calling it, so React creates the handlers once per mount. The
  // effect below returns their `dispose` as its cleanup, which runs when the list unmounts.
  const [scrollActivity] = useState(createScrollActivityHandlers)
  useEffect(() => scrollActivity.dispose, [scrollActivity])
  // `useOpenRow` uses the same function to recognize the conversation on display. The highlighted
  // row and the row that only closes the drawer thus follow one rule.
  const currentRowKey = drawerRowKeyForPath(path)

  const startChatIn = useStableCallback((projectId: string) =>
    navigation.visit(() => openNewChat({ projectId })),
  )
  // A project without listed chats has nothing to expand. If it has older chats, open its page, otherwise a new chat.
  const toggleProject = useStableCallback(
    ({ id: projectId, hasChats }: DrawerProject, threadCount: number) => {
      // `threadCount` counts just the listed chats, while `hasChats` also covers older ones. With
      // 0 and true, the project's page opens; with 0 and false, a new chat starts; with 3, the
      // group is folded or unfolded.
      if (threadCount === 0 && hasChats)
        return navigation.visit(() =>
          router.push({ pathname: '/projects/[projectId]', params: { projectId } }),
        )
      if (threadCount === 0) return startChatIn(projectId)
      haptics.selection()
      setExpansion({ ...expansion, collapsedProjects: toggleInSet(expansion.collapsedProjects, projectId) })
    },
  )
  const openChatMenu = useStableCallback((row: RecentConversation) => {
    // Rooms and Tarnbots share this handler, since they are drawn by the same row component, but
    // they have no menu here. The check comes before the haptic feedback, so that a long press on
    // them doesn't feel as if something had opened.
    if (row.kind !== 'chat') return
    haptics.present()
    onOpenChatMenu(row)
  })
  const openProjectMenu = useStableCallback((project: DrawerProject) => {
    haptics.present()
    onOpenProjectMenu(project)
  })
  // A pinned project starts a new chat on a press, unlike its row in the projects section, which
  // folds or unfolds. A pinned page opens in Space. Other kinds of items are ignored.
  const openPinned = useStableCallback((item: DrawerPinnedItem) => {
    if (item.kind === 'pinned-project') return startChatIn(item.project.id)
    if (item.kind !== 'pinned-space') return
    // This `kind` belongs to the page and is passed on in the route's parameters. It is not the
    // `item.kind` that was checked above.
    const { id: pageId, kind, title } = item.page
    navigation.visit(() =>
      router.push({ pathname: '/space/[pageId]', params: { pageId, kind, title } } as Href),
    )
  })
  const openPinnedMenu = useStableCallback((item: DrawerPinnedItem) => {
    // Only projects have a menu among the pinned items. A long press on a pinned page does nothing
    // and gives no haptic feedback.
    if (item.kind === 'pinned-project') openProjectMenu(item.project)
  })

  // Maps a row to its component. The keys come from the rows themselves, so a row that moves
  // within the list keeps its component's state as long as its key stays the same.
  const renderRow = (row: DrawerRow) => {
    switch (row.entryKind) {
      case 'heading':
        return (
          <DrawerSectionHeading
            section={row.section}
            collapsed={expansion.pinnedCollapsed}
            onToggle={() => setExpansion({ ...expansion, pinnedCollapsed: !expansion.pinnedCollapsed })}
          />
        )
      case 'project-header': {
        const { project, threads, hasWaiting } = row.group
        return (
          <ProjectGroupRow
            project={project}
            threadCount={threads.length}
            expanded={row.expanded}
            hasWaiting={hasWaiting}
            muted={isMuted(project.id)}
            onToggle={toggleProject}
            onNewChat={startChatIn}
            onLongPress={openProjectMenu}
          />
        )
      }
      case 'pinned':
        // Pinned rows are never highlighted, whatever the current path is.
        return <PinnedRow item={row.item} active={false} onPress={openPinned} onLongPress={openPinnedMenu} />
      case 'cut':
        return (
          <AppText variant="secondary" tone="inkSecondary" style={{ padding: space.md }}>
            {t('There may be more results. Keep typing to narrow them down.')}
          </AppText>
        )
      case 'more':
        // The row's key doubles as the entry in `expandedLists`. It therefore has to stay the same
        // when the rows are rebuilt, or an expanded list would fall back to its short form.
        return (
          <ShowMoreButton
            list={row.list}
            expanded={row.expanded}
            onPress={() =>
              setExpansion({ ...expansion, expandedLists: toggleInSet(expansion.expandedLists, row.key) })
            }
          />
        )
      default:
        // Handles the rows that stand for a conversation. Those with the kind 'project-thread' are
        // nested below their project's header, and only 'recent' rows can carry a search hit.
        return (
          <RecentRow
            row={row.row}
            active={row.row.key === currentRowKey}
            unread={isUnread(row.row)}
            nested={row.entryKind === 'project-thread'}
            catalog={catalog}
            searchHit={row.entryKind === 'recent' ? row.searchHit : undefined}
            onPress={openRow}
            onLongPress={openChatMenu}
          />
        )
    }
  }
  // The store's value is read when the user pulls, not while rendering. The handler thus acts on
  // the connection state of that moment, even if it changed since the last render.
  const connectionStore = useConnectionStore()
  const pull = usePullToRefresh(() => {
    const { connected, refresh, reconnect } = connectionStore.value()
    // While offline, only reconnect. The lists are loaded automatically once the connection is back.
    return connected ? refresh() : reconnect()
  })
  const listRef = useScrollToTopOnSearch<DrawerRow>(query)
  // The placeholder is shown only when there are no rows, so matches that are already there stay
  // visible while a search is still loading or after it has failed. Without rows, a search shows
  // the spinner first, then the error with a retry, and "Nothing matches." only once neither
  // applies. The insets are applied as padding, so rows can scroll behind the bars. Automatic
  // insets are off, because `topInset` already includes the safe area, and the refresh indicator
  // is moved down by the same amount to appear below the top bar.
  return (
    <List
      ref={listRef}
      data={rows}
      keyExtractor={row => row.key}
      renderItem={({ item }) => renderRow(item)}
      ListHeaderComponent={query ? undefined : <DrawerTabRows path={path} navigation={navigation} />}
      ListEmptyComponent={
        <View style={{ paddingHorizontal: space.md, paddingVertical: space.xl }}>
          {query && search.loading ? (
            <ActivityIndicator color={colors.inkSecondary} />
          ) : query && search.error !== null ? (
            <MissingContentNotice
              reason={t('No matches on this phone. Your computer couldn’t be searched.')}
              onRetry={search.refresh}
            />
          ) : query ? (
            <AppText variant="secondary" tone="inkSecondary">
              {t('Nothing matches.')}
            </AppText>
          ) : (
            <WhenListsSynced>
              <AppText variant="secondary" tone="inkSecondary">
                {t('Your conversations will show up here.')}
              </AppText>
            </WhenListsSynced>
          )}
        </View>
      }
      initialNumToRender={16}
      style={{ flex: 1 }}
      contentContainerStyle={{
        paddingTop: topInset,
        paddingBottom: bottomInset,
        paddingLeft: space.md,
        paddingRight: space.md + 8,
      }}
      showsVerticalScrollIndicator={false}
      contentInsetAdjustmentBehavior="never"
      keyboardDismissMode={KEYBOARD_DISMISS_MODE}
      onScrollBeginDrag={scrollActivity.onScrollBeginDrag}
      onScrollEndDrag={scrollActivity.onScrollEndDrag}
      onMomentumScrollBegin={scrollActivity.onMomentumScrollBegin}
      onMomentumScrollEnd={scrollActivity.onMomentumScrollEnd}
      refreshControl={
        <RefreshControl
          {...pull}
          progressViewOffset={topInset}
          tintColor={colors.inkSecondary}
          colors={[colors.accent]}
        />
      }
    />
  )
}

/**
 * Returns a function that opens the conversation of a row. If that conversation is already on display, only closes the
 * drawer.
 */
function useOpenRow(navigation: DrawerNavigation): (row: RecentConversation) => void {
  const rememberSession = useWorkspaceSelector(workspace => workspace.rememberSession)
  return useStableCallback(row => {
    // Read on each press, because the `path` prop of the list can lag behind while the drawer is
    // closed. The same value serves for the comparison and as the origin that `openConversation`
    // receives.
    const path = navigation.path()
    if (row.key === drawerRowKeyForPath(path)) return navigation.close()
    navigation.leave(() => {
      // A chat that only the search found may be missing from the workspace lists, so add it.
      if (row.kind === 'chat') rememberSession(row.chat)
      openConversation(conversationHref(row), path)
    })
  })
}

/**
 * Chats need two ids for their address, the project's and their own, while rooms and Tarnbots need
 * one. The last line relies on the two checks above it: whatever is neither a chat nor a room is
 * treated as a Tarnbot.
 */
function conversationHref(row: RecentConversation) {
  if (row.kind === 'chat') return chatHref(row.chat.projectId, row.chat.id)
  if (row.kind === 'room') return { pathname: '/tarnbot-room/[roomId]', params: { roomId: row.room.id } }
  return { pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId: row.tarnbot.id } }
}

/**
 * Reads the unread rooms and Tarnbots once for the whole list and returns a plain function, which
 * can be called for each row inside `renderRow`, where hooks aren't allowed. Chats always count as
 * read here, because the two sets cover only rooms and Tarnbots.
 */
function useIsUnread(): (row: RecentConversation) => boolean {
  const unreadTarnbots = useUnreadTarnbots(useWorkspaceSelector(workspace => workspace.tarnbots))
  const { unreadRooms } = useTarnbotRoster()
  return row => {
    if (row.kind === 'chat') return false
    return row.kind === 'room' ? unreadRooms.has(row.room.id) : unreadTarnbots.has(row.tarnbot.id)
  }
}
