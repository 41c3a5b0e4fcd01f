// The way between chats: a new one, the pinned ones and the recent ones.
import { usePathname, useRouter } from 'expo-router'
import { memo, useDeferredValue, useEffect, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { chatHref, extractChatTarget, openConversation, openNewChat } from '@/features/chat/navigate'
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { noProject } from '@/features/sessions/chatPlace'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useDrawerOpen, useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { useShellT } from '@/features/shell/places/shellTexts'
import { useT } from '@/i18n'
import { AnimationsPaused } from '@/ui/activity/frameToggle'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import { SearchField } from '@/ui/search/SearchField'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeWords'
import { useStableCallback } from '@/ui/useStableCallback'
import { type RecentChat, recentConversations } from './recentConversations'

/**
 * Flattens the workspace's chats into one array of headings and chat rows, which a single list
 * draws under the search field and the link for a new chat. Typing changes the query at once,
 * while the rows are built from a deferred copy of it. The links and rows share one way of
 * leaving, which in a swipe-in drawer ties the navigation to the drawer's closing. The `pinned`
 * flag decides how the drawer leaves, which chat it highlights and whether its animations ever
 * pause.
 */
type Row = { kind: 'heading'; key: string; label: string } | RecentChat

export function WorkspaceDrawer({ pinned = false }: { pinned?: boolean }) {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const insets = useSafeAreaInsets()
  const router = useRouter()
  // May be missing, in which case `leaveFor` navigates straight away, just as it does in a pinned
  // drawer.
  const drawer = useOptionalDrawerActions()
  const open = useDrawerOpen()
  const [query, setQuery] = useState('')
  // Deferred so that a long list doesn't hold up the field while one types. The rows may lag a
  // keystroke behind `query`, which the field and the text for an empty list read directly.
  const rows = useRows(useDeferredValue(query))
  const path = usePathname()
  // On a path that names no chat this is undefined, and since it equals no chat's id, no row is
  // highlighted.
  const shown = extractChatTarget(path)?.sessionId
  // Called for a pinned drawer too, although its result is then ignored: hooks must run in the
  // same order on each render, and `pinned` can change.
  const shownBefore = useLater(shown)
  // The row of a chat that opens lies under it.
  const current = pinned ? shown : shownBefore

  /** A pinned drawer stays beside the settings, and may be asked for them again. */
  const openSettings = () => {
    // From a page below the settings, such as "/settings/x", this goes back to the settings
    // instead of stacking a second copy on top. From anywhere else there is nothing to go back to,
    // so they are pushed.
    if (path.startsWith('/settings')) router.dismissTo('/settings')
    else router.push('/settings')
  }
  /** The swipe-in drawer follows the new screen out; a pinned one stays. */
  const leaveFor = (navigate: () => void) => {
    haptics.selection()
    if (drawer && !pinned) drawer.closeThen(navigate)
    else navigate()
  }
  // `ChatRow` is memoized and compares its props by identity, so a new function on each render
  // would alone be enough to redraw every row. The row passes itself in, which lets all rows share
  // this one callback.
  const openChat = useStableCallback(({ chat }: RecentChat) =>
    leaveFor(() => openConversation(chatHref(chat.projectId, chat.id), path)),
  )
  // Pauses only a swipe-in drawer that is closed. A pinned one is in view whatever `open` says, so
  // it must keep moving.
  return (
    <AnimationsPaused value={!pinned && !open}>
      <View style={[styles.drawer, { paddingTop: insets.top + space.md }]}>
        <ComputerLine />
        <SearchField
          value={query}
          onChangeText={setQuery}
          placeholder={shellT('drawer.searchButton')}
          label={shellT('drawer.searchPlaceholder')}
          style={styles.search}
        />
        <DrawerLink
          icon="compose"
          label={shellT('drawer.newChat')}
          onPress={() => leaveFor(() => openNewChat())}
        />
        <List
          style={styles.list}
          data={rows}
          keyExtractor={row => row.key}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          showsVerticalScrollIndicator={false}
          ListEmptyComponent={
            <AppText variant="secondary" tone="inkSecondary" style={styles.empty}>
              {t(query.trim() ? 'Nothing matches.' : 'Your conversations will show up here.')}
            </AppText>
          }
          renderItem={({ item }) =>
            item.kind === 'heading' ? (
              <AppText variant="captionMedium" tone="inkHint" style={styles.heading}>
                {item.label}
              </AppText>
            ) : (
              <ChatRow row={item} current={item.chat.id === current} onOpen={openChat} />
            )
          }
        />
        <View style={{ paddingBottom: Math.max(insets.bottom, space.lg) }}>
          <DrawerLink
            icon="settings"
            label={shellT('drawer.settings')}
            onPress={() => leaveFor(openSettings)}
          />
        </View>
      </View>
    </AnimationsPaused>
  )
}

/** Until a chat has opened, nothing unseen is drawn. */
const OPENING_MS = 500

/**
 * Returns the first value at once, and later ones only after they have stood for `OPENING_MS`. If
 * A turns into B at 0 ms and into C at 300 ms, the result stays A until 800 ms and then becomes C;
 * B never shows.
 */
function useLater<Value>(value: Value): Value {
  const [late, setLate] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setLate(value), OPENING_MS)
    // Stops the timer of the value that was replaced, which would otherwise still deliver it, and
    // also the last one on unmount.
    return () => clearTimeout(timer)
  }, [value])
  return late
}

/**
 * Both groups keep the order of `recentConversations`, newest first, because filtering doesn't
 * reorder. A pinned chat appears only in its own group and not again among the recent ones.
 */
function useRows(query: string): Row[] {
  const shellT = useShellT()
  const { sessions, routeProjects } = useWorkspace()
  // A chat without a project that still waits to be sent has no other place yet.
  const projects = [...routeProjects, noProject()]
  // Without tarnbots and rooms the overload for chats applies, so the rows are typed as
  // `RecentChat` and have the `pinned` that is read next.
  const recents = recentConversations({ chats: sessions, projects, query })
  const pinned = recents.filter(row => row.pinned)
  const others = recents.filter(row => !row.pinned)
  // A group without rows gets no heading either. One pinned chat and two others make five rows; a
  // search that hits nothing makes none at all, and only then does the list show its text for the
  // empty case. The heading's key can't clash with a chat's, which starts with "chat:".
  const headed = (key: 'drawer.pinned' | 'drawer.recents', rows: RecentChat[]): Row[] =>
    rows.length > 0 ? [{ kind: 'heading', key, label: shellT(key) }, ...rows] : []
  return [...headed('drawer.pinned', pinned), ...headed('drawer.recents', others)]
}

function ComputerLine() {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const { connected } = useConnection()
  // The general name stands in only while the computer's own is null or undefined.
  const name = useComputerName() ?? t('Your computer')
  // `online` comes after `dot` in the style array and so overrides its faint colour; when not
  // connected, the `false` in its place is ignored.
  return (
    <View style={styles.computer}>
      <AppText variant="heading" tone="ink" numberOfLines={1} style={styles.grow}>
        {name}
      </AppText>
      <View style={[styles.dot, connected && styles.online]} />
      <AppText variant="caption" tone="inkSecondary">
        {shellT(connected ? 'drawer.online' : 'drawer.offline')}
      </AppText>
    </View>
  )
}

function DrawerLink({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) {
  const styles = useStyles()
  const { ink } = useColors()
  return (
    <RowButton accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={styles.row}>
      <Icon name={icon} color={ink} />
      <AppText variant="uiMedium" tone="ink">
        {label}
      </AppText>
    </RowButton>
  )
}

/**
 * `row` is compared by identity and `current` by value, so moving the highlight changes `current`
 * for just the row that loses it and the row that gains it.
 */
interface ChatRowProps {
  row: RecentChat
  current: boolean
  onOpen: (row: RecentChat) => void
}

const ChatRow = memo(function ChatRow({ row, current, onOpen }: ChatRowProps) {
  const t = useT()
  const styles = useStyles()
  // `||` rather than `??`, so that an empty title is replaced as well as a missing one.
  const title = row.chat.title || t('New chat')
  // All three texts are made and the status picks one, so the time shows only on an idle chat. A
  // waiting or working chat shows its state in the accent colour instead.
  const state = { waiting: t('Waiting for you'), working: t('Working…'), idle: relativeTime(row.at) }[
    row.status
  ]
  // The label puts into one phrase what the row shows in separate texts, such as "Fix login,
  // Website, Working…". A chat without a project has an empty name there, which is dropped so that
  // no stray comma is read out.
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={[title, row.project, state].filter(Boolean).join(', ')}
      accessibilityState={{ selected: current }}
      onPress={() => onOpen(row)}
      style={[styles.row, current && styles.current]}
    >
      <View style={styles.grow}>
        <AppText tone="ink" numberOfLines={1}>
          {title}
        </AppText>
        {row.project ? (
          <AppText variant="caption" tone="inkSecondary" numberOfLines={1}>
            {row.project}
          </AppText>
        ) : null}
      </View>
      <AppText variant="caption" tone={row.status === 'idle' ? 'inkSecondary' : 'accent'}>
        {state}
      </AppText>
    </RowButton>
  )
})

/**
 * In `grow`, `minWidth: 0` lets a text column become narrower than its content. Without it a long
 * title could push the state or the dot out of the row on the web instead of being cut off.
 */
const useStyles = themedStyles(colors => ({
  drawer: { flex: 1, paddingHorizontal: space.lg, backgroundColor: colors.drawer },
  grow: { flex: 1, minWidth: 0 },
  computer: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: sizes.touch,
    paddingHorizontal: space.md,
  },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.faint },
  online: { backgroundColor: colors.success },
  search: { marginVertical: space.md },
  list: { flex: 1 },
  empty: { paddingHorizontal: space.md, paddingVertical: space.xl },
  heading: { marginTop: space.xl, marginBottom: space.xs, paddingHorizontal: space.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.touch,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  current: { backgroundColor: colors.fillSecondary },
}))
