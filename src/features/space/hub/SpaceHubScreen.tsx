// Start page of Space. Lists the documents, slides, sheets, designs and apps on the computer, and the files that the
// user has imported. Elsewhere, a "hub" is a coordinated project.

import { router } from 'expo-router'
import { useEffect, useMemo, useRef, useState } from 'react'
import { type NativeScrollEvent, type NativeSyntheticEvent, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { useMissingContentReason } from '@/features/connection/useConnectionLine'
import { ImagesGallery } from '@/features/media/images/ImagesGallery'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useInterceptBack } from '@/features/shell/useInterceptBack'
import { useLanguage, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { SpaceFolder, SpaceItemSummary, SpaceKindFilter } from '@/tarn/space/spaceItems'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { List, type ListHandle } from '@/ui/lists/List'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import { useMeasureTabRender } from '@/ui/perf/useMeasureTabRender'
import { SearchField } from '@/ui/search/SearchField'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { SETTINGS_PAGE_COLUMN_STYLE } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { useStableCallback } from '@/ui/useStableCallback'
import { formatRelativeDate } from '../formatRelativeDate'
import { openNewChatWithDraft } from '../openChatWithDraft'
import { openSpaceItem } from '../openSpaceItem'
import { buildSpaceRows, type SpaceItemFilter, type SpaceRow } from './buildSpaceRows'
import { PendingDocumentCard, SpaceFolderCard, SpacePreviewCard } from './SpaceCards'
import { SpaceCreateBarDock } from './SpaceCreateBarDock'
import { SpaceKindFilterChips } from './SpaceKindFilterChips'
import { type SpaceItemCommands, useSpaceItemCommands } from './useSpaceItemCommands'
import { useAutoRefreshSpace, useSpaceState, useSpaceStore } from './useSpaceStore'

/**
 * Joins the stored contents of Space with the user's filter and shows the result as one list. The
 * store's state and `filter` go into `buildSpaceRows`, whose rows are drawn as headings, folder
 * cards and item cards. Presses on these cards come back as callbacks that change the filter, open
 * an item or open its menu. Kind, search text and open folder live together in `filter`, and a
 * folder is open only while the kind is `all`. Choosing images replaces the list with a gallery,
 * but the screen's state stays.
 */
const NO_FILTER: SpaceItemFilter = { kind: 'all', query: '', folderKey: null }

export function SpaceHubScreen() {
  useMeasureTabRender('space')
  const t = useT()
  // Needed only as a dependency of the rows below. `buildSpaceRows` translates its headings with
  // the global `t`, so without this the memo would keep headings in the old language.
  const language = useLanguage()
  const styles = useStyles()
  const { muted } = useColors()
  const { computer, connected } = useConnection()
  useDrawerSwipe()
  const { pageTop, bottom, dockBottom } = useSessionInsets()
  const store = useSpaceStore()
  const state = useSpaceState(store)
  useAutoRefreshSpace()
  const actions = useSpaceItemCommands(store)
  const now = useComputerTime()

  // Holds the key of the open folder, not the folder itself, so each refresh of the store looks
  // the folder up again. If the key no longer matches, `folder` is undefined and the list shows
  // what it would without one.
  const [filter, setFilter] = useState(NO_FILTER)
  // Says only whether the search field is visible. The text itself is `filter.query`.
  const [isSearching, setIsSearching] = useState(false)
  const [isCreateMenuOpen, setCreateMenuOpen] = useState(false)
  /** The item whose menu is open. */
  const [menuItem, setMenuItem] = useState<SpaceItemSummary | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows contain translated headings
  const { rows, folder, isEmpty } = useMemo(() => buildSpaceRows(state, filter), [state, filter, language])
  // Names the current view for the scroll position. The complete list gives an empty string, an
  // open folder with the key `k1` gives `k1`, and a search among the pages gives `search page`.
  // The typed text is left out on purpose: with it, each keystroke would jump to the top.
  const scrollProps = useListPosition(
    [isSearching && 'search', folder?.key, filter.kind !== 'all' && filter.kind].filter(Boolean).join(' '),
  )

  const folderAccessibility = useAccessibilityValue(folder?.title)
  // The memoized cards receive this as a prop, so a new function on each render would draw all of
  // them again. The same holds for `openFolder`. Before the first load there are no items, hence
  // the empty list.
  const open = useStableCallback((item: SpaceItemSummary) => openSpaceItem(item, state.items ?? []))
  const openFolder = useStableCallback(({ key }: SpaceFolder) => {
    haptics.selection()
    setFilter(before => ({ ...before, folderKey: key }))
  })
  // Serves both the row with the folder's title and the system's back action. The search text
  // stays, so leaving a folder in the middle of a search widens the search to all items.
  const leaveFolder = useStableCallback(() => {
    haptics.selection()
    setFilter(before => ({ ...before, folderKey: null }))
  })
  // Active only while a folder was really found. A key that matches nothing must not hold up the
  // back action.
  useInterceptBack(folder !== undefined, leaveFolder)
  const openCreateMenu = useStableCallback(() => setCreateMenuOpen(true))
  const startChat = useStableCallback((text: string) => openNewChatWithDraft(computer?.id, text))
  // `isSearching` still has its old value here, so the last line runs when the search closes. It
  // clears the text, because a hidden field would otherwise keep filtering the list.
  const toggleSearch = useStableCallback(() => {
    haptics.selection()
    setIsSearching(!isSearching)
    if (isSearching) setFilter(before => ({ ...before, query: '' }))
  })
  // Used in two places: in place of the rows if there are none, and as a note below them if some
  // could be shown.
  const missingReason = useMissingContentReason(state.isComplete, state.error)
  // `onRefresh` from here is also the retry action of the notice for missing content, so both ways
  // of reloading behave alike.
  const refreshProps = usePullToRefresh(() => store.load())

  const searchLabel = isSearching ? t('Close search') : t('Search Space')
  const newLabel = t('New')
  // The labels are translated outside the memo and listed as dependencies, so the buttons change
  // with the language but not with every keystroke in the search.
  const trailing = useMemo(
    () => (
      <View style={{ flexDirection: 'row', gap: space.md }}>
        <CircleButton icon={isSearching ? 'close' : 'search'} label={searchLabel} onPress={toggleSearch} />
        <CircleButton icon="add" label={newLabel} onPress={openCreateMenu} />
      </View>
    ),
    [isSearching, searchLabel, toggleSearch, newLabel, openCreateMenu],
  )
  // React skips an element that is identical to the one of the last render, so changes to the
  // filter or the store don't render the text field again.
  const dock = useMemo(
    () => <SpaceCreateBarDock onOpenCreateMenu={openCreateMenu} onSubmitPrompt={startChat} />,
    [openCreateMenu, startChat],
  )
  // A specific kind is looked up in the whole of Space, so it closes the open folder. In the
  // folder `k1`, choosing `sheet` sets `folderKey` to null, whereas choosing `all` keeps `k1`.
  const selectKind = (kind: SpaceKindFilter) =>
    setFilter({ ...filter, kind, folderKey: kind === 'all' ? filter.folderKey : null })
  // This return has to stay below all hooks, because React requires the same hooks on every
  // render. The chips here are a different instance from those in the list's header. The search
  // text and the saved scroll offset survive, since they belong to the screen and not to the list.
  if (filter.kind === 'image')
    return (
      <SessionScreen title={t('Space')}>
        <View style={{ flex: 1, paddingTop: pageTop + space.xl, paddingBottom: dockBottom }}>
          <View style={SETTINGS_PAGE_COLUMN_STYLE}>
            <SpaceKindFilterChips selectedKind={filter.kind} onSelect={selectKind} />
          </View>
          <ImagesGallery top={space.lg} onCreateNew={() => openNewChat({ createImage: '1' })} />
        </View>
      </SessionScreen>
    )
  // With no rows there are three cases: contents that are complete and lack nothing show the empty
  // message, a known reason shows a notice with a retry, and otherwise loading is assumed and
  // placeholders appear. With rows, a reason goes to the footer instead, as an error only while
  // connected. The kind chips wait until `items` exists. A folder counts as complete only if there
  // is also no error.
  return (
    <SessionScreen title={t('Space')} trailing={trailing} composer={dock}>
      <List
        {...scrollProps}
        data={rows}
        keyExtractor={({ id }) => id}
        initialNumToRender={10}
        windowSize={5}
        showsVerticalScrollIndicator={false}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...SETTINGS_PAGE_COLUMN_STYLE,
          paddingTop: pageTop + space.xl,
          paddingBottom: bottom + space.xl,
        }}
        ItemSeparatorComponent={RowSeparator}
        refreshControl={<RefreshControl {...refreshProps} tintColor={muted} colors={[muted]} />}
        ListHeaderComponent={
          <View style={styles.head}>
            {isSearching && (
              <SearchField
                value={filter.query}
                onChangeText={query => setFilter({ ...filter, query })}
                placeholder={t('Search Space')}
                autoFocus
              />
            )}
            {folder && (
              <RowButton
                role="button"
                aria-label={t('Back to Space')}
                {...folderAccessibility.rowProps}
                onPress={leaveFolder}
                style={styles.back}
              >
                <Icon name="back" size={sizes.iconSmall} />
                <AppText
                  {...folderAccessibility.valueProps}
                  variant="heading"
                  tone="ink"
                  numberOfLines={1}
                  style={{ flex: 1 }}
                >
                  {folder.title}
                </AppText>
              </RowButton>
            )}
            {state.items && <SpaceKindFilterChips selectedKind={filter.kind} onSelect={selectKind} />}
            {actions.making !== null && <PendingDocumentCard title={actions.making} />}
          </View>
        }
        ListEmptyComponent={
          state.isComplete && !missingReason ? (
            <EmptyList
              isEmpty={isEmpty}
              isSearch={filter.query.trim() !== ''}
              onCreate={actions.createDocument}
            />
          ) : missingReason ? (
            <MissingContentNotice reason={missingReason} onRetry={refreshProps.onRefresh} />
          ) : (
            <View style={{ gap: space.md }}>
              {[0, 1, 2, 3].map(index => (
                <SkeletonCard key={index} />
              ))}
            </View>
          )
        }
        ListFooterComponent={
          rows.length > 0 && missingReason ? (
            connected ? (
              <SettingsNote tone="error">{missingReason}</SettingsNote>
            ) : (
              <SettingsNote>{t('Only some items are available offline.')}</SettingsNote>
            )
          ) : undefined
        }
        renderItem={({ item: row }) =>
          row.type === 'heading' ? (
            <AppText variant="captionMedium" tone="muted" accessibilityRole="header" style={styles.heading}>
              {row.title}
            </AppText>
          ) : row.type === 'folder' ? (
            <SpaceFolderCard
              folder={row.folder}
              isComplete={state.isComplete && state.error === null}
              onPress={openFolder}
            />
          ) : (
            <SpacePreviewCard
              item={row.item}
              timeLabel={formatRelativeDate(row.item.updatedAt, now)}
              onPress={open}
              onMenu={setMenuItem}
            />
          )
        }
      />
      <ChoiceSheet
        open={isCreateMenuOpen}
        onClose={() => setCreateMenuOpen(false)}
        title={t('Space')}
        sections={[
          [
            { label: t('New document'), icon: 'note', onPress: () => void actions.createDocument() },
            { label: t('Manage Library'), icon: 'folder', onPress: () => router.push('/settings/library') },
          ],
        ]}
      />
      <ChoiceSheet
        open={menuItem !== null}
        onClose={() => setMenuItem(null)}
        title={menuItem?.title ?? ''}
        sections={menuItem ? itemMenuSections(menuItem, actions, t) : []}
      />
    </SessionScreen>
  )
}

/**
 * Scrolls to the top when the user opens a folder or the search. Restores the earlier position when the complete list
 * returns. `filterKey` is empty for the complete list.
 */
function useListPosition(filterKey: string) {
  const ref = useRef<ListHandle<SpaceRow>>(null)
  // A ref and not state, because scrolling must not render the screen.
  const unfilteredOffset = useRef(0)
  // Runs after the new rows are in place. If the complete list stood at 840, opening a folder
  // scrolls to 0 and leaving it scrolls back to 840.
  useEffect(() => {
    ref.current?.scrollToOffset({ offset: filterKey ? 0 : unfilteredOffset.current, animated: false })
  }, [filterKey])
  // Offsets are recorded only for the complete list. Without this condition, the jump to 0 in a
  // folder would overwrite the position to return to.
  const onScroll = useStableCallback(({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    if (!filterKey) unfilteredOffset.current = nativeEvent.contentOffset.y
  })
  return { ref, onScroll }
}

/**
 * Defined at module level, because a component created during rendering would be a new type each
 * time and React would mount all separators again.
 */
const RowSeparator = () => <View style={{ height: space.md }} />

/**
 * Each inner array is a section of the sheet, which keeps the destructive action apart from the
 * others. `t` is passed in because this is a plain function and can't call hooks.
 */
function itemMenuSections(item: SpaceItemSummary, actions: SpaceItemCommands, t: ReturnType<typeof useT>) {
  return [
    [
      {
        label: item.pinned ? t('Unpin') : t('Pin'),
        icon: item.pinned ? ('unpin' as const) : ('pin' as const),
        // `void` discards the promise: the press handler returns at once and doesn't wait for the
        // change. The other commands here do the same.
        onPress: () => void actions.togglePin(item),
      },
      { label: t('Rename'), icon: 'edit' as const, onPress: () => void actions.rename(item) },
    ],
    [
      {
        label: t('Move to trash'),
        icon: 'trash' as const,
        destructive: true,
        onPress: () => void actions.trash(item),
      },
    ],
  ]
}

interface EmptyListProps {
  /** True if there are no items at all, not only none that match the filter. */
  isEmpty: boolean
  /**
   * Comes from the trimmed text, so a search field with only spaces doesn't count as a search.
   */
  isSearch: boolean
  onCreate: () => Promise<void>
}

function EmptyList({ isEmpty, isSearch, onCreate }: EmptyListProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  // The order matters. If Space has nothing at all, the first message wins even during a search,
  // since no other search text could help. The button for a new document follows the same
  // condition.
  const message = isEmpty
    ? t('Space will hold the documents, slides, sheets, and boards Tarn makes for you.')
    : isSearch
      ? t('No matching items.')
      : t('No items of this kind yet.')
  return (
    <View style={styles.nothing}>
      <Icon name="layers" size={32} color={muted} />
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {message}
      </AppText>
      {isEmpty && <PillButton tall icon="add" label={t('New document')} onPress={() => void onCreate()} />}
    </View>
  )
}

const useStyles = themedStyles(() => ({
  head: { gap: space.lg, paddingBottom: space.lg },
  heading: { marginTop: space.lg },
  back: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: sizes.touch },
  nothing: {
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: space.xl,
    paddingVertical: space.xxxl * 2,
  },
}))
