// Everything about one hub at a glance: its chats by how they stand, what came out of them, its files and its pull
// requests.
import { router, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { type LayoutChangeEvent, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { FloatingSearch, SEARCH_BAND } from '@/features/shell/frame/FloatingSearch'
import { SheetLayout, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { chatHref, openConversationFromPage } from '@/features/shell/navigate'
import { openLibraryItem } from '@/features/tarnbots/profile/openLibraryItem'
import { type TextKey, useT } from '@/i18n'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List, type ListHandle } from '@/ui/lists/List'
import { HeaderButton } from '@/ui/navigation/headerPieces'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ProjectGlyph } from '@/ui/projects/ProjectGlyph'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { useIsLow } from '@/ui/windowShape'
import { ProjectSettingsSheet } from '../settings/ProjectSettingsSheet'
import { settingsData } from '../settings/settingsData'
import { useHub } from '../useHub'
import { ArtifactSheet } from './ArtifactSheet'
import { ArtifactsCarousel } from './ArtifactsCarousel'
import { artifactsByThread, type HubArtifact, hubArtifacts } from './artifacts'
import { HubFacts } from './HubFacts'
import { type OverviewRow, type OverviewTab, overviewRows } from './overviewRows'
import { Empty, LibraryRow, ProjectOverviewLoadingSkeleton, PullRow, SectionHeader } from './rows'
import type { OverviewThread } from './sections'
import { TabStrip } from './TabStrip'
import { ThreadRow } from './ThreadRow'
import { useHubSources } from './useHubSources'

const SEARCH_PLACEHOLDERS: Record<OverviewTab, TextKey> = {
  threads: 'Search threads',
  library: 'Search library',
  pulls: 'Search pull requests',
}
const NOTHING_YET: Record<OverviewTab, TextKey> = {
  threads: 'No threads yet',
  library: 'Nothing here yet.',
  pulls: 'No pull requests yet',
}

const LIST_TOP = space.lg

export function HubOverviewScreen() {
  const { hubId = '' } = useAddressParams<{ hubId?: string }>()
  return (
    <SheetLayout top={useContext(HeaderHeightContext) ?? 0}>
      <Overview key={hubId} hubId={hubId} />
    </SheetLayout>
  )
}

function Overview({ hubId }: { hubId: string }) {
  const t = useT()
  const now = useMinute()
  const { connected, command } = useConnection()
  const { overview, isGone, error, refresh, onNews } = useHub(hubId, { withEveryChat: true })
  // Nothing can be done any more with what was known of one that is gone.
  const hub = isGone ? null : overview
  const { pages, outputs, library, refresh: refreshSources } = useHubSources(hubId, onNews)
  const files = library.data?.files ?? []

  const [tab, setTab] = useState<OverviewTab>('threads')
  const [query, setQuery] = useState('')
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const { list, measureAbove } = useFoundInSight(query)
  const [openedId, setOpenedId] = useState<string | null>(null)
  const [showsSettings, setShowsSettings] = useState(false)

  const artifacts = hub
    ? hubArtifacts({
        hub,
        pages: pages.data?.pages ?? [],
        outputs: outputs.data?.outputs ?? [],
        files,
      })
    : []
  const byThread = artifactsByThread(artifacts)
  const isLoaded = hub !== null && (tab !== 'library' || library.data !== null)
  const rows = isLoaded ? overviewRows({ tab, threads: hub.threads, files, query, folded }) : []

  const readAgain = async () => {
    await Promise.all([refresh(), refreshSources()])
  }
  const togglePin = async ({ id: threadId, pinned }: OverviewThread) => {
    haptics.selection()
    // One that can't be pinned now stays as it is shown.
    await command('projectHubs.pinThread', { threadId, pinned: !pinned }).then(refresh, () => {})
  }
  const openThread = useOpenThread(hubId)
  // Hubs keep their files as Tarnbots do.
  const openFile = (file: LibraryItem) =>
    openLibraryItem(file, { tarnbotId: hubId, root: library.data?.root ?? '', items: files })
  const openSettings = () => {
    haptics.selection()
    setShowsSettings(true)
  }
  const openArtifact = ({ id }: HubArtifact) => {
    haptics.selection()
    setOpenedId(id)
  }

  const ofTab = { threads: pages.error ?? outputs.error, library: library.error, pulls: null }[tab]
  const whyMissing = useWhyMissing(isLoaded, error ?? ofTab)
  const fault = isGone ? error : whyMissing
  const toHubs = () => router.replace('/hubs')
  const { pageTop, dockBottom } = useSessionInsets()
  return (
    <View style={{ flex: 1, paddingTop: pageTop }}>
      <Stack.Screen
        options={{
          title: hub?.name ?? t('Overview'),
          ...androidBackHeader(
            hub ? <HubTitle {...hub} /> : t('Overview'),
            !isGone && <HeaderButton icon="settings" label={t('Project settings')} onPress={openSettings} />,
          ),
        }}
      />
      {!isGone && (
        <TabStrip
          tabs={[
            { tab: 'threads', label: t('Threads') },
            { tab: 'library', label: t('Library') },
            { tab: 'pulls', label: 'PR' },
          ]}
          chosen={tab}
          onChoose={next => {
            setTab(next)
            setQuery('')
          }}
        />
      )}
      <List
        // Each page begins at its top.
        key={tab}
        ref={list}
        data={rows}
        keyExtractor={({ key }) => key}
        initialNumToRender={14}
        windowSize={7}
        showsVerticalScrollIndicator={false}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          paddingTop: LIST_TOP,
          paddingBottom: dockBottom + SEARCH_BAND + space.xl,
        }}
        ListHeaderComponent={
          <View onLayout={measureAbove} style={{ gap: space.lg }}>
            {fault && !isGone && !isLoaded && <Missing reason={fault} onRetry={readAgain} />}
            {fault && (isGone || isLoaded) && (
              <Fault reason={fault}>
                {isGone ? (
                  <PillButton label={t('Projects (coordinated)')} onPress={toHubs} />
                ) : (
                  connected && <PillButton label={t('Try again')} onPress={() => void readAgain()} />
                )}
              </Fault>
            )}
            {!isLoaded && !fault && <ProjectOverviewLoadingSkeleton />}
            {hub && isLoaded && !hub.fault && <HubFacts hub={hub} onUsage={openSettings} />}
            {tab === 'threads' && artifacts.length > 0 && (
              <ArtifactsCarousel artifacts={artifacts} now={now} onOpen={openArtifact} />
            )}
          </View>
        }
        ListEmptyComponent={
          isLoaded && !fault ? (
            <Empty>{query.trim() ? t('Nothing matches.') : t(NOTHING_YET[tab])}</Empty>
          ) : undefined
        }
        renderItem={({ item: row }) => {
          if ('section' in row) {
            const { title, threads } = row.section
            const count = tab === 'pulls' ? `(${threads.length})` : `· ${threads.length}`
            return (
              <SectionHeader
                label={`${t(title)} ${count}`}
                open={row.isOpen}
                onPress={() => setFolded(toggled(folded, row.key))}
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
                artifacts={byThread.get(row.thread.id) ?? []}
                now={now}
                onPress={() => openThread(row.thread)}
                onTogglePin={() => void togglePin(row.thread)}
                onOpenArtifact={openArtifact}
              />
            </View>
          )
        }}
      />
      {!isGone && (
        <FloatingSearch
          value={query}
          onChangeText={setQuery}
          placeholder={t(SEARCH_PLACEHOLDERS[tab])}
          ground="sheet"
        />
      )}
      <ArtifactSheet
        artifacts={artifacts}
        openedId={openedId}
        coordinatorThreadId={hub?.coordinatorThreadId ?? ''}
        onClose={() => setOpenedId(null)}
        onSavedToSpace={() => void readAgain()}
      />
      <FromFirstOpening open={showsSettings}>
        {() => (
          <ProjectSettingsSheet
            open={showsSettings && !isGone}
            data={settingsData(hubId, overview)}
            error={error}
            onClose={() => setShowsSettings(false)}
            onUpdated={refresh}
            onDeleted={toHubs}
          />
        )}
      </FromFirstOpening>
    </View>
  )
}

/** In a low window, as above a browser's keyboard, what stands above the rows leaves none of them in sight. */
function useFoundInSight(query: string) {
  const isLow = useIsLow()
  const list = useRef<ListHandle<OverviewRow>>(null)
  const above = useRef(0)
  useEffect(() => {
    if (query && isLow) list.current?.scrollToOffset({ offset: above.current, animated: false })
  }, [query, isLow])
  const measureAbove = ({ nativeEvent }: LayoutChangeEvent) => {
    above.current = LIST_TOP + nativeEvent.layout.height
  }
  return { list, measureAbove }
}

function toggled(keys: ReadonlySet<string>, key: string): ReadonlySet<string> {
  const next = new Set(keys)
  if (!next.delete(key)) next.add(key)
  return next
}

function HubTitle({ name, coordinatorIcon, coordinatorColor }: HubOverview) {
  return (
    <View style={{ flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: space.md }}>
      <ProjectGlyph icon={coordinatorIcon} color={coordinatorColor} size={26} />
      <AppText variant="heading" tone="ink" role="heading" numberOfLines={1} style={{ flexShrink: 1 }}>
        {name}
      </AppText>
    </View>
  )
}

/** Why something is missing, and what can be done instead. */
function Fault({ reason, children }: { reason: string; children: ReactNode }) {
  return (
    <View style={{ alignItems: 'flex-start', gap: space.md }}>
      <AppText variant="secondary" tone="deletions">
        {reason}
      </AppText>
      {children}
    </View>
  )
}

/** Work in a project of the computer opens as that project's chat, any other within the hub. */
function useOpenThread(hubId: string) {
  const projects = useInWorkspace(({ routeProjects }) => routeProjects)
  return ({ id, projectId, title }: OverviewThread) => {
    haptics.selection()
    if (projects.some(project => project.id === projectId)) {
      const { pathname, params } = chatHref(projectId, id)
      openConversationFromPage({ pathname, params: { ...params, title } })
    } else openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId, threadId: id, title } })
  }
}
