// Lists the user's coordinated projects.

import { router, useIsFocused } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { usePinnedProjectIds, useProjectNotificationPrefs } from '@/features/projects/preferencesByProject'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import { KEYBOARD_DISMISS_MODE } from '@/platform/keyboardDismissMode'
import type { Hub } from '@/tarn/hubs/hubProjects'
import { Segments } from '@/ui/choices/Segments'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useScrollToTopOnSearch } from '@/ui/lists/useScrollToTopOnSearch'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeLabels'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useStableCallback } from '@/ui/useStableCallback'
import { filterAndSortHubs, type HubFilter } from './filterAndSortHubs'
import { HubListBottomBar, useHubListBottomBarHeight } from './HubListBottomBar'
import { HubRow } from './HubRow'
import { useHubs } from './useHubs'

/**
 * Keeps the filter and the search text as local state and derives the visible rows from them on
 * each render. The bottom bar edits the search, the segments in the list header edit the filter,
 * and both narrow the same list of hubs.
 */
export function HubsScreen() {
  const t = useT()
  // Passes on whether this screen has the focus, so the hook can tell a visible list from one
  // covered by another page. `hubs` is empty-valued until a list is there, which is different from
  // an empty array.
  const { hubs, error, refresh } = useHubs(useIsFocused())
  const { isPinned } = usePinnedProjectIds()
  const { modeOf } = useProjectNotificationPrefs()
  const [filter, setFilter] = useState<HubFilter>('all')
  // Null means that the search is closed, and an empty string that it is open with nothing typed.
  // The bottom bar switches between its buttons and the field on this difference.
  const [search, setSearch] = useState<string | null>(null)
  // One time for the whole list, so that the ages of all rows are measured from the same moment.
  const now = useComputerTime()
  // The list runs beneath the header and needs this height as top padding. Without a header the
  // context has no value, so 0 is used.
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const bottomBarHeight = useHubListBottomBarHeight()

  // Filtering doesn't care whether the search is closed or blank, so both become an empty string
  // here.
  const query = search ?? ''
  const rows = hubs ? filterAndSortHubs(hubs, { filter, query, isPinned }) : NO_HUBS
  // `refresh` is wrapped for the rows, because `HubRow` is memoized and a changing callback would
  // render them all again. `openHub` is wrapped for the same reason.
  const refreshList = useStableCallback(refresh)
  const list = useScrollToTopOnSearch<Hub>(query)
  const openHub = useStableCallback(({ id: hubId }: Hub) => {
    haptics.selection()
    openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId } })
  })
  // The empty list has three cases, checked in this order. An error with no hubs at all shows the
  // notice with a retry. Loaded hubs of which none pass the filter show a text, even if a later
  // request failed. Otherwise nothing has arrived yet, and placeholders are shown. A search of
  // only spaces counts as no search, so the text is then the one for the filter.
  return (
    <View style={{ flex: 1 }}>
      <List
        ref={list}
        data={rows}
        keyExtractor={({ id }) => id}
        showsVerticalScrollIndicator={false}
        keyboardDismissMode={KEYBOARD_DISMISS_MODE}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: headerHeight + space.lg,
          paddingBottom: bottomBarHeight,
        }}
        ListHeaderComponent={
          <View style={{ paddingBottom: space.lg }}>
            <Segments
              tabs
              options={[
                { value: 'all', label: t('All') },
                { value: 'pinned', label: t('Pinned') },
                { value: 'archived', label: t('Archived') },
              ]}
              value={filter}
              onChange={setFilter}
            />
          </View>
        }
        ListEmptyComponent={
          error && !hubs?.length ? (
            <MissingContentNotice reason={error} onRetry={refresh} />
          ) : hubs ? (
            <AppText tone="inkSecondary" style={[CENTERED_TEXT, { paddingVertical: space.xxxl }]}>
              {query.trim() ? t('No projects match (coordinated)') : t(EMPTY_TEXTS[filter])}
            </AppText>
          ) : (
            <View style={{ gap: space.md }}>
              {[0, 1, 2, 3].map(index => (
                <SkeletonCard key={index} hasAvatar />
              ))}
            </View>
          )
        }
        renderItem={({ item: hub }) => (
          <HubRow
            hub={hub}
            pinned={isPinned(hub.id)}
            notificationMode={modeOf(hub.id)}
            age={hub.updatedAt ? relativeTime(hub.updatedAt, now) : ''}
            onOpen={openHub}
            onChanged={refreshList}
          />
        )}
      />
      <HubListBottomBar search={search} onSearch={setSearch} onNew={() => router.push('/hubs/new')} />
    </View>
  )
}

/**
 * Defined outside the component, so that the list gets the same array on each render while the
 * hubs are loading.
 */
const NO_HUBS: Hub[] = []

/**
 * Translation keys by filter. The keys must match the values of `HubFilter`, because the screen
 * looks the text up with the selected filter.
 */
const EMPTY_TEXTS = {
  all: 'No projects yet (coordinated)',
  pinned: 'No pinned projects',
  archived: 'No archived projects',
} as const
