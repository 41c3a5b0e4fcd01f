// Lists all Tarnbots and group chats of the computer in the user's own arrangement.
import { router } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import { WhenListsSynced } from '@/features/connection/WhenListsSynced'
import { useRosterSections, useTarnbotRooms, useTarnbotRoster } from '@/features/roster/roster'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { TarnbotGroupAvatar } from '@/features/roster/TarnbotGroupAvatar'
import { useTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useUnreadTarnbots } from '@/features/roster/unreadTarnbots'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { useDrawerSwipe, useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import Animated, { useAnimatedStyle, useSharedValue } from '@/platform/motion'
import { roomActivity } from '@/tarn/adapter/activityStatus'
import { type TarnbotFolder, withFolderCollapsed } from '@/tarn/tarnbots/tarnbotListPreferences'
import type { RosterEntry, RosterSection } from '@/tarn/tarnbots/tarnbotListSections'
import { resolveTarnbotDotStatus } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { List } from '@/ui/lists/List'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import { GlassMenu } from '@/ui/menus/GlassMenu'
import { SearchField } from '@/ui/search/SearchField'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useStableCallback } from '@/ui/useStableCallback'
import { roomDetail, rosterSectionTitle, tarnbotRowSubtitle } from '../tarnbotTexts'
import { DirectoryRow, ROW_FIGURE_SIZE } from './DirectoryRow'
import { formatLastMessageTime } from './formatLastMessageTime'
import { type FolderSheetMode, TarnbotFolderSheet } from './TarnbotFolderSheet'
import { TarnbotListSectionHeader } from './TarnbotListSectionHeader'
import { TarnbotOnboardingHero, TarnbotsLoadingSkeleton } from './TarnbotOnboardingHero'
import { useTarnbotRowMenuItems } from './useTarnbotRowMenuItems'

/**
 * Flattens the sections of the roster into one list of heading rows and entry rows, and surrounds
 * it with search, filters and menus. Tarnbots, rooms, archived Tarnbots and the search text go
 * into useRosterSections, and the preferences decide which folders are collapsed. A long press on
 * an entry or the menu button of a folder stores it in state, which opens a sheet. The menu items
 * can in turn set the folder mode, which opens the folder sheet. Code that gets a Row tells the
 * two kinds apart by the presence of "section" or "entry".
 */
type Row = { key: string; section: RosterSection } | { key: string; entry: RosterEntry }

/**
 * If the list has no rows, its empty component picks the first case that applies: placeholders
 * while loading, a note that the search found nothing, the reason why the Tarnbots couldn't be
 * read, and last the introduction. The order matters, because the introduction would otherwise
 * greet users whose Tarnbots are merely missing or filtered out by a search.
 */
export function TarnbotsScreen() {
  const t = useT()
  useDrawerSwipe()
  const { pageTop, bottom } = useSessionInsets()
  const { connected, restoring, working: isPairing, catalog, refresh } = useConnection()
  const hasTools = useTarnbotTools()
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  const { loaded: areRoomsLoaded } = useTarnbotRooms()
  const { rooms, unreadRooms } = useTarnbotRoster()
  const [{ leadId, folders, collapsedFolderIds }, updatePrefs] = useTarnbotPrefs()

  // Null means that the search field is hidden, and an empty string that it is open without text.
  // Closing it sets null and so drops the search text too.
  const [search, setSearch] = useState<string | null>(null)
  const [showHidden, setShowHidden] = useState(false)
  const [showArchived, setShowArchived] = useState(false)
  // Joined to a string, the same ids in the same order give an equal value even if the array is a
  // new one. The ids a and b become "a,b".
  const listedIds = tarnbots.map(({ id }) => id).join()
  const { data: archivedResponse } = useQueryResult(
    useCachedQuery('tarnbot.archived', showArchived ? {} : null),
    listedIds,
  )
  // The cached response can be older than the workspace, so Tarnbots that are active are taken
  // out. Otherwise a restored one could be listed twice and be treated as archived. If the
  // response holds a and b while b and c are active, only a remains. Without a response the result
  // is empty.
  const archived = useMemo(() => {
    const activeIds = new Set(tarnbots.map(({ id }) => id))
    return archivedResponse?.tarnbots.filter(({ id }) => !activeIds.has(id)) ?? []
  }, [archivedResponse, tarnbots])
  // Set to create by the "add" menu and handed to the menu items for the other modes. Because the
  // object is kept in state, it stays the same between renders, which TarnbotFolderSheet needs to
  // keep the typed text.
  const [folderMode, setFolderMode] = useState<FolderSheetMode | null>(null)
  /** The Tarnbot or group chat whose menu is open. */
  const [entryMenu, setEntryMenu] = useState<RosterEntry | null>(null)
  // The folder as it was when its menu was opened. The title of the sheet comes from this copy.
  const [folderMenu, setFolderMenu] = useState<TarnbotFolder | null>(null)

  const query = search ?? ''
  // Spaces alone don't count as a search, so they leave collapsed folders closed.
  const isSearching = query.trim() !== ''
  const sections = useRosterSections(tarnbots, rooms, { query, showHidden, archived })
  const unreadTarnbots = useUnreadTarnbots(tarnbots)
  const menuItems = useTarnbotRowMenuItems(setFolderMode)

  // Uses the filtered list, so an active Tarnbot never counts as archived. Rooms never do.
  const isArchived = (entry: RosterEntry) =>
    entry.kind === 'tarnbot' && archived.some(({ id }) => id === entry.tarnbot.id)
  // A search opens every folder, so that matches inside collapsed ones can be seen. The stored
  // state isn't changed and applies again after the search. Sections without a folder can't be
  // collapsed.
  const isCollapsed = ({ folderId }: RosterSection) =>
    folderId !== undefined && !isSearching && collapsedFolderIds.includes(folderId)
  // A section without a title gets no heading row, and a collapsed folder keeps only its heading.
  // A folder with three entries gives four rows when open and one when collapsed. Section ids and
  // entry keys end up in the same list of keys, so they must not coincide.
  const rows = sections.flatMap((section): Row[] => [
    ...(rosterSectionTitle(section, sections) ? [{ key: section.id, section }] : []),
    ...(isCollapsed(section) ? [] : section.entries.map(entry => ({ key: entry.key, entry }))),
  ])

  // While restoring, the placeholders replace even rows that are already known. The other two
  // cases apply only if there is nothing to show yet: no Tarnbots while the rooms are still
  // loading, or neither Tarnbots nor rooms while isPairing is set.
  const isLoading =
    restoring ||
    (connected && !areRoomsLoaded && tarnbots.length === 0) ||
    (isPairing && tarnbots.length === 0 && rooms.length === 0)
  // One folder is enough, even an empty one, so a user who has created a group sees it instead of
  // the introduction.
  const hasList = folders.length > 0 || sections.some(({ entries }) => entries.length > 0)

  // Opens the sheet for an entry. Rows call it on a long press, and archived ones on a normal
  // press too.
  const openMenu = useStableCallback((entry: RosterEntry) => {
    haptics.present()
    setEntryMenu(entry)
  })
  // A section without a matching folder passes no group, so its heading has neither a toggle nor a
  // menu.
  const renderHeader = (section: RosterSection) => {
    const folder = folders.find(({ id }) => id === section.folderId)
    return (
      <TarnbotListSectionHeader
        title={rosterSectionTitle(section, sections)}
        group={
          folder && {
            count: section.entries.length,
            collapsed: isCollapsed(section),
            onMenu() {
              haptics.selection()
              setFolderMenu(folder)
            },
            ...(!isSearching && {
              // Left out during a search. Every folder is then drawn open, so a press would store
              // it as collapsed without any visible change.
              onToggle() {
                haptics.selection()
                updatePrefs(prefs => withFolderCollapsed(prefs, folder.id, !isCollapsed(section)))
              },
            }),
          }
        }
      />
    )
  }

  // Connects the list's onScroll to PageTitle. As a shared value it changes without rendering the
  // screen again. Negative offsets, as in the bounce at the top, are stored as 0, so the title
  // doesn't grow beyond its normal size.
  const scrollOffset = useSharedValue(0)
  // The list gets NO_ROWS while loading and when there is nothing to list, which hands over to the
  // empty component. An entry has a divider only if the next row is an entry too, so none is drawn
  // above a heading or at the end. After the last row there is no next one, and the empty object
  // replaces it because "in" throws on undefined.
  return (
    <SessionScreen
      trailing={
        <View style={{ flexDirection: 'row', gap: space.md }}>
          <CircleButton
            icon={search === null ? 'search' : 'close'}
            label={t('Search')}
            on={search !== null}
            onPress={() => {
              haptics.selection()
              setSearch(search === null ? '' : null)
            }}
          />
          <GlassMenu
            label={t('Conversation filters')}
            icon="filter"
            size={sizes.iconButtonVisual}
            isTinted={showHidden || showArchived}
            align="end"
            popoverWidth={232}
            actions={[
              {
                label: t('Show hidden assistants'),
                selected: showHidden,
                onPress: () => setShowHidden(!showHidden),
              },
              {
                label: t('Show archived'),
                selected: showArchived,
                onPress: () => setShowArchived(!showArchived),
              },
            ]}
          />
          {hasTools && <NewMenu onNewGroup={() => setFolderMode({ kind: 'create' })} />}
        </View>
      }
    >
      <KeyboardAvoid behavior="padding" enabled={search !== null} style={{ flex: 1 }}>
        <List
          data={!isLoading && hasList ? rows : NO_ROWS}
          keyExtractor={({ key }) => key}
          initialNumToRender={12}
          windowSize={7}
          showsVerticalScrollIndicator={false}
          scrollEventThrottle={16}
          onScroll={({ nativeEvent }) => scrollOffset.set(Math.max(0, nativeEvent.contentOffset.y))}
          style={{ flex: 1 }}
          contentContainerStyle={{
            ...SETTINGS_PAGE_COLUMN_STYLE,
            paddingTop: pageTop + space.lg,
            paddingBottom: bottom + space.lg,
          }}
          ListHeaderComponent={
            <View style={{ gap: space.lg, paddingBottom: space.md }}>
              <PageTitle scrollOffset={scrollOffset}>{t('Tarnbots')}</PageTitle>
              {search !== null && (
                <SearchField
                  value={search}
                  onChangeText={setSearch}
                  placeholder={t('Search assistants or groups…')}
                  autoFocus
                />
              )}
            </View>
          }
          ListEmptyComponent={
            isLoading ? (
              <TarnbotsLoadingSkeleton />
            ) : isSearching ? (
              <AppText tone="inkSecondary" style={[CENTERED_TEXT, { paddingTop: space.xxxl }]}>
                {t('No matching assistants')}
              </AppText>
            ) : catalog.tarnbotsUnread !== undefined ? (
              <MissingContentNotice reason={catalog.tarnbotsUnread} onRetry={refresh} />
            ) : (
              <WhenListsSynced>
                <TarnbotOnboardingHero hasTools={hasTools} />
              </WhenListsSynced>
            )
          }
          // Group chats are loaded separately, so the list can contain them although the Tarnbots are missing.
          ListFooterComponent={
            !isLoading && hasList && tarnbots.length === 0 && catalog.tarnbotsUnread !== undefined ? (
              <MissingContentNotice reason={catalog.tarnbotsUnread} onRetry={refresh} />
            ) : undefined
          }
          renderItem={({ item, index }) =>
            'section' in item ? (
              renderHeader(item.section)
            ) : (
              <EntryRow
                entry={item.entry}
                isLead={item.entry.kind === 'tarnbot' && item.entry.tarnbot.id === leadId}
                isArchived={isArchived(item.entry)}
                isUnread={
                  item.entry.kind === 'room'
                    ? unreadRooms.has(item.entry.room.id)
                    : unreadTarnbots.has(item.entry.tarnbot.id)
                }
                hasDivider={'entry' in (rows[index + 1] ?? {})}
                onMenu={openMenu}
              />
            )
          }
        />
      </KeyboardAvoid>
      <ChoiceSheet
        open={entryMenu !== null}
        onClose={() => setEntryMenu(null)}
        title={entryMenu ? entryName(entryMenu) : ''}
        sections={entryMenu ? [menuItems.forEntry(entryMenu, isArchived(entryMenu))] : []}
      />
      <ChoiceSheet
        open={folderMenu !== null}
        onClose={() => setFolderMenu(null)}
        title={folderMenu?.name ?? ''}
        sections={folderMenu ? [menuItems.forFolder(folderMenu)] : []}
      />
      <TarnbotFolderSheet mode={folderMode} onClose={() => setFolderMode(null)} />
    </SessionScreen>
  )
}

/**
 * Defined outside the component, so the list gets the same array on every render instead of a new
 * empty one.
 */
const NO_ROWS: Row[] = []

const entryName = (entry: RosterEntry) => (entry.kind === 'room' ? entry.room : entry.tarnbot).name

/**
 * The first two entries open pages of their own. A conversation group is created in a sheet of
 * this screen, so the third entry calls back to it.
 */
function NewMenu({ onNewGroup }: { onNewGroup: () => void }) {
  const t = useT()
  return (
    <GlassMenu
      label={t('New Tarnbot')}
      icon="add"
      size={sizes.iconButtonVisual}
      align="end"
      popoverWidth={232}
      actions={[
        { label: t('New Tarnbot'), icon: 'sparkle', onPress: () => router.push('/tarnbot-new') },
        { label: t('New group chat'), icon: 'people', onPress: () => router.push('/tarnbot-room-new') },
        { label: t('New conversation group'), icon: 'folders', onPress: onNewGroup },
      ]}
    />
  )
}

/**
 * How far the list has to scroll until the title has reached its smallest and faintest state.
 */
const TITLE_FADE_DISTANCE = 48

/** Fades and shrinks while the list scrolls under the header. */
function PageTitle({ children, scrollOffset }: { children: string; scrollOffset: { get: () => number } }) {
  // The share grows from 0 to 1 over the fade distance and then stays at 1. After 24 of 48 it is
  // 0.5, which gives an opacity of 0.6 and a scale of 0.95. From 48 on they stay at 0.2 and 0.9,
  // so the title never vanishes completely. The scale starts from the left, which keeps the
  // title's left edge in place.
  const animatedStyle = useAnimatedStyle(() => {
    const share = Math.min(1, scrollOffset.get() / TITLE_FADE_DISTANCE)
    return { opacity: 1 - 0.8 * share, transform: [{ scale: 1 - 0.1 * share }] }
  })
  return (
    <Animated.View style={[{ transformOrigin: 'left' }, animatedStyle]}>
      <AppText variant="hero" tone="ink" role="heading">
        {children}
      </AppText>
    </Animated.View>
  )
}

interface EntryRowProps {
  entry: RosterEntry
  /**
   * Shows the pin. Always false for a room, since only a Tarnbot can match leadId.
   */
  isLead: boolean
  isArchived: boolean
  /**
   * Covers unread messages only. EntryRow itself adds the states in which the user is expected to
   * act.
   */
  isUnread: boolean
  /** True if another conversation follows in the same section. */
  hasDivider: boolean
  onMenu: (entry: RosterEntry) => void
}

/**
 * Draws a room or a Tarnbot with the same DirectoryRow. The branch for rooms returns early, so
 * below it the entry can only be a Tarnbot. A press that opens a conversation first closes the
 * drawer, if the screen has one.
 */
function EntryRow({ entry, isLead, isArchived, isUnread, hasDivider, onMenu }: EntryRowProps) {
  const { paper } = useColors()
  const drawer = useOptionalDrawerActions()
  const now = useComputerTime()
  const avatarProps = { size: ROW_FIGURE_SIZE, cutout: paper }
  const commonProps = {
    time: formatLastMessageTime(entry.at, now),
    hasDivider,
    onLongPress: () => onMenu(entry),
  }
  if (entry.kind === 'room') {
    const { id: roomId, name, members } = entry.room
    const activity = roomActivity(entry.room)
    // The dot gets the activity and the unread state separately. The row below combines them, so a
    // waiting room is highlighted even if all its messages have been read.
    const dot = resolveTarnbotDotStatus({ status: activity, unread: isUnread })
    return (
      <DirectoryRow
        {...commonProps}
        figure={<TarnbotGroupAvatar {...avatarProps} members={members} dotStatus={dot} />}
        name={name}
        detail={roomDetail(entry.room)}
        working={activity === 'working'}
        unread={isUnread || activity === 'waiting'}
        onPress={() => {
          drawer?.close()
          openConversationFromPage({ pathname: '/tarnbot-room/[roomId]', params: { roomId } })
        }}
      />
    )
  }
  const { id: tarnbotId, name, mascot, color, status } = entry.tarnbot
  // A Tarnbot that needs the user is highlighted like an unread one. Unlike for a room, the avatar
  // gets this combined value too, beside the status itself.
  const unread = isUnread || status === 'needs-you'
  return (
    <DirectoryRow
      {...commonProps}
      figure={<TarnbotAvatar {...avatarProps} icon={mascot} color={color} status={status} unread={unread} />}
      name={name}
      detail={tarnbotRowSubtitle(entry.tarnbot)}
      working={status === 'working'}
      pinned={isLead}
      archived={isArchived}
      unread={unread}
      onPress={() => {
        // An archived Tarnbot has no chat to open. Show its menu, which can restore it.
        if (isArchived) return onMenu(entry)
        drawer?.close()
        openConversationFromPage({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })
      }}
    />
  )
}
