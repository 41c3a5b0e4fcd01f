// Everything that came out of the work on this computer, in one list.

import { router } from 'expo-router'
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { ImagesGallery } from '@/features/media/images/ImagesGallery'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { openNewChat } from '@/features/shell/navigate'
import { useWayBack } from '@/features/shell/useWayBack'
import { useLanguage, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { SpaceFolder, SpaceItemSummary, SpaceKindFilter } from '@/tarn/space/items'
import { RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { List } from '@/ui/lists/List'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import { useTabWork } from '@/ui/perf/useTabWork'
import { SearchField } from '@/ui/search/SearchField'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { usePull } from '@/ui/usePull'
import { useStableCallback } from '@/ui/useStableCallback'
import { ageOf } from '../age'
import { askInNewChat } from '../askTarn'
import { openSpaceItem } from '../openSpaceItem'
import { KindChips } from './KindChips'
import { type SpaceView, spaceRows } from './rows'
import { SpaceCardInMaking, SpaceFolderCard, SpacePreviewCard } from './SpaceCards'
import { SpaceCreateBarDock } from './SpaceCreateBarDock'
import { useFreshShelf, useShelf, useShelfState } from './useShelf'
import { type SpaceActions, useSpaceActions } from './useSpaceActions'

const EVERYTHING: SpaceView = { kind: 'all', query: '', folderKey: null }

export function SpaceHubScreen() {
  useTabWork('space')
  const t = useT()
  const language = useLanguage()
  const styles = useStyles()
  const { muted } = useColors()
  const { computer } = useConnection()
  useDrawerSwipe()
  const { pageTop, bottom, dockBottom } = useSessionInsets()
  const shelf = useShelf()
  const state = useShelfState(shelf)
  useFreshShelf()
  const actions = useSpaceActions(shelf)
  const now = useMinute()

  const [view, setView] = useState(EVERYTHING)
  const [searching, setSearching] = useState(false)
  const [creating, setCreating] = useState(false)
  /** What the open menu is about. */
  const [menu, setMenu] = useState<SpaceItemSummary | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: its headings are in the language of the day
  const { rows, folder, isEmpty } = useMemo(() => spaceRows(state, view), [state, view, language])

  const spokenFolder = useSpokenValue(folder?.title)
  const open = useStableCallback((item: SpaceItemSummary) => openSpaceItem(item, state.items ?? []))
  const openFolder = useStableCallback(({ key }: SpaceFolder) => {
    haptics.selection()
    setView(before => ({ ...before, folderKey: key }))
  })
  const leaveFolder = useStableCallback(() => {
    haptics.selection()
    setView(before => ({ ...before, folderKey: null }))
  })
  useWayBack(folder !== undefined, leaveFolder)
  const create = useStableCallback(() => setCreating(true))
  const wish = useStableCallback((text: string) => askInNewChat(computer?.id, text))
  const toggleSearch = useStableCallback(() => {
    haptics.selection()
    setSearching(!searching)
    if (searching) setView(before => ({ ...before, query: '' }))
  })
  const missing = useWhyMissing(state.items !== null, state.error)
  const pull = usePull(() => shelf.load())

  const searchLabel = searching ? t('Close search') : t('Search Space')
  const newLabel = t('New')
  const trailing = useMemo(
    () => (
      <View style={{ flexDirection: 'row', gap: space.md }}>
        <CircleButton icon={searching ? 'close' : 'search'} label={searchLabel} onPress={toggleSearch} />
        <CircleButton icon="add" label={newLabel} onPress={create} />
      </View>
    ),
    [searching, searchLabel, toggleSearch, newLabel, create],
  )
  const dock = useMemo(() => <SpaceCreateBarDock onMenu={create} onAsk={wish} />, [create, wish])
  const choose = (kind: SpaceKindFilter) =>
    setView({ ...view, kind, folderKey: kind === 'all' ? view.folderKey : null })
  if (view.kind === 'image')
    return (
      <SessionScreen title={t('Space')}>
        <View style={{ flex: 1, paddingTop: pageTop + space.xl, paddingBottom: dockBottom }}>
          <View style={PAGE_COLUMN}>
            <KindChips chosen={view.kind} onChoose={choose} />
          </View>
          <ImagesGallery top={space.lg} onCreateNew={() => openNewChat({ createImage: '1' })} />
        </View>
      </SessionScreen>
    )
  return (
    <SessionScreen title={t('Space')} trailing={trailing} composer={dock}>
      <List
        data={rows}
        keyExtractor={({ id }) => id}
        initialNumToRender={10}
        windowSize={5}
        showsVerticalScrollIndicator={false}
        style={{ flex: 1 }}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          paddingTop: pageTop + space.xl,
          paddingBottom: bottom + space.xl,
        }}
        ItemSeparatorComponent={Gap}
        refreshControl={<RefreshControl {...pull} tintColor={muted} colors={[muted]} />}
        ListHeaderComponent={
          <View style={styles.head}>
            {searching && (
              <SearchField
                value={view.query}
                onChangeText={query => setView({ ...view, query })}
                placeholder={t('Search Space')}
                autoFocus
              />
            )}
            {folder && (
              <RowButton
                role="button"
                aria-label={t('Back to Space')}
                {...spokenFolder.row}
                onPress={leaveFolder}
                style={styles.back}
              >
                <Icon name="back" size={sizes.iconSmall} />
                <AppText
                  {...spokenFolder.value}
                  variant="heading"
                  tone="ink"
                  numberOfLines={1}
                  style={{ flex: 1 }}
                >
                  {folder.title}
                </AppText>
              </RowButton>
            )}
            {state.items && <KindChips chosen={view.kind} onChoose={choose} />}
            {actions.making !== null && <SpaceCardInMaking title={actions.making} />}
          </View>
        }
        ListEmptyComponent={
          state.items && !missing ? (
            <Nothing
              isEmpty={isEmpty}
              isSearch={view.query.trim() !== ''}
              onCreate={actions.createDocument}
            />
          ) : missing ? (
            <Missing reason={missing} onRetry={pull.onRefresh} />
          ) : (
            <View style={{ gap: space.md }}>
              {[0, 1, 2, 3].map(place => (
                <SkeletonCard key={place} />
              ))}
            </View>
          )
        }
        ListFooterComponent={
          rows.length > 0 && missing ? <SettingsNote tone="error">{missing}</SettingsNote> : undefined
        }
        renderItem={({ item: row }) =>
          row.type === 'heading' ? (
            <AppText variant="captionMedium" tone="muted" accessibilityRole="header" style={styles.heading}>
              {row.title}
            </AppText>
          ) : row.type === 'folder' ? (
            <SpaceFolderCard folder={row.folder} isWhole={state.error === null} onPress={openFolder} />
          ) : (
            <SpacePreviewCard
              item={row.item}
              timeLabel={ageOf(row.item.updatedAt, now)}
              onPress={open}
              onMenu={setMenu}
            />
          )
        }
      />
      <ChoiceSheet
        open={creating}
        onClose={() => setCreating(false)}
        title={t('Space')}
        sections={[
          [
            { label: t('New document'), icon: 'note', onPress: () => void actions.createDocument() },
            { label: t('Manage Library'), icon: 'folder', onPress: () => router.push('/settings/library') },
          ],
        ]}
      />
      <ChoiceSheet
        open={menu !== null}
        onClose={() => setMenu(null)}
        title={menu?.title ?? ''}
        sections={menu ? sectionsFor(menu, actions, t) : []}
      />
    </SessionScreen>
  )
}

const Gap = () => <View style={{ height: space.md }} />

function sectionsFor(item: SpaceItemSummary, actions: SpaceActions, t: ReturnType<typeof useT>) {
  return [
    [
      {
        label: item.pinned ? t('Unpin') : t('Pin'),
        icon: item.pinned ? ('unpin' as const) : ('pin' as const),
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

interface NothingProps {
  /** The space itself, not only what is looked for. */
  isEmpty: boolean
  isSearch: boolean
  onCreate: () => Promise<void>
}

function Nothing({ isEmpty, isSearch, onCreate }: NothingProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const words = isEmpty
    ? t('Space will hold the documents, slides, sheets, and boards Tarn makes for you.')
    : isSearch
      ? t('No matching items.')
      : t('No items of this kind yet.')
  return (
    <View style={styles.nothing}>
      <Icon name="layers" size={32} color={muted} />
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {words}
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
