// Sheet with all installed and connected items, the switches to turn them off, and the plugin marketplaces.
import { type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { t, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { AppItem, MarketplaceSource } from '@/tarn/apps/appsListingTypes'
import { CardRow } from '@/ui/choices/CardRow'
import { RowButton } from '@/ui/choices/RowButton'
import { failureDialogTitle, tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { List } from '@/ui/lists/List'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { useStableCallback } from '@/ui/useStableCallback'
import { canTurnAppOff, isAdded, matchesTab } from '../appListings'
import { actionLabel, failureText } from '../appWording'
import { useApps, useAppsStore } from '../useApps'
import { useAppsNavigationActions } from '../useAppsNavigationActions'
import { MarketplaceRow } from './MarketplaceRow'
import { UnavailableAppsNotice } from './UnavailableAppsNotice'
import { useMarketplaceActions } from './useMarketplaceActions'

/**
 * Shows a bottom sheet with one list of four groups: connections, plugins, skills and
 * marketplaces. Items and marketplaces come from the apps store, `buildRows` flattens them into
 * rows of one union type, and `renderRow` turns a row into a heading, an empty card, an item or a
 * marketplace. Taps travel the other way: a switch calls the store and a failure ends in a dialog,
 * while opening an item or adding a marketplace closes the sheet before navigating.
 */
interface ManageAppsSheetProps {
  open: boolean
  onClose: () => void
}

export function ManageAppsSheet({ open, onClose }: ManageAppsSheetProps) {
  const t = useT()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t({ en: 'Installed & Marketplaces', zh: '已安装与市场源' })}
      maxHeight="85%"
      headerLeft={<BackOrCloseButton label={t('Close')} onPress={onClose} />}
      testID="apps-manage-sheet"
    >
      <InstalledList onClose={onClose} />
    </BottomSheet>
  )
}

/** Mounted only while the sheet is open. */
function InstalledList({ onClose }: { onClose: () => void }) {
  const store = useAppsStore()
  const { items, marketplaces, busy } = useApps()
  // The spread into `RefreshControl` supplies the indicator's state from this hook. The store's
  // own `refreshing` isn't used here, because a refresh that nobody pulled for would then show the
  // indicator and shift the rows.
  const pull = usePullToRefresh(store.refresh)
  const { muted } = useColors()
  const routes = useAppsNavigationActions()
  const actions = useMarketplaceActions()
  // `busy` is left out of the rows and read in `renderRow`, so a switch that becomes busy doesn't
  // rebuild the list.
  const rows = useMemo(() => buildRows(items, marketplaces), [items, marketplaces])

  const open = useStableCallback(({ id }: AppItem) => {
    onClose()
    routes.openItem(id)
  })
  // Nothing is set locally: the switch gets its value from the item's state in the store. The
  // `catch` is needed because nobody awaits this promise, and a failed change would otherwise go
  // unreported.
  const toggle = useStableCallback((item: AppItem, on: boolean) => {
    store
      .setEnabled(item, on)
      .catch(failure =>
        tell(
          failureDialogTitle(failure, t({ en: 'Could not update', zh: '操作失败' })),
          failureText(failure),
        ),
      )
  })
  const addMarketplace = () => {
    onClose()
    routes.openAddMarketplace()
  }

  // A new kind of row needs its own case here, otherwise it falls through the switch and renders
  // nothing.
  const renderRow = (row: ManagedRow): ReactNode => {
    switch (row.kind) {
      case 'heading':
        return <GroupHeading group={row.group} first={row.first} onAdd={addMarketplace} />
      case 'none':
        return (
          <CardRow first last>
            <AppText tone="inkSecondary" style={{ padding: space.xl }}>
              {t({ en: 'None', zh: '暂无' })}
            </AppText>
          </CardRow>
        )
      case 'item':
        return (
          <CardRow first={row.first} last={row.last}>
            <ManagedItem
              item={row.item}
              group={row.group}
              busy={busy.has(row.item.id)}
              onOpen={open}
              onToggle={toggle}
            />
          </CardRow>
        )
      case 'marketplace':
        return (
          <CardRow first={row.first} last={row.last}>
            <MarketplaceRow marketplace={row.marketplace} actions={actions} />
          </CardRow>
        )
    }
  }
  // Without growth the list is as high as its content, and with shrink it gives way and scrolls
  // once the sheet reaches its maximum height.
  return (
    <List
      style={{ flexGrow: 0, flexShrink: 1 }}
      contentContainerStyle={{ paddingHorizontal: space.xl, paddingBottom: space.xxl }}
      data={rows}
      ListHeaderComponent={
        <View style={{ paddingBottom: space.lg }}>
          <UnavailableAppsNotice tab="all" />
        </View>
      }
      keyExtractor={row => row.key}
      refreshControl={<RefreshControl {...pull} tintColor={muted} colors={[muted]} />}
      renderItem={({ item: row }) => renderRow(row)}
    />
  )
}

type ManagedGroup = 'connections' | 'plugins' | 'skills' | 'marketplaces'

/**
 * Place of a row within its group's card, not within the whole list. A lone entry is both first
 * and last.
 */
interface CardPosition {
  key: string
  first: boolean
  last: boolean
}

/**
 * Headings and 'none' rows carry no card position: a heading stands outside the cards, and 'none'
 * is drawn as a card of its own.
 */
type ManagedRow =
  | { kind: 'heading'; key: string; group: ManagedGroup; first: boolean }
  | { kind: 'none'; key: string }
  | ({ kind: 'item'; group: ManagedGroup; item: AppItem } & CardPosition)
  | ({ kind: 'marketplace'; marketplace: MarketplaceSource } & CardPosition)

/**
 * Emits the four groups in a fixed order, and a heading even for an empty group. Two connections,
 * no plugins, one skill and one marketplace give 3 + 2 + 2 + 2 = 9 rows, where the plugins' second
 * row is the 'none' row.
 */
function buildRows(items: readonly AppItem[], marketplaces: readonly MarketplaceSource[]): ManagedRow[] {
  // Builds one group: its heading, then either a 'none' row or the entries. The key made from the
  // index is a default that both kinds of entry replace with one made from their identity.
  const groupRows = <Entry, Row>(
    group: ManagedGroup,
    entries: readonly Entry[],
    row: (entry: Entry, position: CardPosition) => Row,
  ) => [
    { kind: 'heading', key: group, group, first: group === 'connections' } as const,
    ...(entries.length === 0 ? [{ kind: 'none', key: `${group} none` } as const] : []),
    ...entries.map((entry, index) =>
      row(entry, { key: `${group} ${index}`, first: index === 0, last: index === entries.length - 1 }),
    ),
  ]
  // `key` must come after the spread, or the index key from `position` would win. With the id in
  // it, a row keeps its key when an entry above it disappears. The group prefix keeps keys apart
  // if an item is listed in two groups.
  const itemRow = (group: ManagedGroup) => (item: AppItem, position: CardPosition) =>
    ({ kind: 'item', group, item, ...position, key: `${group} ${item.id}` }) as const
  // Connections and plugins must also pass `isAdded`, whereas skills are chosen by kind alone,
  // whatever their state.
  return [
    ...groupRows(
      'connections',
      items.filter(item => matchesTab(item, 'connectors') && isAdded(item)),
      itemRow('connections'),
    ),
    ...groupRows(
      'plugins',
      items.filter(item => matchesTab(item, 'plugins') && isAdded(item)),
      itemRow('plugins'),
    ),
    ...groupRows(
      'skills',
      items.filter(item => item.kind === 'skill'),
      itemRow('skills'),
    ),
    ...groupRows('marketplaces', marketplaces, (marketplace, position) => {
      // The name alone may not be unique, so provider and path are part of the key. JSON keeps the
      // borders between the parts: 'a b' with 'c' and 'a' with 'b c' would be the same text if
      // joined by spaces. A missing path becomes null.
      const { provider, name, path } = marketplace
      return {
        kind: 'marketplace',
        marketplace,
        ...position,
        key: JSON.stringify([provider, name, path]),
      } as const
    }),
  ]
}

function GroupHeading({ group, first, onAdd }: { group: ManagedGroup; first: boolean; onAdd: () => void }) {
  const styles = useStyles()
  // The `Record` type makes the compiler demand a title when a group is added to `ManagedGroup`.
  const titles: Readonly<Record<ManagedGroup, string>> = {
    connections: t({ en: 'Connected Apps & Connectors', zh: '已连接应用与连接器' }),
    plugins: t({ en: 'Installed Plugins', zh: '已安装插件' }),
    skills: t({ en: 'Skills', zh: '技能' }),
    marketplaces: t({ en: 'Marketplaces', zh: '插件市场源' }),
  }
  // The first heading gets no top margin, because the list header above it already has bottom
  // padding.
  return (
    <View style={[styles.heading, !first && { marginTop: space.xl }]}>
      <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={{ flex: 1 }}>
        {titles[group]}
      </AppText>
      {group === 'marketplaces' && (
        <PillButton variant="link" label={t({ en: '+ Add marketplace', zh: '+ 添加市场' })} onPress={onAdd} />
      )}
    </View>
  )
}

/**
 * `busy` locks the switch alone, so the item can still be opened while a change is under way.
 */
interface ManagedItemProps {
  item: AppItem
  group: ManagedGroup
  busy: boolean
  onOpen: (item: AppItem) => void
  onToggle: (item: AppItem, on: boolean) => void
}

function ManagedItem({ item, group, busy, onOpen, onToggle }: ManagedItemProps) {
  const styles = useStyles()
  // Connections show a status text and have no switch. This return has to stay below `useStyles`,
  // since React needs the same hooks in every render.
  if (group === 'connections') {
    return <SettingsRow label={item.name} value={actionLabel(item)} onPress={() => onOpen(item)} />
  }
  // A state other than 'disabled' counts as on, so an item that merely needs attention isn't shown
  // as turned off. Name and switch are siblings, so that tapping the switch doesn't open the item.
  return (
    <View style={styles.row}>
      <RowButton role="button" aria-label={item.name} onPress={() => onOpen(item)} style={styles.open}>
        <AppText tone="ink" numberOfLines={1}>
          {item.name}
        </AppText>
      </RowButton>
      {item.manualOnly && (
        <AppText variant="caption" tone="inkSecondary" style={styles.tag}>
          {t({ en: 'Manual', zh: '手动' })}
        </AppText>
      )}
      {canTurnAppOff(item) && (
        <View style={styles.switch}>
          <TarnSwitch
            accessibilityLabel={item.name}
            value={item.state !== 'disabled'}
            disabled={busy}
            onValueChange={on => onToggle(item, on)}
          />
        </View>
      )}
    </View>
  )
}

/**
 * `minWidth: 0` on `open` lets a long name shrink and be cut off, instead of pushing the tag and
 * the switch out of the row.
 */
const useStyles = themedStyles(colors => ({
  heading: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 32,
    marginLeft: space.xl,
  },
  row: { flexDirection: 'row', alignItems: 'center', minHeight: sizes.row },
  open: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    justifyContent: 'center',
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  switch: { paddingRight: space.xl },
  tag: {
    marginRight: space.xl,
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: 6,
    overflow: 'hidden',
    backgroundColor: colors.fillSecondary,
  },
}))
