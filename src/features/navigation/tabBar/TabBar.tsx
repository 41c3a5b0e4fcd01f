// The floating tab bar: a tab for the chats, tabs for the pinned main pages, and a menu with the other main pages.
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Platform, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { tabBarZone } from '@/features/shell/drawer/drawerActions'
import { TAB_BAR_HEIGHT } from '@/features/shell/frame/headerAndFooterLayout'
import { useShellT } from '@/features/shell/places/appShellTexts'
import {
  activeTabForPath,
  isPersistentTabRoute,
  PLACES,
  type TabId,
  tabLabel,
} from '@/features/shell/places/navigationDestinations'
import { useBackButtonHandler } from '@/features/shell/useBackButtonHandler'
import { useT } from '@/i18n'
import Animated, { FadeIn, useAnimatedStyle, useSharedValue } from '@/platform/motion'
import { SingleTouchArea } from '@/platform/singleTouchArea'
import type { AccessibilityValueProps } from '@/ui/accessibilityValue'
import { wasLastTouchRejected } from '@/ui/consent/accidentalTapFilter'
import { haptics } from '@/ui/haptics'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import { noteTabWork, primeTabProbe, startTabProbe, tabProbeNow } from '@/ui/perf/tabSwitchTimingProbe'
import { Backdrop } from '@/ui/sheets/Backdrop'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import {
  centeredSquareStyle,
  motion as durations,
  RADIUS_CURVE,
  themedStyles,
  useColors,
  useElevation,
  useScheme,
} from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { QUICK_JUMP_GAP } from '../quickJump/quickJumpPanelGeometry'
import { TabQuickJumpPanel } from '../quickJump/TabQuickJumpPanel'
import { navigateToTab, rememberChatPath } from '../tabs/navigateToTab'
import { useTabs } from '../tabs/pinnedTabs'
import { useTabNeedsAttention } from '../useTabNeedsAttention'
import { MoreMenu } from './MoreMenu'
import {
  IconWithAttentionDot,
  MoreIcon,
  TabIcon,
  TabIconMagnifier,
  useAttentionDotAccessibility,
} from './TabBarIcons'
import { TabBarTouchHighlight } from './TabBarTouchHighlight'
import { type TabBarAnimationValues, useTabBarAnimationValues } from './tabBarAnimations'
import {
  barGeometry,
  CAPSULE,
  computeMenuHeight,
  FLOATING_TAB_BAR_HEIGHT,
  fitMenuRowHeight,
  smoothstep,
  TAB_BAR_BOTTOM_MARGIN,
} from './tabBarGeometry'
import type { TabBarSnapshot } from './tabBarGestureState'
import { useMoreMenu } from './useMoreMenu'
import { useQuickJumpMenu } from './useQuickJumpMenu'
import { type TabGestureEventName, useTabBarTouchHandlers } from './useTabBarTouchHandlers'

/** Color of the scrim over the page while the quick-jump panel is open. */
const SCRIM_COLORS = { light: 'rgba(250, 249, 245, 0.48)', dark: 'rgba(0, 0, 0, 0.32)' }

const IS_ANDROID = Platform.OS === 'android'

/**
 * Only creates the element, so the hooks run inside PersistentTabBar and not in the caller's
 * render.
 */
export const frameTabBar = (currentPath: string) => <PersistentTabBar currentPath={currentPath} />

/**
 * Renders again with each new path. The effect runs on routes without a bar too, so it must stay
 * above the route check.
 */
export function PersistentTabBar({ currentPath }: { currentPath: string }) {
  const active = activeTabForPath(currentPath)
  useEffect(() => {
    // Without this check, the path of another tab would be remembered as the place in the chats.
    if (active === 'home') rememberChatPath(currentPath)
  }, [active, currentPath])
  const getPath = useStableCallback(() => currentPath)
  // On a route without the bar, TabBar unmounts: its state is dropped, and the cleanup in
  // `useTabBarZone` gives the zone back.
  return isPersistentTabRoute(currentPath) && <TabBar active={active} getPath={getPath} />
}

interface TabBarProps {
  /**
   * Undefined if the path belongs to no tab. Then no slot is selected.
   */
  active: TabId | undefined
  /**
   * Returns the current path. This is a function instead of a `currentPath` prop, so that opening another chat doesn't
   * render the bar again.
   */
  getPath: () => string
}

const TabBar = memo(function TabBar({ active, getPath }: TabBarProps) {
  // Measures how long this render takes, but only in test builds.
  const probeStart = tabProbeNow()
  primeTabProbe()
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const colors = useColors()
  const scheme = useScheme()
  const reduceMotion = useReduceMotion()
  const { popover } = useElevation()
  const window = useWindowDimensions()
  const contentWidth = useContentWidth()
  const needsYou = useTabNeedsAttention()

  const { tabs: pinned, pinned: isPinned } = useTabs()
  // The position in this list is also the slot's index in `geo.centers` and in the gesture events,
  // so the order must be the same everywhere. The chat tab is in slot 0 even if nothing is pinned.
  const tabs: readonly TabId[] = ['home', ...pinned]
  // The order of this list numbers the menu's rows: `activeRow` and `choosePlace` both index it.
  const places = PLACES.filter(({ id }) => !isPinned(id))
  // The slot after the last tab. With two pinned pages, the tabs take slots 0 to 2 and "More"
  // takes slot 3, where `tabs[3]` is undefined. The code below recognizes "More" by that.
  const moreIndex = tabs.length
  const activePlace = places.find(({ id }) => id === active)
  // A page in the menu selects the "More" slot, a tab selects its own slot, and any other page
  // gives -1. With two pinned pages, the second one gives 2 and an unpinned one gives 3.
  const selected = activePlace ? moreIndex : active ? tabs.indexOf(active) : -1
  // If all places are pinned, there is no "More" slot. `activePlace` is undefined then, so
  // `selected` can't point to the slot that doesn't exist.
  const geo = barGeometry(contentWidth, moreIndex + (places.length > 0 ? 1 : 0))
  const center = geo.centers[selected]
  const { top, bottom } = useSafeAreaInsets()
  // The rows have to fit between the safe area insets, less the bar's margin at both ends.
  const rowHeight = fitMenuRowHeight(places.length, window.height - top - bottom - 2 * TAB_BAR_BOTTOM_MARGIN)

  // Without a selected slot, `center` is undefined. The first slot then serves as the starting
  // position, and the second argument tells that nothing is selected. Slot 0 exists because the
  // chat tab is always there.
  const motion = useTabBarAnimationValues(center ?? geo.centers[0]!, center !== undefined)
  const activeRow = activePlace ? places.indexOf(activePlace) : -1
  const isSelected = selected >= 0
  const quickJump = useQuickJumpMenu(getPath, geo, contentWidth)
  const { menu, openMenu, closeMenu, isOpen } = useMoreMenu({ motion, activeRow, isSelected, reduceMotion })
  /** During a drag, the index of the slot under the lens (the highlight that follows the finger). Otherwise -1. */
  const [pointedSlot, setPointedSlot] = useState(-1)
  // Only the icon colors follow the finger. What screen readers hear as selected stays with
  // `selected` until the page changes.
  const highlightedSlot = pointedSlot >= 0 ? pointedSlot : selected

  // Reached both from the gesture handler and from a row of MoreMenu. A row that doesn't exist, or
  // a choice that arrives when the menu is no longer open, does nothing.
  const choosePlace = useStableCallback((row: number) => {
    const place = places[row]
    if (!place || !isOpen()) return
    closeMenu()
    startTabProbe(`more->${place.id}`)
    navigateToTab(getPath(), place.id)
  })
  // A counter and not a flag: two rejections in a row still change the value each time, and
  // nothing has to reset it.
  const rejectedTabCount = useSharedValue(0)
  const rejectTab = () => rejectedTabCount.set(rejectedTabCount.get() + 1)
  // What `index` counts depends on the event: slots for `point`, `openQuickJump` and `chooseTab`,
  // menu rows for `choosePlace`, and panel items for `highlight` and `chooseJump`. `tab` therefore
  // means something only in the branches for slots.
  const onBarEvent = useStableCallback((event: TabGestureEventName, index: number) => {
    const tab = tabs[index]
    // Covers `chooseTab`, `choosePlace` and `chooseJump`, and has to come before the dispatch
    // below. After a rejected touch, this handler neither navigates nor closes the menu or the
    // panel.
    if (event.startsWith('choose') && wasLastTouchRejected()) {
      if (event === 'chooseTab') rejectTab()
      return
    }
    if (event === 'point') setPointedSlot(index)
    else if (event === 'tick') haptics.selection()
    else if (event === 'openMenu') openMenu()
    else if (event === 'closeMenu' || event === 'endMenu') closeMenu(event === 'endMenu')
    else if (event === 'choosePlace') choosePlace(index)
    else if (event === 'openQuickJump' && tab) quickJump.open(tab, index)
    else if (event === 'highlight') quickJump.highlight(index)
    else if (event === 'chooseJump') quickJump.choose(index)
    else if (event === 'closeQuickJump') quickJump.close()
    else if (event === 'chooseTab' && tab) {
      startTabProbe(`tab->${tab}`)
      navigateToTab(getPath(), tab, rejectTab)
    }
  })

  // Plain data without functions, so that a shared value can hold it for the gesture handlers.
  // While the menu is closing, `openPanel` no longer names it; `isMenuClosing` does. If both were
  // open, the quick-jump panel would win.
  const snapshot: TabBarSnapshot = {
    geo,
    tabCount: moreIndex,
    selected,
    menuRowCount: places.length,
    menuRowHeight: rowHeight,
    menuHeight: computeMenuHeight(places.length, rowHeight),
    openPanel: quickJump.target ? 'quickJump' : menu === 'open' ? 'menu' : null,
    isMenuClosing: menu === 'closing',
    quickJump: quickJump.facts,
    isAndroid: IS_ANDROID,
  }
  const sharedSnapshot = useSharedValue(snapshot)
  // Has no dependency list on purpose: the snapshot is a new object in each render. As a layout
  // effect, it hands over the new facts before the screen is painted, so a touch doesn't meet old
  // slots.
  useLayoutEffect(() => sharedSnapshot.set(snapshot))
  const touches = useTabBarTouchHandlers(motion, sharedSnapshot, reduceMotion, rejectedTabCount, onBarEvent)

  // The menu's height includes the bar that it covers, so only the rest counts: a menu of 300 over
  // a bar of 60 would add 240. This height stays until the menu is shut, not just until it starts
  // closing.
  const area = useTabBarZone(
    menu === 'shut' ? quickJump.heightAboveBar : snapshot.menuHeight - FLOATING_TAB_BAR_HEIGHT,
  )
  // A closing menu still counts, so the backdrop and the back button handler stay until it is
  // shut.
  const isRaised = menu !== 'shut' || quickJump.target !== null
  useBackButtonHandler(isRaised, quickJump.target ? quickJump.close : closeMenu)
  // biome-ignore lint/correctness/useExhaustiveDependencies: close the menu and the panel when the phone is turned, because their positions change
  useEffect(() => {
    quickJump.close()
    // `true` has the same meaning as for the `endMenu` event: the menu goes at once. This effect
    // also runs on mount, so both calls must be harmless when nothing is open.
    closeMenu(true)
  }, [window.width, window.height, quickJump.close, closeMenu])

  const closePanels = useStableCallback(() => {
    quickJump.close()
    if (isOpen()) closeMenu()
  })
  // The effect returns what `subscribe` returns, which React calls as the cleanup.
  useEffect(() => closeOverlaysRequestedListeners.subscribe(closePanels), [closePanels])

  const { fading, swelling } = useBarStyles(motion)
  // Shared by the surface and the row of icons. They are separate layers because the lens is drawn
  // between them, above the surface and below the icons, so both need the same frame and the same
  // animated styles.
  const frame = { left: geo.left, width: geo.width }
  const bar = (
    <View ref={area.ref} onLayout={area.measure} style={styles.area}>
      {isRaised && (
        <Animated.View
          entering={FadeIn.duration(durations.appear)}
          style={[
            styles.behind,
            { height: 2 * window.height },
            menu === 'shut' && { backgroundColor: SCRIM_COLORS[scheme] },
          ]}
        >
          <Backdrop
            label={t('Close')}
            disabled={menu === 'closing'}
            onPress={() => {
              quickJump.close()
              closeMenu()
            }}
          />
        </Animated.View>
      )}
      <SingleTouchArea handlers={touches} style={styles.touched}>
        <Animated.View
          style={[
            styles.surface,
            frame,
            popover,
            IS_ANDROID && menu !== 'shut' && styles.flat,
            styles.look,
            fading,
            swelling,
          ]}
        >
          <SelectionCapsule motion={motion} slotWidth={geo.slot} />
        </Animated.View>
        <TabBarTouchHighlight motion={motion} geo={geo} />
        <Animated.View
          role="tablist"
          aria-label={shellT('tab.bar')}
          style={[styles.slots, frame, fading, swelling]}
        >
          {geo.centers.map((slotCenter, slot) => {
            const tab = tabs[slot]
            const color = slot === highlightedSlot ? colors.ink : colors.inkSecondary
            // For screen readers and keyboards only; touches arrive in `onBarEvent`. It is called
            // as `act()` below, without the event: `closeMenu` takes a flag, and an event object
            // would count as true.
            const act = tab ? () => navigateToTab(getPath(), tab) : menu === 'open' ? closeMenu : openMenu
            const label = tab
              ? tabLabel(tab)
              : activePlace
                ? t('{a}, {b}', { a: shellT('tab.more'), b: tabLabel(activePlace.id) })
                : shellT('tab.more')
            // No dot on the chat tab while a chat is open: the chat's header already shows when another chat needs the
            // user.
            const isCurrentChatTab = tab === 'home' && active === 'home'
            // The "More" slot gathers the dots of all pages in the menu, so unpinning a page
            // doesn't hide that it needs the user.
            const dot = tab ? !isCurrentChatTab && needsYou(tab) : places.some(({ id }) => needsYou(id))
            return (
              <TabSlot
                key={tab ?? 'more'}
                label={label}
                hint={tab && shellT('quickJump.hint')}
                selected={slot === selected}
                dot={dot}
                left={slotCenter}
                onActivate={() => act()}
              >
                {dotAccessibility => (
                  <TabIconMagnifier motion={motion} center={slotCenter} slotWidth={geo.slot}>
                    <IconWithAttentionDot dot={dot} dotAccessibility={dotAccessibility}>
                      {tab ? (
                        <TabIcon tab={tab} color={color} />
                      ) : (
                        <MoreIcon page={activePlace} color={color} />
                      )}
                    </IconWithAttentionDot>
                  </TabIconMagnifier>
                )}
              </TabSlot>
            )
          })}
        </Animated.View>
      </SingleTouchArea>
      {menu !== 'shut' && (
        <MoreMenu
          geo={geo}
          motion={motion}
          places={places}
          rowHeight={rowHeight}
          activePlace={activePlace}
          needsYou={needsYou}
          isClosing={menu === 'closing'}
          onChoose={row => {
            // This path bypasses `onBarEvent`, whose `tick` events give the haptics during a
            // slide, so it needs its own.
            haptics.selection()
            choosePlace(row)
          }}
        />
      )}
      {quickJump.target && (
        <TabQuickJumpPanel
          tab={quickJump.target.tab}
          bottomOffset={TAB_BAR_HEIGHT + QUICK_JUMP_GAP}
          {...quickJump.panelProps}
        />
      )}
    </View>
  )
  // Counts only this function's own work, up to the finished element tree; the children render
  // later. Anything below 1 is dropped: from 100 to 100.4 notes nothing, from 100 to 103 notes
  // about 3.
  if (probeStart > 0 && tabProbeNow() - probeStart >= 1) noteTabWork('tabbar', tabProbeNow() - probeStart)
  return bar
})

function useBarStyles({ progress, pinch, press }: TabBarAnimationValues) {
  // The bar is gone before the menu is fully open: opacity is 1 at progress 0, 0.5 at 0.21, and 0
  // from 0.42 on.
  const fading = useAnimatedStyle(() => ({ opacity: 1 - smoothstep(0, 0.42, progress.get()) }))
  // `pinch` narrows the bar only horizontally, while `press` enlarges it evenly by up to 4.86%.
  // The enlargement wanes as the menu opens: a full press at progress 0.5 gives 1.0243. Progress
  // is clamped because a spring can overshoot its ends.
  const swelling = useAnimatedStyle(() => ({
    transform: IS_ANDROID
      ? []
      : [
          { scaleX: 1 - pinch.get() },
          { scale: 1 + 0.0486 * press.get() * (1 - Math.min(1, Math.max(0, progress.get()))) },
        ],
  }))
  return { fading, swelling }
}

/** The highlight behind the tab of the current page. */
function SelectionCapsule({
  motion: { capsuleX, capsuleOn },
  slotWidth,
}: {
  motion: TabBarAnimationValues
  slotWidth: number
}) {
  const styles = useStyles()
  // `capsuleX` is the center of a slot, but the capsule is placed by its left edge. A center of 51
  // with a slot width of 94 gives 4.
  const capsuleStyle = useAnimatedStyle(() => ({
    opacity: capsuleOn.get(),
    transform: [{ translateX: capsuleX.get() - slotWidth / 2 }],
  }))
  return <Animated.View style={[styles.capsule, { width: slotWidth }, capsuleStyle]} />
}

/**
 * Makes sure that a swipe on the tab bar, or on a panel above it, doesn't move the drawer. `heightAboveBar` is the
 * height of that panel.
 */
function useTabBarZone(heightAboveBar: number) {
  const ref = useRef<ViewHandle>(null)
  const top = useRef(0)
  // Publishes the y position where the zone begins: a bar at 700 with 240 above it gives 460.
  // Until the bar has been measured, `top` is 0 and so is the zone.
  const publish = useStableCallback(() => tabBarZone.set(top.current > 0 ? top.current - heightAboveBar : 0))
  const measure = useStableCallback(async () => {
    const anchor = await measureAnchor(ref)
    // If there is no measurement, the last known position stays.
    if (!anchor) return
    top.current = Math.round(anchor.y)
    // Changing a ref doesn't render, so the effect below wouldn't notice the new position.
    publish()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: publish again when the height above the bar changes
  useEffect(publish, [heightAboveBar, publish])
  // Separate from the effect above, so that it runs only on unmount. As that effect's cleanup, it
  // would also reset the zone at each change of height.
  useEffect(() => () => tabBarZone.set(0), [])
  return { ref, measure }
}

interface TabSlotProps {
  label: string
  hint: string | undefined
  selected: boolean
  dot: boolean
  /**
   * The slot's center despite the name, measured from the bar's left edge. A center of 51 puts the
   * 48-point square at 27.
   */
  left: number
  onActivate: () => void
  /**
   * A function, because TabSlot creates the dot's accessibility props and splits them: `rowProps`
   * go on the slot itself, `valueProps` on the dot inside the icon.
   */
  children: (dotAccessibility: AccessibilityValueProps) => React.ReactNode
}

/**
 * One slot of the tab bar. The bar's gesture handler handles all touches. The slot itself responds only to screen
 * readers and keyboards.
 */
function TabSlot({ label, hint, selected, dot, left, onActivate, children }: TabSlotProps) {
  const styles = useStyles()
  const dotAccessibility = useAttentionDotAccessibility(dot)
  return (
    <View
      accessible
      role="tab"
      aria-label={label}
      {...dotAccessibility.rowProps}
      aria-selected={selected}
      accessibilityHint={hint}
      accessibilityActions={ACCESSIBILITY_ACTIONS}
      onAccessibilityAction={onActivate}
      {...(Platform.OS === 'web' && clickAndKeyProps(onActivate))}
      style={[styles.slot, { left: left - SLOT_SIZE / 2 }]}
    >
      {children(dotAccessibility)}
    </View>
  )
}

/**
 * The only action, so the handler doesn't have to check which one was called.
 */
const ACCESSIBILITY_ACTIONS = [{ name: 'activate' }]

/** Used in browsers, which don't support accessibility actions. */
const clickAndKeyProps = (onActivate: () => void): object => ({
  tabIndex: 0,
  onClick: onActivate,
  onKeyDown: (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    // Otherwise the browser would also scroll the page on Space.
    event.preventDefault()
    onActivate()
  },
})

/**
 * The size of the square that screen readers and keyboards focus. The capsule and the lens take
 * their width from `geo.slot` instead.
 */
const SLOT_SIZE = 48

/**
 * `behind` starts one bar height below this area and is two windows high, so it covers the page
 * above the bar. The capsule's `top` subtracts the hairline because absolute children are placed
 * inside their parent's border.
 */
const useStyles = themedStyles(colors => ({
  area: { height: TAB_BAR_HEIGHT },
  behind: { position: 'absolute', left: 0, right: 0, bottom: -TAB_BAR_HEIGHT },
  touched: { height: TAB_BAR_HEIGHT },
  surface: { position: 'absolute', top: 0, height: FLOATING_TAB_BAR_HEIGHT, pointerEvents: 'none' },
  look: {
    backgroundColor: colors.popoverSolid,
    borderRadius: FLOATING_TAB_BAR_HEIGHT / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    ...RADIUS_CURVE,
  },
  flat: { elevation: 0 },
  capsule: {
    position: 'absolute',
    left: 0,
    top: (FLOATING_TAB_BAR_HEIGHT - CAPSULE) / 2 - StyleSheet.hairlineWidth,
    height: CAPSULE,
    borderRadius: CAPSULE / 2,
    backgroundColor: colors.fillSecondary,
  },
  slots: { position: 'absolute', top: 0, height: FLOATING_TAB_BAR_HEIGHT },
  slot: {
    position: 'absolute',
    top: (FLOATING_TAB_BAR_HEIGHT - SLOT_SIZE) / 2,
    ...centeredSquareStyle(SLOT_SIZE),
  },
}))
