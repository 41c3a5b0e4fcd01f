// Lists everything that extends the agents on the computer: apps, connectors, plugins and skills.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useMemo, useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { sharedName } from '@/features/shell/places/navigationDestinations'
import { type PerLanguage, useLanguage, useT } from '@/i18n'
import { KEYBOARD_DISMISS_MODE } from '@/platform/keyboardDismissMode'
import { RefreshControl } from '@/platform/refreshControl'
import type { AppItem, AppShelfKey } from '@/tarn/apps/appsListingTypes'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { useScrollToTopOnSearch } from '@/ui/lists/useScrollToTopOnSearch'
import { tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { useStableCallback } from '@/ui/useStableCallback'
import { type BrowseSection, browse, matchesTab, shelvesPresent } from '../appListings'
import { shelfLabel } from '../appWording'
import { qrSignInTarget, type ServicePluginQrTarget } from '../qr/qrSignInTarget'
import { ServicePluginQrSheet } from '../qr/ServicePluginQrSheet'
import { useApps, useAppsStore } from '../useApps'
import { useAppsNavigationActions } from '../useAppsNavigationActions'
import { AppFilterBar } from './AppFilterBar'
import { APP_ROW_TEXT_INSET, AppRow } from './AppRow'
import { AppsHeaderActions } from './AppsHeaderActions'
import { APPS_LIST_BOTTOM_PADDING, AppsSearchBar } from './AppsSearchBar'
import { type AppListFilters, defaultAppFilters, isOfficialTarnPlugin } from './appFilters'
import { EmptyAppsList } from './EmptyAppsList'
import { ManageAppsSheet } from './ManageAppsSheet'
import { UnavailableAppsNotice } from './UnavailableAppsNotice'
import { useConnectOrOpenApp } from './useConnectOrOpenApp'

/**
 * Turns the items into one flat list of section headers and item rows. The search text, filters
 * and language go through `useListRows`, which also reports the shelves and the official chip that
 * the filter bar can offer. Rows send presses back to the screen: opening navigates, and the main
 * action either shows the QR sheet or goes to the connect hook. While offline with incomplete
 * items, a notice takes the place of the usual empty view or loading footer.
 */
const INITIAL_ROW_COUNT = 12

/** Whether the everyday services come first. Most of them are made for people in China. */
const LIFE_FIRST_BY_LANGUAGE: PerLanguage<boolean> = { en: false, zh: true }

export function AppsScreen() {
  const routes = useAppsNavigationActions()
  const store = useAppsStore()
  const { items, busy, waiting, loading, complete, error } = useApps()
  const pull = usePullToRefresh(store.refresh)
  const offlineMessage = useNotAvailableOfflineMessage()
  const { muted } = useColors()

  const [query, setQuery] = useState('')
  const [filters, setFilters] = useState(() => defaultAppFilters('all'))
  const [isManaging, setIsManaging] = useState(false)
  const [scanTarget, setScanTarget] = useState<ServicePluginQrTarget | null>(null)

  const lifeFirst = LIFE_FIRST_BY_LANGUAGE[useLanguage()]
  // This `shelf` can be null while `filters.shelf` isn't. The filter bar is given this one, so
  // that its chips agree with the rows.
  const { rows, shelves, hasOfficial, shelf } = useListRows(items, query, filters, lifeFirst)

  // This and `runMainAction` go to each memoized row, where a new function per render would defeat
  // the memo.
  const open = useStableCallback((item: AppItem) => routes.openItem(item.id))
  const connect = useConnectOrOpenApp(open)
  // The QR target decides the path. An item without one goes straight to `connect`, before the
  // haptic below. For the others, only the target is stored here, and the list is loaded again
  // once the sheet reports a connection.
  const runMainAction = useStableCallback((item: AppItem) => {
    const target = qrSignInTarget(item)
    if (!target) return connect(item)
    haptics.selection()
    setScanTarget(target)
  })

  const list = useScrollToTopOnSearch<AppsListRow>(query)
  const title = sharedName('plugins')
  // Without a header the context has no value, and 0 keeps the padding below a number. The same
  // height moves the refresh spinner down.
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const { dockBottom } = useSessionInsets()
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title,
          ...tabPageHeaderOptions(title, <AppsHeaderActions onManage={() => setIsManaging(true)} />),
        }}
      />
      <List
        ref={list}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: headerHeight + space.lg,
          paddingBottom: dockBottom + APPS_LIST_BOTTOM_PADDING,
        }}
        showsVerticalScrollIndicator={false}
        keyboardDismissMode={KEYBOARD_DISMISS_MODE}
        refreshControl={
          <RefreshControl {...pull} progressViewOffset={headerHeight} tintColor={muted} colors={[muted]} />
        }
        data={rows}
        initialNumToRender={INITIAL_ROW_COUNT}
        keyExtractor={row => row.key}
        ListHeaderComponent={
          <View style={{ gap: space.lg }}>
            <AppFilterBar
              filters={{ ...filters, shelf }}
              onChange={setFilters}
              shelves={shelves}
              hasOfficial={hasOfficial}
            />
            {!offlineMessage && <UnavailableAppsNotice tab={filters.tab} />}
          </View>
        }
        ListEmptyComponent={
          offlineMessage && !complete ? (
            <MissingContentNotice reason={offlineMessage} />
          ) : (
            <EmptyAppsList
              loading={loading}
              error={error}
              isSearching={query.trim() !== ''}
              onRetry={store.refresh}
            />
          )
        }
        ListFooterComponent={
          rows.length > 0 && offlineMessage && !complete ? (
            <MissingContentNotice reason={offlineMessage} />
          ) : loading && rows.length > 0 ? (
            <ActivityIndicator color={muted} style={{ paddingVertical: space.xl }} />
          ) : undefined
        }
        renderItem={({ item: row }) =>
          'section' in row ? (
            <SectionHeader section={row.section} onShowAll={key => setFilters({ ...filters, shelf: key })} />
          ) : (
            <RowWithDivider first={row.first}>
              <AppRow
                item={row.item}
                busy={busy.has(row.item.id)}
                isSigningIn={waiting.has(row.item.id)}
                isOffline={offlineMessage !== null}
                onOpen={open}
                onAction={runMainAction}
              />
            </RowWithDivider>
          )
        }
      />
      <AppsSearchBar value={query} onChange={setQuery} />
      <ManageAppsSheet open={isManaging} onClose={() => setIsManaging(false)} />
      <ServicePluginQrSheet
        target={scanTarget}
        onClose={() => setScanTarget(null)}
        onConnected={() => {
          // Clearing the target first means that closing the sheet doesn't wait for the reload.
          setScanTarget(null)
          void store.refresh()
        }}
      />
    </View>
  )
}

/**
 * The two kinds of row are told apart by the `section` field, which `renderItem` looks for with
 * `in`. `first` marks the item right below a header, which gets no divider.
 */
type AppsListRow = { key: string; section: BrowseSection } | { key: string; item: AppItem; first: boolean }

/**
 * Derives the rows and the available chips in steps that are memoized separately. Typing changes
 * `query` and rebuilds the rows, but not the shelves or the official check. The shelves depend on
 * the tab and not on the search, so the chips stay in place while the user types.
 */
function useListRows(items: readonly AppItem[], query: string, filters: AppListFilters, lifeFirst: boolean) {
  const { tab, officialOnly } = filters
  const hasOfficial = useMemo(() => items.some(isOfficialTarnPlugin), [items])
  const shelves = useMemo(
    () =>
      shelvesPresent(
        items.filter(item => matchesTab(item, tab)),
        lifeFirst,
      ),
    [items, tab, lifeFirst],
  )
  // Ignore the selected shelf if it has become empty.
  const shelf = filters.shelf && shelves.includes(filters.shelf) ? filters.shelf : null
  // The category is the checked `shelf`, not `filters.shelf`. If 'productivity' is selected and
  // its last item goes away, the category becomes null and, with the official filter off, "All" is
  // the selected chip.
  const rows = useMemo(() => {
    // Filtered before `browse`, so that the sections and their totals are made from official
    // plugins alone.
    const listed = officialOnly ? items.filter(isOfficialTarnPlugin) : items
    return buildRows(browse(listed, { ...filters, query, category: shelf, lifeFirst }))
  }, [items, filters, officialOnly, query, shelf, lifeFirst])
  return { rows, shelves, hasOfficial, shelf }
}

/** Each row keeps its key when other rows are added or removed, so that React renders only the new rows. */
function buildRows(sections: readonly BrowseSection[]): AppsListRow[] {
  const keys = new Set<string>()
  // React needs distinct keys within a list, so a repeated key grows by a plus sign until it is
  // free: three rows with the id "a" get "a", "a+" and "a++". The inner call has already added the
  // result to the set, and adding it again changes nothing.
  const uniqueKey = (key: string): string => {
    const result = keys.has(key) ? uniqueKey(`${key}+`) : key
    keys.add(result)
    return result
  }
  // Headers and items draw on the same set of keys because they end up in one flat list. The order
  // matters: the copy of an item in the earliest section gets the plain id, and later copies get
  // the longer keys.
  return sections.flatMap((section): AppsListRow[] => [
    { key: uniqueKey(section.key), section },
    ...section.items.map((item, index) => ({ key: uniqueKey(item.id), item, first: index === 0 })),
  ])
}

interface SectionHeaderProps {
  section: BrowseSection
  onShowAll: (shelf: AppShelfKey) => void
}

/**
 * `items` may hold only part of the section, while `total` counts all of it: with 6 items and a
 * total of 20, the button reads "Show all 20". The test for 'featured' also narrows the key to a
 * shelf, which is what the filter takes.
 */
function SectionHeader({ section: { key, items, total }, onShowAll }: SectionHeaderProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.section}>
      <AppText variant="heading" tone="ink" role="heading" numberOfLines={1} style={{ flex: 1 }}>
        {shelfLabel(key)}
      </AppText>
      {key !== 'featured' && total > items.length && (
        <PillButton variant="link" label={t('Show all {n}', { n: total })} onPress={() => onShowAll(key)} />
      )}
    </View>
  )
}

/**
 * The divider is drawn above a row and not below it, so that none trails the last row of a section
 * or sits under a header.
 */
function RowWithDivider({ first, children }: { first: boolean; children: React.ReactNode }) {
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
  divider: { height: 1, marginLeft: APP_ROW_TEXT_INSET, backgroundColor: colors.listDivider },
}))
