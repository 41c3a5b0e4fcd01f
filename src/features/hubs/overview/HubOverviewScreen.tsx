// Overview of one hub, a project whose coordinator directs other agents. Shows its chats grouped by state, its
// artifacts, its library and its pull requests.
import { router, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { type LayoutChangeEvent, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { chatHref, openConversationFromPage } from '@/features/shell/chatNavigation'
import { FLOATING_SEARCH_FIELD_HEIGHT, FloatingSearchField } from '@/features/shell/frame/FloatingSearchField'
import { SheetLayout, useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { openLibraryItem } from '@/features/tarnbots/profile/openLibraryItem'
import { type TextKey, useT } from '@/i18n'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useScrollToTopOnSearch } from '@/ui/lists/useScrollToTopOnSearch'
import { HeaderButton } from '@/ui/navigation/headerComponents'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useIsShortWindow } from '@/ui/windowShape'
import { ProjectSettingsSheet } from '../settings/ProjectSettingsSheet'
import { toProjectSettingsData } from '../settings/toProjectSettingsData'
import { useHub } from '../useHub'
import { ArtifactSheet } from './ArtifactSheet'
import { ArtifactsCarousel } from './ArtifactsCarousel'
import { HubStatusChips } from './HubStatusChips'
import { collectHubArtifacts, groupArtifactsByThread, type HubArtifact } from './hubArtifacts'
import { buildHubOverviewRows, type HubOverviewRow, type HubOverviewTab } from './hubOverviewRows'
import {
  EmptyListText,
  LibraryRow,
  ProjectOverviewLoadingSkeleton,
  PullRow,
  SectionHeader,
} from './hubOverviewRowViews'
import type { HubOverviewThread } from './hubThreadSections'
import { TabStrip } from './TabStrip'
import { ThreadRow } from './ThreadRow'
import { useHubPagesAndFiles } from './useHubPagesAndFiles'

/**
 * Typed as a `Record` over all tabs, so a new tab doesn't compile until it has a text here and in
 * `EMPTY_TEXTS`.
 */
const SEARCH_PLACEHOLDERS: Record<HubOverviewTab, TextKey> = {
  threads: 'Search threads',
  library: 'Search library',
  pulls: 'Search pull requests',
}
const EMPTY_TEXTS: Record<HubOverviewTab, TextKey> = {
  threads: 'No threads yet',
  library: 'Nothing here yet.',
  pulls: 'No pull requests yet',
}

/**
 * Also part of the offset that `useScrollToResults` computes, so the list's padding and that
 * offset have to use the same constant.
 */
const LIST_PADDING_TOP = space.lg

/**
 * The `key` remounts the overview when the route changes to another hub. Without it, the tab,
 * search text, collapsed sections and opened artifact of the previous hub would carry over.
 */
export function HubOverviewScreen() {
  const { hubId = '' } = useRouteParams<{ hubId?: string }>()
  return (
    <SheetLayout top={useContext(HeaderHeightContext) ?? 0}>
      <Overview key={hubId} hubId={hubId} />
    </SheetLayout>
  )
}

/**
 * Combines the hub from `useHub` with the pages, outputs and library files from
 * `useHubPagesAndFiles`, and turns them into the rows of the selected tab. The search text and the
 * collapsed sections feed into the same rows, so a change to either only needs a new render and no
 * request.
 */
function Overview({ hubId }: { hubId: string }) {
  const t = useT()
  const now = useComputerTime()
  const { connected, command } = useConnection()
  const { overview, isDeleted, error, refresh, onHubChange } = useHub(hubId, { refreshOnListChanges: true })
  // Hide the last known overview of a deleted hub, because none of its actions would work any more.
  const hub = isDeleted ? null : overview
  const { pages, outputs, library, refresh: refreshSources } = useHubPagesAndFiles(hubId, onHubChange)
  // An empty list here can also mean that the library hasn't loaded. `isLoaded` tells the two
  // apart.
  const files = library.data?.files ?? []

  const [tab, setTab] = useState<HubOverviewTab>('threads')
  const [query, setQuery] = useState('')
  // Shared by all tabs and not cleared when the tab changes, so sections keep their state while
  // the user moves between tabs.
  const [collapsedKeys, setCollapsedKeys] = useState<ReadonlySet<string>>(new Set())
  const { list, measureAbove } = useScrollToResults(query)
  // Holds only the id. `ArtifactSheet` looks the artifact up in the current list, so its title
  // follows a refresh.
  const [openedId, setOpenedId] = useState<string | null>(null)
  const [isSettingsOpen, setIsSettingsOpen] = useState(false)

  // Sources that haven't loaded count as empty, so artifacts appear as soon as any source has
  // some, without waiting for the others. Without a hub there are none, which also hides the
  // carousel.
  const artifacts = hub
    ? collectHubArtifacts({
        hub,
        pages: pages.data?.pages ?? [],
        outputs: outputs.data?.outputs ?? [],
        files,
      })
    : []
  // Grouped from all artifacts, not from the search results, so a thread found by the search still
  // shows everything that belongs to it.
  const artifactsByThread = groupArtifactsByThread(artifacts)
  // Only the library tab waits for the library. With the hub loaded and the library still missing,
  // the library tab counts as not loaded while the threads and pull requests can already be shown.
  const isLoaded = hub !== null && (tab !== 'library' || library.data !== null)
  const rows = isLoaded
    ? buildHubOverviewRows({ tab, threads: hub.threads, files, query, collapsedKeys })
    : []

  const refreshAll = async () => {
    await Promise.all([refresh(), refreshSources()])
  }
  // Sends the opposite of the state in the row and refreshes only after the command succeeded. The
  // empty second handler swallows a failure of the command itself.
  const togglePin = async ({ id: threadId, pinned }: HubOverviewThread) => {
    haptics.selection()
    // If the request fails, the row keeps showing the current state.
    await command('projectHubs.pinThread', { threadId, pinned: !pinned }).then(refresh, () => {})
  }
  const openThread = useOpenThread(hubId)
  // The library viewer was made for Tarnbots, but also opens the files of a hub. It gets the hub's id as `tarnbotId`.
  const openFile = (file: LibraryItem) =>
    openLibraryItem(file, { tarnbotId: hubId, root: library.data?.root ?? '', items: files })
  const openSettings = () => {
    haptics.selection()
    setIsSettingsOpen(true)
  }
  const openArtifact = ({ id }: HubArtifact) => {
    haptics.selection()
    setOpenedId(id)
  }

  // Picks the error that concerns the selected tab. The pull request rows are built from the hub's
  // own threads, so that tab has no source of its own that could fail. For threads, an error of
  // the pages hides one of the outputs.
  const tabError = { threads: pages.error ?? outputs.error, library: library.error, pulls: null }[tab]
  // An error of the hub itself comes before one of the tab, because without the hub no tab has any
  // rows.
  const missingReason = useMissingContentReason(isLoaded, error ?? tabError)
  // A deleted hub keeps the plain error from `useHub`, because a reason about the connection would
  // not explain why the hub is gone.
  const errorText = isDeleted ? error : missingReason
  // Replaces this page instead of pushing a new one, so going back from the list doesn't lead to a
  // deleted hub.
  const openHubList = () => router.replace('/hubs')
  const { pageTop, dockBottom } = useSessionInsets()
  // The list's header shows one of three states. With an error and nothing loaded, it is the full
  // notice with a retry. With an error over loaded content or for a deleted hub, it is a line of
  // text with a button. Without an error, it is the skeleton until loading is done. `hub &&
  // openedId` closes the artifact sheet once the hub is deleted. The settings sheet gets
  // `overview` instead of `hub`, so a deletion doesn't take its data away while it closes.
  return (
    <View style={{ flex: 1, paddingTop: pageTop }}>
      <Stack.Screen
        options={{
          title: hub?.name ?? t('Overview'),
          ...androidBackHeader(
            hub ? <HubTitle {...hub} /> : t('Overview'),
            !isDeleted && (
              <HeaderButton icon="settings" label={t('Project settings')} onPress={openSettings} />
            ),
          ),
        }}
      />
      {!isDeleted && (
        <TabStrip
          tabs={[
            { tab: 'threads', label: t('Threads') },
            { tab: 'library', label: t('Library') },
            { tab: 'pulls', label: 'PR' },
          ]}
          selectedTab={tab}
          onSelect={next => {
            // Changing the tab also clears the search text. Otherwise, a search for a thread would
            // go on filtering the files or pull requests.
            setTab(next)
            setQuery('')
          }}
        />
      )}
      <List
        // Each tab gets a new list, which starts at the top.
        key={tab}
        ref={list}
        data={rows}
        keyExtractor={({ key }) => key}
        initialNumToRender={14}
        windowSize={7}
        showsVerticalScrollIndicator={false}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: LIST_PADDING_TOP,
          paddingBottom: dockBottom + FLOATING_SEARCH_FIELD_HEIGHT + space.xl,
        }}
        ListHeaderComponent={
          <View onLayout={measureAbove} style={{ gap: space.lg }}>
            {errorText && !isDeleted && !isLoaded && (
              <MissingContentNotice reason={errorText} onRetry={refreshAll} />
            )}
            {errorText && (isDeleted || isLoaded) && (
              <ErrorWithAction reason={errorText}>
                {isDeleted ? (
                  <PillButton label={t('Projects (coordinated)')} onPress={openHubList} />
                ) : (
                  connected && <PillButton label={t('Try again')} onPress={() => void refreshAll()} />
                )}
              </ErrorWithAction>
            )}
            {!isLoaded && !errorText && <ProjectOverviewLoadingSkeleton />}
            {hub && isLoaded && !hub.fault && <HubStatusChips hub={hub} onUsage={openSettings} />}
            {tab === 'threads' && artifacts.length > 0 && (
              <ArtifactsCarousel artifacts={artifacts} now={now} onOpen={openArtifact} />
            )}
          </View>
        }
        ListEmptyComponent={
          isLoaded && !errorText ? (
            <EmptyListText>{query.trim() ? t('Nothing matches.') : t(EMPTY_TEXTS[tab])}</EmptyListText>
          ) : undefined
        }
        renderItem={({ item: row }) => {
          // Rows have no type field. The property they carry tells them apart: `section`, `pull`
          // or `file`, and whatever is left is a thread.
          if ('section' in row) {
            const { title, threads } = row.section
            // Three entries read "(3)" on the pull request tab and "· 3" on the others.
            const count = tab === 'pulls' ? `(${threads.length})` : `· ${threads.length}`
            return (
              <SectionHeader
                label={`${t(title)} ${count}`}
                open={row.isOpen}
                onPress={() => setCollapsedKeys(toggleKey(collapsedKeys, row.key))}
              />
            )
          }
          if ('pull' in row) return <PullRow thread={row.pull} />
          if ('file' in row)
            return <LibraryRow item={row.file} now={now} onPress={() => openFile(row.file)} />
          return (
            <View style={row.isFaded && { opacity: 0.92 }}>
              <ThreadRow
                thread={row.thread}
                artifacts={artifactsByThread.get(row.thread.id) ?? []}
                now={now}
                onPress={() => openThread(row.thread)}
                onTogglePin={() => void togglePin(row.thread)}
                onOpenArtifact={openArtifact}
              />
            </View>
          )
        }}
      />
      {!isDeleted && (
        <FloatingSearchField
          value={query}
          onChangeText={setQuery}
          placeholder={t(SEARCH_PLACEHOLDERS[tab])}
          background="sheet"
        />
      )}
      <ArtifactSheet
        artifacts={artifacts}
        openedId={hub && openedId}
        coordinatorThreadId={hub?.coordinatorThreadId ?? ''}
        onClose={() => setOpenedId(null)}
        onSavedToSpace={() => void refreshAll()}
      />
      <MountOnFirstOpen open={isSettingsOpen}>
        {() => (
          <ProjectSettingsSheet
            open={isSettingsOpen && !isDeleted}
            data={toProjectSettingsData(hubId, overview)}
            error={error}
            onClose={() => setIsSettingsOpen(false)}
            onUpdated={refresh}
            onDeleted={openHubList}
          />
        )}
      </MountOnFirstOpen>
    </View>
  )
}

/**
 * Scrolls to the top whenever the search text changes. In a short window, scrolls to the search results instead.
 * Otherwise, only the content above them would be visible, for example while a browser's keyboard is open.
 */
function useScrollToResults(query: string) {
  // Part of the effect's dependencies below, so the list also scrolls when the window becomes
  // short after typing has begun, such as when a keyboard takes up its space.
  const isShortWindow = useIsShortWindow()
  // Supplies the list's ref. It is called before the effect below because React runs effects in
  // the order they are declared, so the scroll to the results comes after any effect of this hook.
  const list = useScrollToTopOnSearch<HubOverviewRow>(query)
  // A ref, because a new height should not render the screen again or move the list by itself.
  // Until the first layout it is 0, the top of the list.
  const resultsOffset = useRef(0)
  useEffect(() => {
    // An empty search text is skipped, so clearing the search doesn't jump past the content above
    // the rows.
    if (query && isShortWindow)
      list.current?.scrollToOffset({ offset: resultsOffset.current, animated: false })
  }, [query, isShortWindow, list])
  const measureAbove = ({ nativeEvent }: LayoutChangeEvent) => {
    // The header starts below the list's top padding, so both count. A header 240 high puts the
    // first row at 240 plus `LIST_PADDING_TOP`. It is measured again whenever the header's height
    // changes, such as when the carousel is collapsed.
    resultsOffset.current = LIST_PADDING_TOP + nativeEvent.layout.height
  }
  return { list, measureAbove }
}

function toggleKey(keys: ReadonlySet<string>, key: string): ReadonlySet<string> {
  // Works on a copy, because React would ignore a state update with the same set.
  const next = new Set(keys)
  // `delete` returns false if the key was not in the set, and only then is it added. From {a},
  // toggling a gives an empty set, and toggling b gives {a, b}.
  if (!next.delete(key)) next.add(key)
  return next
}

function HubTitle({ name, coordinatorIcon, coordinatorColor }: HubOverview) {
  // `minWidth: 0` and the shrinking text let a long name be cut off in one line instead of pushing
  // the header's button away.
  return (
    <View style={{ flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: space.md }}>
      <ProjectGlyph icon={coordinatorIcon} color={coordinatorColor} size={26} />
      <AppText variant="heading" tone="ink" role="heading" numberOfLines={1} style={{ flexShrink: 1 }}>
        {name}
      </AppText>
    </View>
  )
}

/** Explains what went wrong, with a button for what the user can do about it. */
function ErrorWithAction({ reason, children }: { reason: string; children: ReactNode }) {
  // `children` may be false, as when the computer is not connected. Then only the reason is shown,
  // without a button.
  return (
    <View style={{ alignItems: 'flex-start', gap: space.md }}>
      <AppText variant="secondary" tone="deletions">
        {reason}
      </AppText>
      {children}
    </View>
  )
}

/** Returns a function that opens a chat of the hub. Chats that work in another project open on that project's page. */
function useOpenThread(hubId: string) {
  // Selects only the projects that have a route, so other parts of the workspace don't matter
  // here.
  const projects = useWorkspaceSelector(({ routeProjects }) => routeProjects)
  return ({ id, projectId, title }: HubOverviewThread) => {
    haptics.selection()
    // Any chat whose project is not in this list opens on the hub's own chat page, which needs the
    // hub's id as well as the thread's.
    if (projects.some(project => project.id === projectId)) {
      const { pathname, params } = chatHref(projectId, id)
      // The title is spread in last, so it wins over a title that `chatHref` might have set.
      openConversationFromPage({ pathname, params: { ...params, title } })
    } else openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId, threadId: id, title } })
  }
}
