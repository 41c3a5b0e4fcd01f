// What is installed and connected, with its switches, and the marketplaces that plugins come from.
import { type ReactNode, useMemo } from 'react'
import { View } from 'react-native'
import { t, useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { AppItem, MarketplaceSource } from '@/tarn/apps/records'
import { CardRow } from '@/ui/choices/CardRow'
import { RowButton } from '@/ui/choices/RowButton'
import { tell, titleAfter } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { List } from '@/ui/lists/List'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { useStableCallback } from '@/ui/useStableCallback'
import { canBeTurnedOff, isAdded, matchesTab } from '../appListings'
import { actionLabel, failureText } from '../appWording'
import { useAppRoutes } from '../useAppRoutes'
import { useApps, useAppsStore } from '../useApps'
import { MarketplaceRow } from './MarketplaceRow'
import { UnreadLists } from './UnreadLists'
import { useMarketplaceActions } from './useMarketplaceActions'

/**
 * Lists what the apps store holds in a bottom sheet, grouped under four headings. `rowsOf` turns
 * the store's items and marketplaces into one flat array, which the list draws row by row through
 * `draw`. Switches report to the store through `turn`, and marketplace rows share a single set of
 * actions created beside the list. Ways out of the sheet call `onClose` first and navigate second,
 * so the sheet doesn't stay open over the page that follows.
 */
interface ManageSheetProps {
  open: boolean
  onClose: () => void
}

export function ManageSheet({ open, onClose }: ManageSheetProps) {
  const t = useT()
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      title={t({ en: 'Installed & Marketplaces', zh: '已安装与市场源' })}
      maxHeight="85%"
      headerLeft={<LeaveButton label={t('Close')} onPress={onClose} />}
      testID="apps-manage-sheet"
    >
      <Installed onClose={onClose} />
    </BottomSheet>
  )
}

/** Only there while the sheet is open. */
function Installed({ onClose }: { onClose: () => void }) {
  const store = useAppsStore()
  const { items, marketplaces, busy } = useApps()
  // Gives the refresh control its props through the spread below. The store's method is passed on
  // unbound, so it has to work without `this`.
  const pull = usePull(store.refresh)
  const { muted } = useColors()
  const routes = useAppRoutes()
  // Called once here and not in the marketplace rows: the rows share one running action, so that
  // an upgrade in one row also blocks the buttons of the others.
  const actions = useMarketplaceActions()
  // Depends on the two lists alone. A change of `busy` redraws rows but doesn't filter the items
  // again.
  const rows = useMemo(() => rowsOf(items, marketplaces), [items, marketplaces])

  const open = useStableCallback(({ id }: AppItem) => {
    onClose()
    routes.openItem(id)
  })
  // The promise isn't returned to the switch, so a rejection must end here, in a dialog. The
  // switch's value is read from the item, so it follows the store and not the tap.
  const turn = useStableCallback((item: AppItem, on: boolean) => {
    store
      .setEnabled(item, on)
      .catch(failure =>
        tell(titleAfter(failure, t({ en: 'Could not update', zh: '操作失败' })), failureText(failure)),
      )
  })
  const addMarketplace = () => {
    onClose()
    routes.addMarketplace()
  }

  // Picks the component by `kind`, which also narrows the type: `row.item` exists in the 'item'
  // case alone. `busy` is looked up by item id, so just the affected item's switch is locked.
  const draw = (row: ManagedRow): ReactNode => {
    switch (row.kind) {
      case 'heading':
        return <Heading group={row.group} first={row.first} onAdd={addMarketplace} />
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
              onTurn={turn}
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
  // The list takes the height of its content but may shrink, which keeps a long list scrolling
  // inside the sheet's 85% limit.
  return (
    <List
      style={{ flexGrow: 0, flexShrink: 1 }}
      contentContainerStyle={{ paddingHorizontal: space.xl, paddingBottom: space.xxl }}
      data={rows}
      ListHeaderComponent={
        <View style={{ paddingBottom: space.lg }}>
          <UnreadLists tab="all" />
        </View>
      }
      keyExtractor={row => row.key}
      refreshControl={<RefreshControl {...pull} tintColor={muted} colors={[muted]} />}
      renderItem={({ item: row }) => draw(row)}
    />
  )
}

type Group = 'connections' | 'plugins' | 'skills' | 'marketplaces'

/**
 * `first` and `last` describe the place in the group's card. Of three entries the flags are
 * true/false, false/false and false/true; a single entry has both true.
 */
interface InCard {
  key: string
  first: boolean
  last: boolean
}

/**
 * One flat union, so that headings, empty groups and entries can share a single list. `key` is on
 * each variant because the list's `keyExtractor` reads it without looking at `kind`.
 */
type ManagedRow =
  | { kind: 'heading'; key: string; group: Group; first: boolean }
  | { kind: 'none'; key: string }
  | ({ kind: 'item'; group: Group; item: AppItem } & InCard)
  | ({ kind: 'marketplace'; marketplace: MarketplaceSource } & InCard)

/**
 * Headings appear even when there is nothing below them. With both lists empty the result is eight
 * rows: four headings, each followed by a 'none' row.
 */
function rowsOf(items: readonly AppItem[], marketplaces: readonly MarketplaceSource[]): ManagedRow[] {
  // An empty group maps to no entries, so `last` is never computed for it and the 'none' row takes
  // their place. Fixed keys such as 'plugins' and 'plugins none' can't clash between groups,
  // because the group name starts them.
  const card = <Entry, Row>(
    group: Group,
    entries: readonly Entry[],
    row: (entry: Entry, place: InCard) => Row,
  ) => [
    { kind: 'heading', key: group, group, first: group === 'connections' } as const,
    ...(entries.length === 0 ? [{ kind: 'none', key: `${group} none` } as const] : []),
    ...entries.map((entry, index) =>
      row(entry, { key: `${group} ${index}`, first: index === 0, last: index === entries.length - 1 }),
    ),
  ]
  // The spread brings an index key along, and the `key` written after it overrides that. Swapping
  // the two would tie rows to their position, so removing an entry would hand its key to the next
  // one.
  const itemRow = (group: Group) => (item: AppItem, place: InCard) =>
    ({ kind: 'item', group, item, ...place, key: `${group} ${item.id}` }) as const
  // An item may pass more than one of these filters, as they are independent. The skills filter
  // doesn't ask `isAdded`, so skills that fail that check are listed too.
  return [
    ...card(
      'connections',
      items.filter(item => matchesTab(item, 'connectors') && isAdded(item)),
      itemRow('connections'),
    ),
    ...card(
      'plugins',
      items.filter(item => matchesTab(item, 'plugins') && isAdded(item)),
      itemRow('plugins'),
    ),
    ...card(
      'skills',
      items.filter(item => item.kind === 'skill'),
      itemRow('skills'),
    ),
    ...card('marketplaces', marketplaces, (marketplace, place) => {
      // Encoding the three parts as a JSON array keeps them distinct, even if one contains a space
      // or a quote. Marketplaces of the same name from two providers therefore get different keys.
      const { provider, name, path } = marketplace
      return {
        kind: 'marketplace',
        marketplace,
        ...place,
        key: JSON.stringify([provider, name, path]),
      } as const
    }),
  ]
}

function Heading({ group, first, onAdd }: { group: Group; first: boolean; onAdd: () => void }) {
  const styles = useStyles()
  // Typed by `Group`, so a new group without a title fails to compile.
  const words: Readonly<Record<Group, string>> = {
    connections: t({ en: 'Connected Apps & Connectors', zh: '已连接应用与连接器' }),
    plugins: t({ en: 'Installed Plugins', zh: '已安装插件' }),
    skills: t({ en: 'Skills', zh: '技能' }),
    marketplaces: t({ en: 'Marketplaces', zh: '插件市场源' }),
  }
  // The title's `flex: 1` takes the free width and pushes the add button to the far edge. The top
  // margin separates a group from the card above, which the first group doesn't have.
  return (
    <View style={[styles.heading, !first && { marginTop: space.xl }]}>
      <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={{ flex: 1 }}>
        {words[group]}
      </AppText>
      {group === 'marketplaces' && (
        <PillButton look="link" label={t({ en: '+ Add marketplace', zh: '+ 添加市场' })} onPress={onAdd} />
      )}
    </View>
  )
}

/**
 * `group` comes from the row and not from the item, since it decides the layout: the same item
 * could be drawn differently in two groups.
 */
interface ManagedItemProps {
  item: AppItem
  group: Group
  busy: boolean
  onOpen: (item: AppItem) => void
  onTurn: (item: AppItem, on: boolean) => void
}

function ManagedItem({ item, group, busy, onOpen, onTurn }: ManagedItemProps) {
  const styles = useStyles()
  // Connections get a plain settings row with a status text and leave out the switch and the
  // manual tag. The styles hook stays above this return to keep the order of hooks constant.
  if (group === 'connections') {
    return <SettingsRow label={item.name} value={actionLabel(item)} onPress={() => onOpen(item)} />
  }
  // The switch sits outside the button, so a tap on it turns the item on or off without opening
  // it. It shows on for a state other than 'disabled'; a 'connected' item that is tapped therefore
  // sends `false`.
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
      {canBeTurnedOff(item) && (
        <View style={styles.switch}>
          <TarnSwitch
            accessibilityLabel={item.name}
            value={item.state !== 'disabled'}
            disabled={busy}
            onValueChange={on => onTurn(item, on)}
          />
        </View>
      )}
    </View>
  )
}

/**
 * In `open`, `alignSelf: 'stretch'` makes the full row height tappable, and `minWidth: 0` lets a
 * long name be shortened before it crowds out the switch.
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
