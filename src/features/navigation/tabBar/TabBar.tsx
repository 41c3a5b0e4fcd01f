// The floating bar at the foot of every tab: the chats, the pinned places and a menu of the others.
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Platform, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { tabBarZone } from '@/features/shell/drawer/drawerActions'
import { TAB_BAR_HEIGHT } from '@/features/shell/frame/layoutRules'
import { ledAway } from '@/features/shell/ledAway'
import {
  activeTabForPath,
  isPersistentTabRoute,
  PLACES,
  type TabId,
  tabLabel,
} from '@/features/shell/places/places'
import { useShellT } from '@/features/shell/places/shellTexts'
import { useBackButton } from '@/features/shell/useBackButton'
import { useT } from '@/i18n'
import Animated, { FadeIn, useAnimatedStyle, useSharedValue } from '@/platform/motion'
import { TouchArea } from '@/platform/touchArea'
import { isKept } from '@/ui/consent/touches'
import { haptics } from '@/ui/haptics'
import { measureAnchor, type ViewHandle } from '@/ui/menus/measureAnchor'
import { noteTabWork, primeTabProbe, startTabProbe, tabProbeNow } from '@/ui/perf/tabProbe'
import { Backdrop } from '@/ui/sheets/Backdrop'
import type { Spoken } from '@/ui/spokenValue'
import { useReduceMotion } from '@/ui/theme/motion'
import {
  RADIUS_CURVE,
  square,
  themedStyles,
  motion as times,
  useColors,
  useElevation,
  useScheme,
} from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { QUICK_JUMP_GAP } from '../quickJump/place'
import { TabQuickJumpPanel } from '../quickJump/QuickJumpPanel'
import { navigateToTab, rememberChatPath } from '../tabs/navigateToTab'
import { useTabs } from '../tabs/pinnedTabs'
import { useNeedsYou } from '../whoWaits'
import { IconWithDot, Magnified, MoreIcon, TabIcon, useSpokenDot } from './BarIcon'
import { BAR, BAR_MARGIN, barGeometry, CAPSULE, menuHeight, menuRowHeight, smoothstep } from './barGeometry'
import { type BarMotion, useBarMotion } from './barMotion'
import type { BarFacts } from './gesture'
import { Lens } from './Lens'
import { MoreMenu } from './MoreMenu'
import { type Told, useBarTouch } from './useBarTouch'
import { useMoreMenu } from './useMoreMenu'
import { useQuickJump } from './useQuickJump'

/** Over the page, while a panel stands above the bar. */
const VEIL = { light: 'rgba(250, 249, 245, 0.48)', dark: 'rgba(0, 0, 0, 0.32)' }

const ANDROID = Platform.OS === 'android'

export const frameTabBar = (path: string) => <PersistentTabBar path={path} />

export function PersistentTabBar({ path }: { path: string }) {
  const active = activeTabForPath(path)
  useEffect(() => {
    if (active === 'home') rememberChatPath(path)
  }, [active, path])
  const pathNow = useStableCallback(() => path)
  return isPersistentTabRoute(path) && <TabBar active={active} pathNow={pathNow} />
}

interface TabBarProps {
  active: TabId | undefined
  /** Only asked when the user goes somewhere: all chats have the same bar, and none of it is drawn for another one. */
  pathNow: () => string
}

const TabBar = memo(function TabBar({ active, pathNow }: TabBarProps) {
  const probed = tabProbeNow()
  primeTabProbe()
  const t = useT()
  const shellT = useShellT()
  const styles = useStyles()
  const colors = useColors()
  const scheme = useScheme()
  const reduced = useReduceMotion()
  const { popover } = useElevation()
  const window = useWindowDimensions()
  const room = useContentWidth()
  const needsYou = useNeedsYou()

  const { tabs: pinned, pinned: isPinned } = useTabs()
  const tabs: readonly TabId[] = ['home', ...pinned]
  const places = PLACES.filter(({ id }) => !isPinned(id))
  const more = tabs.length
  const activePlace = places.find(({ id }) => id === active)
  const selected = activePlace ? more : active ? tabs.indexOf(active) : -1
  const geo = barGeometry(room, more + (places.length > 0 ? 1 : 0))
  const center = geo.centers[selected]
  const { top, bottom } = useSafeAreaInsets()
  const row = menuRowHeight(places.length, window.height - top - bottom - 2 * BAR_MARGIN)

  const motion = useBarMotion(center ?? geo.centers[0]!, center !== undefined)
  const activeRow = activePlace ? places.indexOf(activePlace) : -1
  const isSelected = selected >= 0
  const jump = useQuickJump(pathNow, geo, room)
  const { menu, openMenu, closeMenu, isOpen } = useMoreMenu({ motion, activeRow, isSelected, reduced })
  /** The slot under the lens while it is dragged. */
  const [pointed, setPointed] = useState(-1)
  const highlighted = pointed >= 0 ? pointed : selected

  const choosePlace = useStableCallback((row: number) => {
    const place = places[row]
    if (!place || !isOpen()) return
    closeMenu()
    startTabProbe(`more->${place.id}`)
    navigateToTab(pathNow(), place.id)
  })
  const told = useStableCallback((what: Told, index: number) => {
    const tab = tabs[index]
    if (what.startsWith('choose') && isKept()) return
    if (what === 'point') setPointed(index)
    else if (what === 'tick') haptics.selection()
    else if (what === 'openMenu') openMenu()
    else if (what === 'closeMenu' || what === 'endMenu') closeMenu(what === 'endMenu')
    else if (what === 'choosePlace') choosePlace(index)
    else if (what === 'openQuickJump' && tab) jump.open(tab, index)
    else if (what === 'highlight') jump.highlight(index)
    else if (what === 'chooseJump') jump.choose(index)
    else if (what === 'closeQuickJump') jump.close()
    else if (what === 'chooseTab' && tab) {
      startTabProbe(`tab->${tab}`)
      navigateToTab(pathNow(), tab)
    }
  })

  const facts: BarFacts = {
    geo,
    tabs: more,
    selected,
    menuRows: places.length,
    row,
    panel: menuHeight(places.length, row),
    open: jump.target ? 'quickJump' : menu === 'open' ? 'menu' : null,
    menuCloses: menu === 'closing',
    jump: jump.facts,
    android: ANDROID,
  }
  const seen = useSharedValue(facts)
  useLayoutEffect(() => seen.set(facts))
  const touches = useBarTouch(motion, seen, reduced, told)

  const area = useZone(menu === 'shut' ? jump.raised : facts.panel - BAR)
  const isRaised = menu !== 'shut' || jump.target !== null
  useBackButton(isRaised, jump.target ? jump.close : closeMenu)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turned phone has another place for the menu
  useEffect(() => {
    jump.close()
    closeMenu(true)
  }, [window.width, window.height, jump.close, closeMenu])

  const makeWay = useStableCallback(() => {
    jump.close()
    if (isOpen()) closeMenu()
  })
  useEffect(() => ledAway.subscribe(makeWay), [makeWay])

  const { fading, swelling } = useBarLook(motion)
  const frame = { left: geo.left, width: geo.width }
  const bar = (
    <View ref={area.ref} onLayout={area.measure} style={styles.area}>
      {isRaised && (
        <Animated.View
          entering={FadeIn.duration(times.appear)}
          style={[
            styles.behind,
            { height: 2 * window.height },
            menu === 'shut' && { backgroundColor: VEIL[scheme] },
          ]}
        >
          <Backdrop
            label={t('Close')}
            disabled={menu === 'closing'}
            onPress={() => {
              jump.close()
              closeMenu()
            }}
          />
        </Animated.View>
      )}
      <TouchArea touches={touches} style={styles.touched}>
        <Animated.View
          style={[
            styles.surface,
            frame,
            popover,
            ANDROID && menu !== 'shut' && styles.flat,
            styles.look,
            fading,
            swelling,
          ]}
        >
          <Capsule motion={motion} slot={geo.slot} />
        </Animated.View>
        <Lens motion={motion} geo={geo} />
        <Animated.View
          role="tablist"
          aria-label={shellT('tab.bar')}
          style={[styles.slots, frame, fading, swelling]}
        >
          {geo.centers.map((at, slot) => {
            const tab = tabs[slot]
            const color = slot === highlighted ? colors.ink : colors.inkSecondary
            const act = tab ? () => navigateToTab(pathNow(), tab) : menu === 'open' ? closeMenu : openMenu
            const label = tab
              ? tabLabel(tab)
              : activePlace
                ? t('{a}, {b}', { a: shellT('tab.more'), b: tabLabel(activePlace.id) })
                : shellT('tab.more')
            // Chats say it themselves of the others.
            const isSaid = tab === 'home' && active === 'home'
            const dot = tab ? !isSaid && needsYou(tab) : places.some(({ id }) => needsYou(id))
            return (
              <Slot
                key={tab ?? 'more'}
                label={label}
                hint={tab && shellT('quickJump.hint')}
                selected={slot === selected}
                dot={dot}
                left={at}
                onActivate={() => act()}
              >
                {spoken => (
                  <Magnified motion={motion} center={at} slot={geo.slot}>
                    <IconWithDot dot={dot} spoken={spoken}>
                      {tab ? (
                        <TabIcon tab={tab} color={color} />
                      ) : (
                        <MoreIcon page={activePlace} color={color} />
                      )}
                    </IconWithDot>
                  </Magnified>
                )}
              </Slot>
            )
          })}
        </Animated.View>
      </TouchArea>
      {menu !== 'shut' && (
        <MoreMenu
          geo={geo}
          motion={motion}
          places={places}
          row={row}
          active={activePlace}
          needsYou={needsYou}
          closes={menu === 'closing'}
          onChoose={row => {
            haptics.selection()
            choosePlace(row)
          }}
        />
      )}
      {jump.target && (
        <TabQuickJumpPanel
          tab={jump.target.tab}
          bottomOffset={TAB_BAR_HEIGHT + QUICK_JUMP_GAP}
          {...jump.panel}
        />
      )}
    </View>
  )
  if (probed > 0 && tabProbeNow() - probed >= 1) noteTabWork('tabbar', tabProbeNow() - probed)
  return bar
})

function useBarLook({ progress, pinch, press }: BarMotion) {
  const fading = useAnimatedStyle(() => ({ opacity: 1 - smoothstep(0, 0.42, progress.get()) }))
  const swelling = useAnimatedStyle(() => ({
    transform: ANDROID
      ? []
      : [
          { scaleX: 1 - pinch.get() },
          { scale: 1 + 0.0486 * press.get() * (1 - Math.min(1, Math.max(0, progress.get()))) },
        ],
  }))
  return { fading, swelling }
}

/** Lies under the slot of the page on show. */
function Capsule({ motion: { capsuleX, capsuleOn }, slot }: { motion: BarMotion; slot: number }) {
  const styles = useStyles()
  const look = useAnimatedStyle(() => ({
    opacity: capsuleOn.get(),
    transform: [{ translateX: capsuleX.get() - slot / 2 }],
  }))
  return <Animated.View style={[styles.capsule, { width: slot }, look]} />
}

/** Tells the drawer where its swipe must not begin: on the bar, and on what stands `raised` above it. */
function useZone(raised: number) {
  const ref = useRef<ViewHandle>(null)
  const top = useRef(0)
  const publish = useStableCallback(() => tabBarZone.set(top.current > 0 ? top.current - raised : 0))
  const measure = useStableCallback(async () => {
    const place = await measureAnchor(ref)
    if (!place) return
    top.current = Math.round(place.y)
    publish()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: what stands above the bar has changed
  useEffect(publish, [raised, publish])
  useEffect(() => () => tabBarZone.set(0), [])
  return { ref, measure }
}

interface SlotProps {
  label: string
  hint: string | undefined
  selected: boolean
  dot: boolean
  left: number
  onActivate: () => void
  children: (spoken: Spoken) => React.ReactNode
}

/** Touches pass through it to the bar; screen readers and keyboards come here. */
function Slot({ label, hint, selected, dot, left, onActivate, children }: SlotProps) {
  const styles = useStyles()
  const spoken = useSpokenDot(dot)
  return (
    <View
      accessible
      role="tab"
      aria-label={label}
      {...spoken.row}
      aria-selected={selected}
      accessibilityHint={hint}
      accessibilityActions={ACTIVATE}
      onAccessibilityAction={onActivate}
      {...(Platform.OS === 'web' && byClickAndKey(onActivate))}
      style={[styles.slot, { left: left - SLOT / 2 }]}
    >
      {children(spoken)}
    </View>
  )
}

const ACTIVATE = [{ name: 'activate' }]

/** A browser knows of no actions. */
const byClickAndKey = (act: () => void): object => ({
  tabIndex: 0,
  onClick: act,
  onKeyDown: (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    act()
  },
})

const SLOT = 48

const useStyles = themedStyles(colors => ({
  area: { height: TAB_BAR_HEIGHT },
  behind: { position: 'absolute', left: 0, right: 0, bottom: -TAB_BAR_HEIGHT },
  touched: { height: TAB_BAR_HEIGHT },
  surface: { position: 'absolute', top: 0, height: BAR, pointerEvents: 'none' },
  look: {
    backgroundColor: colors.popoverSolid,
    borderRadius: BAR / 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    ...RADIUS_CURVE,
  },
  flat: { elevation: 0 },
  capsule: {
    position: 'absolute',
    left: 0,
    top: (BAR - CAPSULE) / 2 - StyleSheet.hairlineWidth,
    height: CAPSULE,
    borderRadius: CAPSULE / 2,
    backgroundColor: colors.fillSecondary,
  },
  slots: { position: 'absolute', top: 0, height: BAR },
  slot: { position: 'absolute', top: (BAR - SLOT) / 2, ...square(SLOT) },
}))
