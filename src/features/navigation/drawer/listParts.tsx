// What stands between the rows of the drawer's list: the places on top, the headings, and what shows more.
import { View } from 'react-native'
import { activeTabForPath, type TabId, tabIcon, tabLabel } from '@/features/shell/places/places'
import { type ShellTextKey, useShellT } from '@/features/shell/places/shellTexts'
import { useT } from '@/i18n'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'
import { leadsHome, navigateToTab } from '../tabs/navigateToTab'
import { useTabs } from '../tabs/pinnedTabs'
import type { DrawerRow, SectionKey } from './drawerRows'
import { useRowStyles } from './rowParts'
import type { DrawerWays } from './useDrawerWays'

/**
 * Two sources of the path are in use: the `path` prop decides which row is highlighted, and
 * `ways.path()` is asked on each press, so that a press doesn't rely on a value from an earlier
 * render.
 */
export function PlaceRows({ path, ways }: { path: string; ways: DrawerWays }) {
  // The returned function isn't used. The hook is called so that the rows render again when the
  // language changes, which `tabLabel`, a plain function, can't bring about.
  useShellT()
  const rows = useRowStyles()
  const { ink, inkSecondary } = useColors()
  const { tabs } = useTabs()
  const current = activeTabForPath(path)
  // Home comes first and doesn't depend on `useTabs`, so there is a row even if the user has no
  // tabs.
  const places: readonly TabId[] = ['home', ...tabs]
  return places.map(tab => {
    const active = tab === current
    const label = tabLabel(tab)
    return (
      <RowButton
        key={tab}
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ selected: active }}
        light={active ? 'fillActive' : 'fillHover'}
        onPress={() => {
          haptics.selection()
          // Picks the way out of the drawer by the target: `visit` if `leadsHome` says so,
          // otherwise `leave`. Either one receives the navigation as a callback and decides when
          // to run it, which is why the path is read anew inside.
          const leave = leadsHome(ways.path(), tab) ? ways.visit : ways.leave
          leave(() => navigateToTab(ways.path(), tab))
        }}
        style={[rows.row, active && rows.active]}
      >
        <Icon name={tabIcon(tab)} color={active ? ink : inkSecondary} />
        <AppText tone={active ? 'ink' : 'inkSecondary'} numberOfLines={1} style={rows.name}>
          {label}
        </AppText>
      </RowButton>
    )
  })
}

interface SectionHeadingProps {
  section: SectionKey
  /** Only the pinned things can be folded away. */
  collapsed: boolean
  /**
   * Has an effect for the pinned section alone, as the other headings render no button.
   */
  onToggle: () => void
}

export function SectionHeading({ section, collapsed, onToggle }: SectionHeadingProps) {
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const { inkHint } = useColors()
  // All four texts are looked up on each render, and `section` then selects one. A new section
  // needs its text here, or its heading stays blank.
  const words = {
    projects: t('Projects'),
    pinned: shellT('drawer.pinned'),
    recents: shellT('drawer.chats'),
    results: t('Results'),
  }
  const text = (
    <AppText variant="captionMedium" tone="inkHint">
      {words[section]}
    </AppText>
  )
  // This return comes after all hooks, so that their order stays the same whichever section is
  // shown.
  if (section !== 'pinned') {
    return (
      <View accessibilityRole="header" style={styles.heading}>
        {text}
      </View>
    )
  }
  // A screen reader hears the action as the label and the current state separately, so `collapsed`
  // is used directly for the first and negated for the second.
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

type More = Extract<DrawerRow, { entryKind: 'more' }>

/**
 * Typed by the values of `of`, so that adding a list to the 'more' row forces a choice of text
 * here.
 */
const MORE_TEXT: Readonly<Record<More['of'], ShellTextKey>> = {
  project: 'drawer.showMore',
  pinned: 'drawer.seeAll',
  recents: 'drawer.showMore',
}

/**
 * Shows the state it is given and reports presses; the owner of `expanded` does the toggling. With
 * `of` set to 'project', the button is indented to line up with that project's chats.
 */
export function MoreButton({
  of,
  expanded,
  onPress,
}: Pick<More, 'of' | 'expanded'> & { onPress: () => void }) {
  const shellT = useShellT()
  const rows = useRowStyles()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  // `MORE_TEXT` matters just while the list is cut short. Once expanded, every list offers
  // 'drawer.showLess'.
  const label = shellT(expanded ? 'drawer.showLess' : MORE_TEXT[of])
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={[rows.row, of === 'project' && rows.nested]}
    >
      {of === 'pinned' && (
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
 * The chevron of `MoreButton` is turned by style and keeps its icon name, whereas `SectionHeading`
 * swaps between two icons.
 */
const useStyles = themedStyles(() => ({
  heading: { marginTop: space.xl, paddingHorizontal: space.md, paddingVertical: space.sm },
  foldable: { flexDirection: 'row', alignItems: 'center', gap: space.xs, minHeight: 32, borderRadius: 8 },
  turned: { transform: [{ rotate: '180deg' }] },
}))
