// The user's coordinated projects.

import { router, useIsFocused } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { usePinnedProjectIds, useProjectNotificationPrefs } from '@/features/projects/projectPreferences'
import { openConversationFromPage } from '@/features/shell/navigate'
import { useT } from '@/i18n'
import { dismissByDrag } from '@/platform/dismissByDrag'
import type { Hub } from '@/tarn/hubs/hubs'
import { Segments } from '@/ui/choices/Segments'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useTopFor } from '@/ui/lists/useTopFor'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { space } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeWords'
import { useMinute } from '@/ui/time/useMinute'
import { useStableCallback } from '@/ui/useStableCallback'
import { HubRow } from './HubRow'
import { HubsDock, useDockRoom } from './HubsDock'
import { type HubFilter, shownHubs } from './shownHubs'
import { useHubs } from './useHubs'

export function HubsScreen() {
  const t = useT()
  const { hubs, error, refresh } = useHubs(useIsFocused())
  const { isPinned } = usePinnedProjectIds()
  const { modeOf } = useProjectNotificationPrefs()
  const [filter, setFilter] = useState<HubFilter>('all')
  const [search, setSearch] = useState<string | null>(null)
  const now = useMinute()
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const room = useDockRoom()

  const query = search ?? ''
  const rows = hubs ? shownHubs(hubs, { filter, query, isPinned }) : NONE
  const changed = useStableCallback(refresh)
  const list = useTopFor<Hub>(query)
  const open = useStableCallback(({ id: hubId }: Hub) => {
    haptics.selection()
    openConversationFromPage({ pathname: '/hub-chat/[hubId]', params: { hubId } })
  })
  return (
    <View style={{ flex: 1 }}>
      <List
        ref={list}
        data={rows}
        keyExtractor={({ id }) => id}
        showsVerticalScrollIndicator={false}
        keyboardDismissMode={dismissByDrag}
        style={{ flex: 1 }}
        contentContainerStyle={{ ...PAGE_COLUMN, paddingTop: headerHeight + space.lg, paddingBottom: room }}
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
            <Missing reason={error} onRetry={refresh} />
          ) : hubs ? (
            <AppText tone="inkSecondary" style={[CENTERED_TEXT, { paddingVertical: space.xxxl }]}>
              {query.trim() ? t('No projects match (coordinated)') : t(EMPTY[filter])}
            </AppText>
          ) : (
            <View style={{ gap: space.md }}>
              {[0, 1, 2, 3].map(place => (
                <SkeletonCard key={place} hasAvatar />
              ))}
            </View>
          )
        }
        renderItem={({ item: hub }) => (
          <HubRow
            hub={hub}
            pinned={isPinned(hub.id)}
            mode={modeOf(hub.id)}
            age={hub.updatedAt ? relativeTime(hub.updatedAt, now) : ''}
            onOpen={open}
            onChanged={changed}
          />
        )}
      />
      <HubsDock search={search} onSearch={setSearch} onNew={() => router.push('/hubs/new')} />
    </View>
  )
}

const NONE: Hub[] = []

const EMPTY = {
  all: 'No projects yet (coordinated)',
  pinned: 'No pinned projects',
  archived: 'No archived projects',
} as const
