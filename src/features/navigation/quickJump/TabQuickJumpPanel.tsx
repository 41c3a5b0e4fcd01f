// Panel that opens above a tab when the user holds it. Lists the newest items of that tab, and an action that creates a
// new one.
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { ActivityIndicator, Platform, StyleSheet, View } from 'react-native'
import { useTasks } from '@/features/automations/useTasks'
import { useHubs } from '@/features/hubs/list/useHubs'
import { useTarnbotRoster } from '@/features/roster/roster'
import { useUnreadTarnbots } from '@/features/roster/unreadTarnbots'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { TabId } from '@/features/shell/places/navigationDestinations'
import { useAutoRefreshSpace, useSpaceState, useSpaceStore } from '@/features/space/hub/useSpaceStore'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { listedTasks } from '@/tarn/live/automationTasks'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { defaultEasingTiming, useReduceMotion } from '@/ui/theme/animationTimings'
import {
  centeredCircleStyle,
  centeredSquareStyle,
  motion,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
  useElevation,
  useScheme,
} from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import {
  buildQuickJumpData,
  type QuickJumpData,
  type QuickJumpInput,
  type QuickJumpItem,
  type QuickJumpTarget,
} from './quickJumpPanelContent'
import {
  QUICK_JUMP_DIVIDER_HEIGHT,
  QUICK_JUMP_PADDING_Y,
  QUICK_JUMP_ROW_HEIGHT,
} from './quickJumpPanelGeometry'

/**
 * Distance in points by which the panel starts below its final place.
 */
const SLIDE_DISTANCE = 8

interface TabQuickJumpPanelProps {
  tab: TabId
  left: number
  width: number
  /** Distance from the bottom of the tab bar's area to the bottom of the panel. */
  bottomOffset: number
  /**
   * Index of the row under the finger that opened the panel, or -1 for none. The row that creates a new item comes
   * last, after all items.
   */
  highlightedIndex: number
  /** Called with the displayed rows, so that the tab bar can open the row over which the finger is lifted. */
  onModelChange: (data: QuickJumpData) => void
  /**
   * Called with the measured height after layout. A height of 0 isn't reported.
   */
  onHeightChange: (height: number) => void
  onClose: () => void
  /** Called when a row is tapped. */
  onSelectHref: (to: QuickJumpTarget) => void
}

/** Lists that aren't part of the workspace and have to be loaded separately. */
type LoadedLists = Pick<QuickJumpInput, 'hubs' | 'spaceItems' | 'automations'>

/**
 * For tabs that need nothing beyond the workspace and the roster.
 */
const NO_LISTS: LoadedLists = {}

/**
 * Picks a component by tab, because hooks can't be called conditionally: the hooks that load
 * tasks, hubs or the space run only while their own tab's panel is mounted. All branches end in
 * `PanelWithData`, which adds the workspace's lists.
 */
export function TabQuickJumpPanel(props: TabQuickJumpPanelProps) {
  if (props.tab === 'tasks') return <TasksPanel {...props} />
  if (props.tab === 'hubs') return <HubsPanel {...props} />
  return props.tab === 'space' ? <SpacePanel {...props} /> : <PanelWithData {...props} lists={NO_LISTS} />
}

/** Shows the known items at once and updates them when newer ones arrive. */
function SpacePanel(props: TabQuickJumpPanelProps) {
  useAutoRefreshSpace()
  // Turns null into undefined, which is how an optional list is left out of the input.
  const spaceItems = useSpaceState(useSpaceStore()).items ?? undefined
  return <PanelWithData {...props} lists={{ spaceItems }} />
}

function HubsPanel(props: TabQuickJumpPanelProps) {
  const hubs = useHubs().hubs ?? undefined
  return <PanelWithData {...props} lists={{ hubs }} />
}

function TasksPanel(props: TabQuickJumpPanelProps) {
  const { snapshot } = useTasks()
  // The list is derived again only when the snapshot changes, not on each render, for example when
  // the highlighted row changes.
  const automations = useMemo(() => listedTasks(snapshot), [snapshot])
  return <PanelWithData {...props} lists={{ automations }} />
}

/** The `key` mounts a new panel for each tab, so that the entrance animation runs again. */
function PanelWithData({ lists, ...props }: TabQuickJumpPanelProps & { lists: LoadedLists }) {
  // The key also drops the state of `useFrozenWhile`, so rows frozen for one tab can't appear
  // under another. This matters between tabs such as 'home' and 'computer', which share this
  // component and would otherwise keep the same `Panel`. The data is built here and not in
  // `Panel`, because `Panel` may set state while rendering. The repeated render then gets the same
  // object and comes to rest; an object built anew each time would set the state again without
  // end.
  return <Panel key={props.tab} {...props} latestData={useQuickJumpData(props.tab, lists)} />
}

/**
 * Joins the separately loaded lists with the workspace, the roster and the unread marks. The
 * current time comes from `useComputerTime`, and the time labels are computed from it.
 */
function useQuickJumpData(tab: TabId, lists: LoadedLists): QuickJumpData {
  const scheme = useScheme()
  const sessions = useWorkspaceSelector(workspace => workspace.sessions)
  const projects = useWorkspaceSelector(workspace => workspace.projects)
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  const { rooms, unreadRooms } = useTarnbotRoster()
  const unreadTarnbots = useUnreadTarnbots(tarnbots)
  return buildQuickJumpData(tab, {
    ...lists,
    sessions,
    projects,
    tarnbots,
    rooms,
    unreadRooms,
    unreadTarnbots,
    scheme,
    now: useComputerTime(),
  })
}

function Panel({
  tab,
  latestData,
  left,
  width,
  bottomOffset,
  highlightedIndex,
  onModelChange,
  onHeightChange,
  onClose,
  onSelectHref,
}: TabQuickJumpPanelProps & { latestData: QuickJumpData }) {
  const styles = useStyles()
  const { ink, paper } = useColors()
  const { popover } = useElevation()
  // A highlighted row means that a finger is choosing. Until the index is -1 again, neither the
  // rows nor their count may change, because the index would then point to another row.
  const data = useFrozenWhile(latestData, highlightedIndex >= 0)
  const { items, createAction } = data
  // Reports the displayed data, not the latest, so that lifting the finger opens the row that the
  // user sees. A layout effect runs before the screen is painted, so the tab bar isn't a frame
  // behind. Pass a stable `onModelChange`: a new function runs the effect again.
  useLayoutEffect(() => onModelChange(data), [data, onModelChange])
  const entranceStyle = useEntranceStyle()
  // Shared by the items and the create action, which both have an `href`. The panel is asked to
  // close before the target is opened.
  const choose = ({ href }: { href: QuickJumpTarget }) => {
    haptics.selection()
    onClose()
    onSelectHref(href)
  }
  // Items have the indexes 0 to `items.length - 1`, and the create action has `items.length`. With
  // four items it is row 4; with none it is row 0, and the empty label has no index though it
  // takes up a row's height. On Android, `flat` has to follow `popover` in the style array,
  // because the later elevation wins.
  return (
    <Animated.View
      accessibilityViewIsModal
      role="group"
      aria-label={data.heading}
      testID={`tab-quick-jump-${tab}`}
      onLayout={({ nativeEvent: { layout } }) => layout.height > 0 && onHeightChange(layout.height)}
      style={[
        popover,
        Platform.OS === 'android' && styles.flat,
        styles.panel,
        { left, width, bottom: bottomOffset },
        entranceStyle,
      ]}
    >
      <LazyRows>
        {items.map((item, index) => (
          <ItemRow
            key={item.id}
            item={item}
            index={index}
            highlighted={index === highlightedIndex}
            onPress={() => choose(item)}
          />
        ))}
      </LazyRows>
      {items.length === 0 && (
        <View style={[styles.row, styles.empty]}>
          <AppText tone="inkHint" numberOfLines={1}>
            {data.emptyLabel}
          </AppText>
        </View>
      )}
      <View style={styles.divider} />
      <RowButton
        role="button"
        aria-label={createAction.label}
        accessibilityState={{ selected: highlightedIndex === items.length }}
        testID="quick-jump-create"
        onPress={() => choose(createAction)}
        style={[styles.row, highlightedIndex === items.length && styles.highlighted]}
      >
        <View style={styles.leading}>
          {createAction.icon === 'add' ? (
            <View style={styles.disc}>
              <Icon name="add" size={13} color={paper} />
            </View>
          ) : (
            <Icon name={createAction.icon} size={sizes.iconSm} color={ink} />
          )}
        </View>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={styles.words}>
          {createAction.label}
        </AppText>
      </RowButton>
    </Animated.View>
  )
}

interface ItemRowProps {
  item: QuickJumpItem
  /**
   * Position among the items, from 0. It only serves the test IDs; the highlight is decided by the
   * panel.
   */
  index: number
  highlighted: boolean
  onPress: () => void
}

/**
 * One item. An item without an accent color gets the secondary ink for its icon, and one without a
 * subtitle shows the title alone. Both texts shrink to one line, since `words` has a `minWidth` of
 * 0, and leave room for the status.
 */
function ItemRow({ item, index, highlighted, onPress }: ItemRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const { title, subtitle, icon, accentColor } = item
  return (
    <RowButton
      role="button"
      accessibilityState={{ selected: highlighted }}
      aria-label={joinAccessibilityLabel(t, title, subtitle)}
      testID={`quick-jump-item-${index}`}
      onPress={onPress}
      style={[styles.row, highlighted && styles.highlighted]}
    >
      <View style={styles.leading}>
        <Icon name={icon} size={sizes.iconSm} color={accentColor ?? inkSecondary} />
      </View>
      <View style={styles.words}>
        <AppText tone="ink" numberOfLines={1}>
          {title}
        </AppText>
        {subtitle && (
          <AppText variant="caption" tone="inkSecondary" numberOfLines={1}>
            {subtitle}
          </AppText>
        )}
      </View>
      <View style={styles.status}>
        <Status item={item} index={index} />
      </View>
    </RowButton>
  )
}

/**
 * Shows one thing at the end of the row: a spinner for work in progress, a dot for an item that
 * waits for the user, and the time label for anything else. The digits have equal widths, so times
 * line up between rows.
 */
function Status({ item: { status, timeLabel }, index }: Pick<ItemRowProps, 'item' | 'index'>) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  if (status === 'working')
    return <ActivityIndicator testID={`quick-jump-spinner-${index}`} size="small" color={inkSecondary} />
  if (status === 'waiting') return <View testID={`quick-jump-waiting-${index}`} style={styles.dot} />
  return (
    <AppText variant="caption" tone="inkHint" style={tabularNums}>
      {timeLabel}
    </AppText>
  )
}

/**
 * Returns the previous value while `isFrozen` is true, so that the rows don't change under a finger that is choosing
 * one of them.
 */
function useFrozenWhile<Value>(latest: Value, isFrozen: boolean): Value {
  // The first value is displayed even if the panel is already frozen when it mounts, so there is
  // always something to show.
  const [displayed, setDisplayed] = useState(latest)
  if (isFrozen || displayed === latest) return displayed
  // Setting state during rendering makes React render this component again at once, before its
  // children. An effect would first paint a frame with the old rows. The comparison above ends the
  // repetition, so `latest` has to be the same object in the repeated render.
  setDisplayed(latest)
  return latest
}

/**
 * Fades the panel in while it slides up. The animation starts on mounting, which is why a change
 * of tab needs a new `Panel`.
 */
function useEntranceStyle() {
  const reduced = useReduceMotion()
  const progress = useSharedValue(0)
  useEffect(
    () => progress.set(withTiming(1, defaultEasingTiming(motion.appear, reduced))),
    [progress, reduced],
  )
  // At a progress of 0.25 the panel has an opacity of 0.25 and stands 6 points too low: 0.75 × 8.
  // With reduced motion it doesn't move and only the opacity changes.
  return useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{ translateY: reduced ? 0 : (1 - progress.get()) * SLIDE_DISTANCE }],
  }))
}

/**
 * Heights and vertical padding come from `quickJumpPanelGeometry`, which also works out the row
 * under the finger. Change them there, or the highlight drifts away from the rows. The divider is
 * 1 point high and its two margins fill up the rest, so together they measure exactly
 * `QUICK_JUMP_DIVIDER_HEIGHT`.
 */
const useStyles = themedStyles(colors => ({
  panel: {
    position: 'absolute',
    paddingVertical: QUICK_JUMP_PADDING_Y,
    paddingHorizontal: space.sm,
    borderRadius: radii.card,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  flat: { elevation: 0 },
  row: {
    height: QUICK_JUMP_ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.md,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  highlighted: { backgroundColor: colors.fillActive },
  empty: { justifyContent: 'center' },
  leading: centeredSquareStyle(22),
  words: { flex: 1, minWidth: 0 },
  status: { minWidth: 28, alignItems: 'flex-end' },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2, backgroundColor: colors.accent },
  disc: { ...centeredCircleStyle(20), backgroundColor: colors.ink },
  divider: {
    height: 1,
    marginVertical: (QUICK_JUMP_DIVIDER_HEIGHT - 1) / 2,
    backgroundColor: colors.hairline,
  },
}))
