// The drawer's list: the places, then projects, pinned things and chats, or what a search has found.
import { type Href, router } from 'expo-router'
import { useEffect, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { OnceTold } from '@/features/connection/OnceTold'
import { useConnectionSource } from '@/features/connection/useConnection'
import { useLastCatalog } from '@/features/models/catalog/useModelCatalog'
import { useProjectNotificationPrefs } from '@/features/projects/projectPreferences'
import { useTarnbotRoster } from '@/features/roster/roster'
import { useUnreadTarnbots } from '@/features/roster/unread'
import type { RecentChat, RecentConversation } from '@/features/sessions/recentConversations'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { chatHref, openConversation, openNewChat } from '@/features/shell/navigate'
import { useT } from '@/i18n'
import { dismissByDrag } from '@/platform/dismissByDrag'
import { RefreshControl } from '@/platform/refreshControl'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useTopFor } from '@/ui/lists/useTopFor'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { useStableCallback } from '@/ui/useStableCallback'
import type { DrawerPage, DrawerPinnedItem, DrawerProject } from './drawerData'
import { type DrawerRow, toggled, UNFOLDED } from './drawerRows'
import { MoreButton, PlaceRows, SectionHeading } from './listParts'
import { PinnedRow } from './PinnedRow'
import { ProjectGroupRow } from './ProjectGroupRow'
import { RecentRow } from './RecentRow'
import { useDrawerRows } from './useDrawerRows'
import { type DrawerWays, rowKeyOf } from './useDrawerWays'

interface DrawerListProps {
  /** Trimmed; empty while nothing is searched for. */
  query: string
  /** The address whose rows are marked. */
  path: string
  spacePages: readonly DrawerPage[]
  ways: DrawerWays
  /** What lies over the list's ends. */
  top: number
  bottom: number
  onChatMenu: (row: RecentChat) => void
  onProjectMenu: (project: DrawerProject) => void
}

export function DrawerList(props: DrawerListProps) {
  const { query, path, spacePages, ways, top, bottom, onChatMenu, onProjectMenu } = props
  const t = useT()
  const colors = useColors()
  const [folding, setFolding] = useState(UNFOLDED)
  const { rows, search } = useDrawerRows(query, folding, spacePages)
  const { isMuted } = useProjectNotificationPrefs()
  const catalog = useLastCatalog()
  const isUnread = useIsUnread()
  const open = useOpenRow(ways)
  const [scrolling] = useState(createScrollActivityHandlers)
  useEffect(() => scrolling.dispose, [scrolling])
  const current = rowKeyOf(path)

  const startIn = useStableCallback((projectId: string) => ways.visit(() => openNewChat({ projectId })))
  const toggleProject = useStableCallback(
    ({ id: projectId, hasChats }: DrawerProject, threadCount: number) => {
      if (threadCount === 0 && hasChats)
        return ways.visit(() => router.push({ pathname: '/projects/[projectId]', params: { projectId } }))
      if (threadCount === 0) return startIn(projectId)
      haptics.selection()
      setFolding({ ...folding, collapsedProjects: toggled(folding.collapsedProjects, projectId) })
    },
  )
  const holdChat = useStableCallback((row: RecentConversation) => {
    if (row.kind !== 'chat') return
    haptics.present()
    onChatMenu(row)
  })
  const holdProject = useStableCallback((project: DrawerProject) => {
    haptics.present()
    onProjectMenu(project)
  })
  const openPinned = useStableCallback((item: DrawerPinnedItem) => {
    if (item.kind === 'pinned-project') return startIn(item.project.id)
    if (item.kind !== 'pinned-space') return
    const { id: pageId, kind, title } = item.page
    ways.visit(() => router.push({ pathname: '/space/[pageId]', params: { pageId, kind, title } } as Href))
  })
  const holdPinned = useStableCallback((item: DrawerPinnedItem) => {
    if (item.kind === 'pinned-project') holdProject(item.project)
  })

  const draw = (row: DrawerRow) => {
    switch (row.entryKind) {
      case 'heading':
        return (
          <SectionHeading
            section={row.section}
            collapsed={folding.pinnedCollapsed}
            onToggle={() => setFolding({ ...folding, pinnedCollapsed: !folding.pinnedCollapsed })}
          />
        )
      case 'project-header': {
        const { project, threads, hasWaiting } = row.group
        const muted = isMuted(project.id)
        return (
          <ProjectGroupRow
            project={project}
            threadCount={threads.length}
            expanded={row.expanded}
            hasWaiting={hasWaiting && !muted}
            muted={muted}
            onToggle={toggleProject}
            onNewChat={startIn}
            onLongPress={holdProject}
          />
        )
      }
      case 'pinned':
        return <PinnedRow item={row.item} active={false} onPress={openPinned} onLongPress={holdPinned} />
      case 'cut':
        return (
          <AppText variant="secondary" tone="inkSecondary" style={{ padding: space.md }}>
            {t('There may be more results. Keep typing to narrow them down.')}
          </AppText>
        )
      case 'more':
        return (
          <MoreButton
            of={row.of}
            expanded={row.expanded}
            onPress={() => setFolding({ ...folding, shownInFull: toggled(folding.shownInFull, row.key) })}
          />
        )
      default:
        return (
          <RecentRow
            row={row.row}
            active={row.row.key === current}
            unread={isUnread(row.row)}
            nested={row.entryKind === 'project-thread'}
            catalog={catalog}
            searchHit={row.entryKind === 'recent' ? row.searchHit : undefined}
            onPress={open}
            onLongPress={holdChat}
          />
        )
    }
  }
  const source = useConnectionSource()
  const pull = usePull(() => source.value().refresh())
  const list = useTopFor<DrawerRow>(query)
  return (
    <List
      ref={list}
      data={rows}
      keyExtractor={row => row.key}
      renderItem={({ item }) => draw(item)}
      ListHeaderComponent={query ? undefined : <PlaceRows path={path} ways={ways} />}
      ListEmptyComponent={
        <View style={{ paddingHorizontal: space.md, paddingVertical: space.xl }}>
          {query && search.loading ? (
            <ActivityIndicator color={colors.inkSecondary} />
          ) : query && search.error !== null ? (
            <Missing
              reason={t('No matches on this phone. Your computer couldn’t be searched.')}
              onRetry={search.refresh}
            />
          ) : query ? (
            <AppText variant="secondary" tone="inkSecondary">
              {t('Nothing matches.')}
            </AppText>
          ) : (
            <OnceTold>
              <AppText variant="secondary" tone="inkSecondary">
                {t('Your conversations will show up here.')}
              </AppText>
            </OnceTold>
          )}
        </View>
      }
      initialNumToRender={16}
      style={{ flex: 1 }}
      contentContainerStyle={{
        paddingTop: top,
        paddingBottom: bottom,
        paddingLeft: space.md,
        paddingRight: space.md + 8,
      }}
      showsVerticalScrollIndicator={false}
      contentInsetAdjustmentBehavior="never"
      keyboardDismissMode={dismissByDrag}
      onScrollBeginDrag={scrolling.onScrollBeginDrag}
      onScrollEndDrag={scrolling.onScrollEndDrag}
      onMomentumScrollBegin={scrolling.onMomentumScrollBegin}
      onMomentumScrollEnd={scrolling.onMomentumScrollEnd}
      refreshControl={
        <RefreshControl
          {...pull}
          progressViewOffset={top}
          tintColor={colors.inkSecondary}
          colors={[colors.accent]}
        />
      }
    />
  )
}

/** Opens what a row stands for; what is on screen already only needs the drawer gone. */
function useOpenRow(ways: DrawerWays): (row: RecentConversation) => void {
  const rememberSession = useInWorkspace(workspace => workspace.rememberSession)
  return useStableCallback(row => {
    const path = ways.path()
    if (row.key === rowKeyOf(path)) return ways.close()
    ways.leave(() => {
      // The lists may not know a chat that only a search found.
      if (row.kind === 'chat') rememberSession(row.chat)
      openConversation(addressOf(row), path)
    })
  })
}

function addressOf(row: RecentConversation) {
  if (row.kind === 'chat') return chatHref(row.chat.projectId, row.chat.id)
  if (row.kind === 'room') return { pathname: '/tarnbot-room/[roomId]', params: { roomId: row.room.id } }
  return { pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId: row.tarnbot.id } }
}

function useIsUnread(): (row: RecentConversation) => boolean {
  const tarnbots = useUnreadTarnbots(useInWorkspace(workspace => workspace.tarnbots))
  const { unreadRooms } = useTarnbotRoster()
  return row => {
    if (row.kind === 'chat') return false
    return row.kind === 'room' ? unreadRooms.has(row.room.id) : tarnbots.has(row.tarnbot.id)
  }
}
