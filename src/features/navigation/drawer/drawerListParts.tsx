// Parts of the drawer's list other than conversation rows: the links to the app's main pages, section headings, and
// "Show more" buttons.
import { View } from 'react-native'
import { type AppShellTextKey, useShellT } from '@/features/shell/places/appShellTexts'
import {
  activeTabForPath,
  type TabId,
  tabIcon,
  tabLabel,
} from '@/features/shell/places/navigationDestinations'
import { useT } from '@/i18n'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { doesTabOpenNewChat, navigateToTab } from '../tabs/navigateToTab'
import { useTabs } from '../tabs/pinnedTabs'
import { useDrawerRowStyles } from './drawerRowParts'
import type { DrawerRow, DrawerSectionKey } from './drawerRows'
import type { DrawerNavigation } from './useDrawerNavigation'

/**
 * The highlighted row follows the `path` prop, but a press asks `navigation.path()` instead, so it
 * acts on the location at that moment and not on the one last rendered.
 */
export function DrawerTabRows({ path, navigation }: { path: string; navigation: DrawerNavigation }) {
  // Renders the rows again when the language changes, because `tabLabel` doesn't.
  useShellT()
  const rowStyles = useDrawerRowStyles()
  const { ink, inkSecondary } = useColors()
  const { tabs } = useTabs()
  const currentTab = activeTabForPath(path)
  // Home is always the first row, followed by the user's tabs in the order `useTabs` gives them.
  const tabIds: readonly TabId[] = ['home', ...tabs]
  return tabIds.map(tab => {
    // If the path belongs to none of these tabs, no row is highlighted.
    const active = tab === currentTab
    const label = tabLabel(tab)
    return (
      <RowButton
        key={tab}
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ selected: active }}
        highlight={active ? 'fillActive' : 'fillHover'}
        onPress={() => {
          haptics.selection()
          // The navigation itself is passed as a callback, so `visit` or `leave` controls when it
          // runs. The path is read again inside the callback, because it may differ by then from
          // the one used to choose between the two.
          const leave = doesTabOpenNewChat(navigation.path(), tab) ? navigation.visit : navigation.leave
          leave(() => navigateToTab(navigation.path(), tab))
        }}
        style={[rowStyles.row, active && rowStyles.active]}
      >
        <Icon name={tabIcon(tab)} color={active ? ink : inkSecondary} />
        <AppText tone={active ? 'ink' : 'inkSecondary'} numberOfLines={1} style={rowStyles.name}>
          {label}
        </AppText>
      </RowButton>
    )
  })
}

interface DrawerSectionHeadingProps {
  section: DrawerSectionKey
  /** Only the "pinned" section can be collapsed. */
  collapsed: boolean
  /**
   * Called by the "pinned" heading alone. The other headings can't be pressed.
   */
  onToggle: () => void
}

/**
 * Has two forms: a plain header for most sections, and a button with a chevron for "pinned". Both
 * show the same text element.
 */
export function DrawerSectionHeading({ section, collapsed, onToggle }: DrawerSectionHeadingProps) {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const { inkHint } = useColors()
  // Each section key needs an entry, since the heading's text is looked up by `section`.
  const labels = {
    projects: t('Projects'),
    pinned: shellT('drawer.pinned'),
    recents: shellT('drawer.chats'),
    results: t('Results'),
  }
  const text = (
    <AppText variant="captionMedium" tone="inkHint">
      {labels[section]}
    </AppText>
  )
  // Hooks have to stay above this return. Otherwise their number would change with `section`,
  // which React doesn't allow.
  if (section !== 'pinned') {
    return (
      <View accessibilityRole="header" style={styles.heading}>
        {text}
      </View>
    )
  }
  // The accessibility label names what a press will do, while `expanded` tells the present state.
  // When collapsed, the label is the one for expanding and `expanded` is false.
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={shellT(collapsed ? 'drawer.expandPinned' : 'drawer.collapsePinned')}
      accessibilityState={{ expanded: !collapsed }}
      onPress={() => {
        haptics.selection()
        onToggle()
      }}
      style={[styles.heading, styles.foldable]}
    >
      {text}
      <Icon name={collapsed ? 'chevronRight' : 'chevronDown'} size={14} color={inkHint} />
    </RowButton>
  )
}

/**
 * Derived from the row type, so that the button's props follow any change to the 'more' row in
 * `drawerRows`.
 */
type MoreRow = Extract<DrawerRow, { entryKind: 'more' }>

/**
 * Labels for lists that aren't fully shown. The record type requires an entry for each kind of
 * list, so a new kind doesn't compile without one.
 */
const MORE_LABELS: Readonly<Record<MoreRow['list'], AppShellTextKey>> = {
  project: 'drawer.showMore',
  pinned: 'drawer.seeAll',
  recents: 'drawer.showMore',
}

/**
 * Holds no state of its own: `expanded` comes from the row, and `onPress` has to change it. The
 * button of a project's list is indented like the chats above it, and the one for pinned items has
 * a chevron.
 */
export function ShowMoreButton({
  list,
  expanded,
  onPress,
}: Pick<MoreRow, 'list' | 'expanded'> & { onPress: () => void }) {
  const shellT = useShellT()
  const rowStyles = useDrawerRowStyles()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  // The expanded state is checked first, so all lists share one label for collapsing. For
  // 'pinned', the label goes from 'drawer.seeAll' to 'drawer.showLess'.
  const label = shellT(expanded ? 'drawer.showLess' : MORE_LABELS[list])
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={[rowStyles.row, list === 'project' && rowStyles.nested]}
    >
      {list === 'pinned' && (
        <View style={expanded && styles.turned}>
          <Icon name="chevronDown" size={14} color={inkSecondary} />
        </View>
      )}
      <AppText variant="secondary" tone="inkSecondary">
        {label}
      </AppText>
    </RowButton>
  )
}

/**
 * `foldable` is applied on top of `heading` and adds the row layout for text and chevron. `turned`
 * flips the downward chevron to point up while the list is expanded.
 */
const useStyles = themedStyles(() => ({
  heading: { marginTop: space.xl, paddingHorizontal: space.md, paddingVertical: space.sm },
  foldable: { flexDirection: 'row', alignItems: 'center', gap: space.xs, minHeight: 32, borderRadius: 8 },
  turned: { transform: [{ rotate: '180deg' }] },
}))
