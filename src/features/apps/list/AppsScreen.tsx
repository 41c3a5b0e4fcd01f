// Everything that extends what the agents on the computer can do, in one list.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useMemo, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { sharedName } from '@/features/shell/places/places'
import { type InEachLanguage, useLanguage, useT } from '@/i18n'
import { dismissByDrag } from '@/platform/dismissByDrag'
import { RefreshControl } from '@/platform/refreshControl'
import type { AppItem, ShelfKey } from '@/tarn/apps/records'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useTopFor } from '@/ui/lists/useTopFor'
import { tabHeader } from '@/ui/settings/androidBackHeader'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { useStableCallback } from '@/ui/useStableCallback'
import { type BrowseSection, browse, matchesTab, shelvesPresent } from '../appListings'
import { shelfLabel } from '../appWording'
import { qrTarget, type ServicePluginQrTarget } from '../qr/qrTarget'
import { ServicePluginQrSheet } from '../qr/ServicePluginQrSheet'
import { useAppRoutes } from '../useAppRoutes'
import { useApps, useAppsStore } from '../useApps'
import { APP_ROW_INSET, AppRow } from './AppRow'
import { AppsSearchBar, SEARCH_REACH } from './AppsSearchBar'
import { FilterBar } from './FilterBar'
import { type Filters, filtersOf, isFromTarn } from './filters'
import { HeaderActions } from './HeaderActions'
import { ManageSheet } from './ManageSheet'
import { NoApps } from './NoApps'
import { UnreadLists } from './UnreadLists'
import { useConnectFromRow } from './useConnectFromRow'

const ROWS_AT_ONCE = 12

/** Services for daily life are mostly made for people in China. */
const LIFE_FIRST: InEachLanguage<boolean> = { en: false, zh: true }

export function AppsScreen() {
  const routes = useAppRoutes()
  const store = useAppsStore()
  const { items, busy, waiting, loading, complete, error } = useApps()
  const pull = usePull(store.refresh)
  const nothingSaved = useNothingSaved()
  const { muted } = useColors()

  const [query, setQuery] = useState('')
  const [filters, setFilters] = useState(() => filtersOf('all'))
  const [managing, setManaging] = useState(false)
  const [scanned, setScanned] = useState<ServicePluginQrTarget | null>(null)

  const lifeFirst = LIFE_FIRST[useLanguage()]
  const { rows, shelves, hasOfficial, shelf } = useShownRows(items, query, filters, lifeFirst)

  const open = useStableCallback((item: AppItem) => routes.openItem(item.id))
  const connect = useConnectFromRow(open)
  const act = useStableCallback((item: AppItem) => {
    const target = qrTarget(item)
    if (!target) return connect(item)
    haptics.selection()
    setScanned(target)
  })

  const list = useTopFor<ShownRow>(query)
  const title = sharedName('plugins')
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const { dockBottom } = useSessionInsets()
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{ title, ...tabHeader(title, <HeaderActions onManage={() => setManaging(true)} />) }}
      />
      <List
        ref={list}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          paddingTop: headerHeight + space.lg,
          paddingBottom: dockBottom + SEARCH_REACH,
        }}
        showsVerticalScrollIndicator={false}
        keyboardDismissMode={dismissByDrag}
        refreshControl={
          <RefreshControl {...pull} progressViewOffset={headerHeight} tintColor={muted} colors={[muted]} />
        }
        data={rows}
        initialNumToRender={ROWS_AT_ONCE}
        keyExtractor={row => row.key}
        ListHeaderComponent={
          <View style={{ gap: space.lg }}>
            <FilterBar
              filters={{ ...filters, shelf }}
              onChange={setFilters}
              shelves={shelves}
              hasOfficial={hasOfficial}
            />
            {!nothingSaved && <UnreadLists tab={filters.tab} />}
          </View>
        }
        ListEmptyComponent={
          nothingSaved && !complete ? (
            <Missing reason={nothingSaved} />
          ) : (
            <NoApps loading={loading} error={error} searching={query.trim() !== ''} onRetry={store.refresh} />
          )
        }
        ListFooterComponent={
          rows.length > 0 && nothingSaved && !complete ? (
            <Missing reason={nothingSaved} />
          ) : loading && rows.length > 0 ? (
            <ActivityIndicator color={muted} style={{ paddingVertical: space.xl }} />
          ) : undefined
        }
        renderItem={({ item: row }) =>
          'section' in row ? (
            <SectionHeader section={row.section} onShowAll={key => setFilters({ ...filters, shelf: key })} />
          ) : (
            <Divided first={row.first}>
              <AppRow
                item={row.item}
                busy={busy.has(row.item.id)}
                waiting={waiting.has(row.item.id)}
                away={nothingSaved !== null}
                onOpen={open}
                onAct={act}
              />
            </Divided>
          )
        }
      />
      <AppsSearchBar value={query} onChange={setQuery} />
      <ManageSheet open={managing} onClose={() => setManaging(false)} />
      <ServicePluginQrSheet
        target={scanned}
        onClose={() => setScanned(null)}
        onConnected={() => {
          setScanned(null)
          void store.refresh()
        }}
      />
    </View>
  )
}

type ShownRow = { key: string; section: BrowseSection } | { key: string; item: AppItem; first: boolean }

function useShownRows(items: readonly AppItem[], query: string, filters: Filters, lifeFirst: boolean) {
  const { tab, officialOnly } = filters
  const hasOfficial = useMemo(() => items.some(isFromTarn), [items])
  const shelves = useMemo(
    () =>
      shelvesPresent(
        items.filter(item => matchesTab(item, tab)),
        lifeFirst,
      ),
    [items, tab, lifeFirst],
  )
  // A shelf that has become empty meanwhile is no longer chosen.
  const shelf = filters.shelf && shelves.includes(filters.shelf) ? filters.shelf : null
  const rows = useMemo(() => {
    const listed = officialOnly ? items.filter(isFromTarn) : items
    return rowsOf(browse(listed, { ...filters, query, category: shelf, lifeFirst }))
  }, [items, filters, officialOnly, query, shelf, lifeFirst])
  return { rows, shelves, hasOfficial, shelf }
}

/** A row keeps its key while others come and go: only what is new is built. */
function rowsOf(sections: readonly BrowseSection[]): ShownRow[] {
  const keys = new Set<string>()
  const free = (key: string): string => {
    const own = keys.has(key) ? free(`${key}+`) : key
    keys.add(own)
    return own
  }
  return sections.flatMap((section): ShownRow[] => [
    { key: free(section.key), section },
    ...section.items.map((item, index) => ({ key: free(item.id), item, first: index === 0 })),
  ])
}

interface SectionHeaderProps {
  section: BrowseSection
  onShowAll: (shelf: ShelfKey) => void
}

function SectionHeader({ section: { key, items, total }, onShowAll }: SectionHeaderProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.section}>
      <AppText variant="heading" tone="ink" role="heading" numberOfLines={1} style={{ flex: 1 }}>
        {shelfLabel(key)}
      </AppText>
      {key !== 'featured' && total > items.length && (
        <PillButton look="link" label={t('Show all {n}', { n: total })} onPress={() => onShowAll(key)} />
      )}
    </View>
  )
}

function Divided({ first, children }: { first: boolean; children: React.ReactNode }) {
  const styles = useStyles()
  return (
    <View>
      {!first && <View style={styles.divider} />}
      {children}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  section: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 36,
    marginTop: space.xl,
  },
  divider: { height: 1, marginLeft: APP_ROW_INSET, backgroundColor: colors.listDivider },
}))
