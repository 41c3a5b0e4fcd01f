// The frame around all screens, which stays mounted when the user navigates. Shows the header and composer of the
// focused screen, and tells the screen how much room is left.
import { usePathname } from 'expo-router'
import { type ReactNode, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import {
  HOME_ROUTE_NAME,
  SESSION_BODY_TEST_ID,
  SESSION_FOOTER_TEST_ID,
} from '@/features/shell/frame/frameNames'
import {
  computeHeaderAndFooterLayout,
  HEADER_GAP,
  HEADER_HEIGHT,
  type HeaderAndFooterLayout,
  type ScreenChromeLayoutInput,
} from '@/features/shell/frame/headerAndFooterLayout'
import {
  JumpToEndButton,
  JumpToEndContext,
  useJumpToEndButtonState,
} from '@/features/shell/frame/JumpToEndButton'
import { isModalRoute } from '@/features/shell/frame/routePresentation'
import { type ScreenChrome, ScreenChromeContext } from '@/features/shell/frame/screenChrome'
import {
  ExtraComposerHeightContext,
  type SessionLayout,
  SessionLayoutContext,
  useKeyboardLift,
} from '@/features/shell/frame/sessionScreenLayout'
import { useSceneKey } from '@/features/shell/frame/useSceneKey'
import {
  activeTabForPath,
  isPersistentTabRoute,
  placeOf,
} from '@/features/shell/places/navigationDestinations'
import { KEEPS_PAGES_ALIVE, KeepMountedWhileHidden } from '@/features/shell/stack/keepAlive'
import {
  KeyboardGestureArea,
  useIsWindowResizedByKeyboard,
  useKeyboardAnimation,
  useKeyboardHeight,
} from '@/platform/keyboard'
import Animated, { useDerivedValue } from '@/platform/motion'
import { SIZE_CONTAINMENT_STYLE } from '@/platform/sizeContainmentStyle'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { GradualFade } from '@/ui/navigation/GradualFade'
import {
  noteComposerLayout,
  noteFrameRender,
  noteFrameRenderDone,
  primeKeyboardProbe,
} from '@/ui/perf/keyboardTimingProbe'
import { beginKbdTrace, endKbdTrace, traceKbdSync } from '@/ui/perf/keyboardTrace'
import { centeredColumnStyle, maxContentWidths, themedStyles, useColors } from '@/ui/theme/theme'
import { useIsLandscapePhone, useIsShortWindow } from '@/ui/windowShape'
import {
  HeaderLeadingButton,
  HeaderRunningSpinner,
  HeaderTitle,
  HeaderTrailing,
  headerTrailingReactKey,
} from './HeaderParts'
import { createScreenChromeStore, HOME_SCENE_KEY, type ScreenChromeStore } from './screenChromeStore'
import { type ComposerHeightTracker, useComposerHeight } from './useComposerHeight'

interface SessionFrameProps {
  /** The stack of screens. */
  children: ReactNode
  /** Returns the tab bar for a path. */
  footer?: (path: string) => ReactNode
}

/**
 * Last measured height of the tab bar. Stored outside the component, so that a new frame starts with the right layout.
 */
let savedFooterHeight = 0

/**
 * Reads the focused scene's layout input from the store, turns it into measures and provides these
 * to the pages through context. The pages render first and may register their chrome while doing
 * so; FrameParts is a later sibling and therefore sees it in the same render. A new height of the
 * tab bar or a new resting height of the composer sets state here, which recalculates the measures
 * for pages and frame parts alike.
 */
export function SessionFrame({ children, footer }: SessionFrameProps) {
  const renderStart = noteFrameRender()
  const traced = beginKbdTrace('session frame')
  const styles = useStyles()
  const path = usePathname()
  const sceneKey = useSceneKey()
  // An open modal counts as a page without chrome: the layout input becomes null, the tab bar goes
  // away, and FrameParts gets no scene key.
  const modal = isModalRoute(path)

  // The lazy initial state creates one store per mounted frame, so registrations survive a
  // rerender. If KEEPS_PAGES_ALIVE is false, tabPageOf returns HOME_ROUTE_NAME for each scene, and
  // the store then holds at most one entry.
  const [chromeStore] = useState(() => createScreenChromeStore(tabPageOf))
  // useSyncExternalStore compares snapshots by identity, so this must return the same object while
  // nothing has changed, as layoutInputOf does. Building a new object here would make React render
  // over and over.
  const readLayoutInput = () => (modal ? null : chromeStore.layoutInputOf(sceneKey))
  const layoutInput = useSyncExternalStore(chromeStore.subscribe, readLayoutInput, readLayoutInput)
  const hasComposer = layoutInput?.hasComposer === true
  // Render again before the first paint, because the first page has now registered its header and composer. The
  // subscription to the store starts only after that paint.
  const [, rerender] = useState(layoutInput)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only needed after the first render
  useLayoutEffect(() => rerender(readLayoutInput()), [])

  // hidesTabBar wins over the rest. Otherwise the tab bar shows on the tabs' own routes and on
  // other routes whose page has registered a composer. With a null layout input, the route alone
  // decides.
  const hasFooter = layoutInput?.hidesTabBar !== true && (isPersistentTabRoute(path) || hasComposer)
  const isShortWindow = useIsShortWindow()
  // The hook stands first so that it runs on each render; behind isShortWindow, the && could skip
  // it and break React's hook order.
  const isAboveKeyboard = useIsWindowResizedByKeyboard() && isShortWindow
  const footerShown = footer !== undefined && !modal && hasFooter && !isAboveKeyboard
  const [footerHeight, setFooterHeight] = useState(savedFooterHeight)
  const window = useWindowDimensions()
  const page = tabPageOf(sceneKey)
  // The size string only serves to notice a change. Turning the phone makes 412x915 into 915x412,
  // and the tracker then drops the resting height it compared new measurements with.
  const composer = useComposerHeight(page, hasComposer, `${window.width}x${window.height}`)
  const safe = useSafeAreaInsets()
  // Insets and tab bar are the same for each page, so only the chrome and the resting height vary
  // per call. FrameParts needs this for hidden pages, whose strip or composer can differ from
  // those of the focused page.
  const measureFor = (of: ScreenChromeLayoutInput | null, owner: string) =>
    computeHeaderAndFooterLayout({
      safeTop: safe.top,
      safeBottom: safe.bottom,
      chrome: of,
      footerShown,
      measuredFooterHeight: footerHeight,
      restingComposerHeight: composer.restingHeightOf(owner),
    })
  const measures = measureFor(layoutInput, page)
  const { endsAboveFooter } = measures
  // Pages that end above the tab bar get its height as padding on the body. They must then see a
  // bottom inset of 0 instead of, say, 34, or a page that pads by the inset would leave that gap
  // twice. The memo keeps the object stable, so that readers of the context don't rerender with
  // the frame. Header and dock sit outside this provider and still read the real insets.
  const aboveFooter = useMemo(() => (safe.bottom > 0 ? { ...safe, bottom: 0 } : safe), [safe])
  const layout = useProvidedSessionLayout(measures, composer)
  const jump = useJumpToEndButtonState()

  const frame = (
    <ScreenChromeContext value={chromeStore}>
      <JumpToEndContext value={jump.handle}>
        <SessionLayoutContext value={layout}>
          <ExtraComposerHeightContext value={composer.growth}>
            <KeyboardGestureArea interpolator="ios" style={styles.frame}>
              <View
                testID={SESSION_BODY_TEST_ID}
                style={[styles.body, endsAboveFooter && { paddingBottom: measures.footerHeight }]}
              >
                <SafeAreaInsetsContext value={endsAboveFooter ? aboveFooter : safe}>
                  {children}
                </SafeAreaInsetsContext>
              </View>
              <FrameParts
                chromeStore={chromeStore}
                path={path}
                sceneKey={modal ? null : sceneKey}
                measures={measures}
                measureFor={measureFor}
                composer={composer}
                jump={jump}
                footer={
                  footerShown && (
                    <View
                      testID={SESSION_FOOTER_TEST_ID}
                      style={[styles.footer, { paddingBottom: measures.bottomInset }]}
                      onLayout={event => {
                        const height = Math.round(event.nativeEvent.layout.height)
                        // Setting the state leads to new measures, which can fire onLayout again;
                        // the comparison ends that cycle. A height of 83.6 is stored as 84, and a
                        // later 83.8 also rounds to 84 and changes nothing. Zero is ignored, so a
                        // collapsed tab bar can't replace a useful height.
                        if (height <= 0 || height === footerHeight) return
                        savedFooterHeight = height
                        setFooterHeight(height)
                      }}
                    >
                      {footer(path)}
                    </View>
                  )
                }
              />
            </KeyboardGestureArea>
          </ExtraComposerHeightContext>
        </SessionLayoutContext>
      </JumpToEndContext>
    </ScreenChromeContext>
  )
  // Creating elements doesn't run the components in them, so the trace and the probe cover the
  // frame's own hooks and calculations, not the rendering of pages, header or composer.
  endKbdTrace(traced)
  noteFrameRenderDone(renderStart)
  return frame
}

// Runs once when the module loads, before a frame can render.
primeKeyboardProbe()

/**
 * Returns the tab page to which a scene belongs. A scene is a page, or several pages that share a header and composer,
 * such as all chats.
 */
const tabPageOf = (sceneKey: string) =>
  (KEEPS_PAGES_ALIVE && placeOf(sceneKey.slice(1))?.id) || HOME_ROUTE_NAME

/**
 * Decides whether a scene without focus keeps its header and composer mounted. Outside the tab
 * routes, none does. On a tab route, the home scene stays while another tab is active, and other
 * scenes stay if they have a tab page of their own. Scenes that tabPageOf assigns to the home page
 * by default are dropped.
 */
function staysMounted(path: string, sceneKey: string): boolean {
  if (!isPersistentTabRoute(path)) return false
  // While a chat is open, its header and composer replace those of the home page, so these don't stay mounted.
  return sceneKey === HOME_SCENE_KEY
    ? activeTabForPath(path) !== 'home'
    : tabPageOf(sceneKey) !== HOME_ROUTE_NAME
}

/**
 * Builds the context value for the pages. The keyboard's state is passed as animated values, so
 * its movement doesn't by itself create a new context value. A field added to the object must also
 * be added to the dependencies, or pages would keep reading its old value.
 */
function useProvidedSessionLayout(
  measures: HeaderAndFooterLayout,
  composer: ComposerHeightTracker,
): SessionLayout {
  const { progress } = useKeyboardAnimation()
  // Progress 0 gives 0, while 0.4 and 1 both give 1, so this already counts as open when the
  // keyboard starts to move.
  const keyboardOpen = useDerivedValue<number>(() => (progress.get() > 0 ? 1 : 0))
  // Is 1 strictly between the two ends: 0.4 gives 1, but 0 and 1 give 0.
  const keyboardAnimating = useDerivedValue<number>(() => (progress.get() > 0 && progress.get() < 1 ? 1 : 0))
  const { top, pageTop, bottom, bareBottom, dockBottom, keyboardOffset, settled } = measures
  // useComposerHeight returns a new object on each render. Depending on this one value instead of
  // the whole tracker keeps the memo effective.
  const { animatedGrowth } = composer
  return useMemo(
    () => ({
      top,
      pageTop,
      bottom,
      bareBottom,
      dockBottom,
      keyboardOffset,
      settled,
      // The hook that screens use to read the layout fills in the current value.
      composerGrowth: 0,
      extraContentPadding: animatedGrowth,
      keyboardProgress: progress,
      keyboardOpen,
      keyboardAnimating,
    }),
    [
      top,
      pageTop,
      bottom,
      bareBottom,
      dockBottom,
      keyboardOffset,
      settled,
      animatedGrowth,
      progress,
      keyboardOpen,
      keyboardAnimating,
    ],
  )
}

interface FramePartsProps {
  chromeStore: ScreenChromeStore
  path: string
  /** Key of the current scene, see `sceneKeyFor`. Null if the open page covers the frame. */
  sceneKey: string | null
  /**
   * Layout of the focused page, already calculated by SessionFrame. Hidden pages get their own
   * through `measureFor`.
   */
  measures: HeaderAndFooterLayout
  measureFor: (of: ScreenChromeLayoutInput | null, owner: string) => HeaderAndFooterLayout
  composer: ComposerHeightTracker
  jump: ReturnType<typeof useJumpToEndButtonState>
  /**
   * False when the tab bar isn't shown.
   */
  footer: ReactNode
}

/**
 * Header, composer and tab bar for the pages. Rendered after the pages, so that it includes what they have just
 * registered.
 */
function FrameParts({
  chromeStore,
  path,
  sceneKey,
  measures,
  measureFor,
  composer,
  jump,
  footer,
}: FramePartsProps) {
  const styles = useStyles()
  // An entry added by registerDuringRender doesn't notify anyone. It is still picked up here,
  // because the pages have rendered before this snapshot is read.
  const all = useSyncExternalStore(chromeStore.subscribe, chromeStore.all, chromeStore.all)
  // Undefined while a modal is open, since no entry has a null key, and also until the focused
  // scene has registered.
  const focused = all.find(each => each.sceneKey === sceneKey)
  const hasComposer = focused?.chrome.composer !== undefined
  // The headers and composers of the tab bar's pages stay mounted while hidden, so that returning to a page is fast.
  const parts = all
    .filter(each => each === focused || staysMounted(path, each.sceneKey))
    .map(({ sceneKey, chrome, layoutInput }) => {
      // Serves as the React key below. The store keeps one entry per tab page, so the key is
      // unique, and it stays the same when one chat replaces another, which lets the mounted parts
      // be reused.
      const owner = tabPageOf(sceneKey)
      const waits = sceneKey !== focused?.sceneKey
      // A hidden page is measured with its own chrome and resting height, so its parts already
      // have the right position when it returns.
      return { sceneKey, chrome, owner, waits, measures: waits ? measureFor(layoutInput, owner) : measures }
    })
  // The dock needs a focused composer or a tab bar. Without either it isn't rendered, and the
  // hidden composers inside it unmount too, while the hidden headers stay.
  const footerShown = Boolean(footer)
  return (
    <>
      {parts.map(({ owner, waits, ...part }) => (
        <KeepMountedWhileHidden key={owner} page={owner} isHidden={waits}>
          <Header {...part} />
        </KeepMountedWhileHidden>
      ))}
      {(hasComposer || footerShown) && (
        <Dock measures={measures} style={hasComposer && focused?.chrome.dockStyle}>
          {footerShown && <BottomFade measures={measures} restingComposerHeight={null} />}
          {parts.map(({ owner, waits, ...part }) => {
            if (!part.chrome.composer) return null
            const restingHeight = composer.restingHeightOf(owner)
            return (
              <KeepMountedWhileHidden key={owner} page={owner} isHidden={waits}>
                <BottomFade measures={part.measures} restingComposerHeight={restingHeight} />
                <ComposerBlock
                  measures={part.measures}
                  composer={composer}
                  restingHeight={restingHeight}
                  footerShown={footerShown}
                  jump={jump}
                >
                  <RowErrorBoundary style={styles.fault}>{part.chrome.composer}</RowErrorBoundary>
                </ComposerBlock>
              </KeepMountedWhileHidden>
            )
          })}
          {footer}
        </Dock>
      )}
    </>
  )
}

interface DockProps {
  measures: HeaderAndFooterLayout
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/**
 * Holds the composer and the tab bar at the bottom, and keeps them below the header. On a phone in landscape, they may
 * cover the header, because the text field would have no room above the keyboard otherwise.
 */
function Dock({ measures: { opaqueHeaderHeight, keyboardOffset }, style, children }: DockProps) {
  const styles = useStyles()
  const { top } = useSafeAreaInsets()
  // The part of the keyboard that reaches above the offset: 300 with an offset of 34 gives 266. A
  // closed keyboard would give -34, which is raised to 0.
  const lifted = Math.max(0, useKeyboardHeight() - keyboardOffset)
  // Covers both ways a keyboard takes room: the window itself shrinks, where `lifted` may stay 0,
  // or the keyboard overlaps the window.
  const isAboveKeyboard = useIsWindowResizedByKeyboard() || lifted > 0
  // With a top inset of 24, a header of 80 and a lift of 266, the padding is 290 in landscape and
  // 346 otherwise.
  const above = useIsLandscapePhone() && isAboveKeyboard ? top : opaqueHeaderHeight
  // The padding limits the height of the children, which sit at the bottom and can shrink. The
  // lift is included because the composer block moves up by a style of its own, and a tall one
  // would otherwise slide over the header.
  return <View style={[styles.dock, { paddingTop: above + lifted }, style]}>{children}</View>
}

interface HeaderProps {
  sceneKey: string
  chrome: ScreenChrome
  measures: HeaderAndFooterLayout
}

function Header({ chrome, sceneKey, measures }: HeaderProps) {
  const { top: safeTop } = useSafeAreaInsets()
  const { paper } = useColors()
  const styles = useStyles()
  // The fade is solid to this height and runs out over another 24, so a header of 100 gets a fade
  // of 124.
  const { opaqueHeaderHeight } = measures
  // Used as key for strip and title. Scenes with the same headerKey keep them mounted; otherwise a
  // new scene mounts them afresh, which also resets an error boundary that has caught something.
  // The prefix keeps a headerKey apart from a scene key.
  const titleIdentity = chrome.headerKey ? `shared:${chrome.headerKey}` : sceneKey
  return (
    <>
      <GradualFade edge="top" height={opaqueHeaderHeight + 24} solid={opaqueHeaderHeight} color={paper} />
      {chrome.below && (
        <View style={[styles.strip, { top: measures.stripTop, height: measures.stripHeight }]}>
          <View key={titleIdentity} style={styles.piece}>
            <ErrorBoundary>{chrome.below}</ErrorBoundary>
          </View>
        </View>
      )}
      <View style={[styles.header, { top: safeTop + HEADER_GAP }]}>
        <HeaderLeadingButton leading={chrome.leading} />
        <View key={titleIdentity} style={styles.title}>
          {chrome.busy && <View style={styles.counterweight} />}
          <View style={styles.titleText}>
            <ErrorBoundary>
              <HeaderTitle {...chrome} />
            </ErrorBoundary>
          </View>
        </View>
        <View style={styles.trailing}>
          {chrome.busy && <HeaderRunningSpinner />}
          <View key={headerTrailingReactKey(chrome, sceneKey)} style={[styles.piece, styles.buttons]}>
            <ErrorBoundary>
              <HeaderTrailing {...chrome} />
            </ErrorBoundary>
          </View>
        </View>
      </View>
    </>
  )
}

/**
 * Draws the fade behind the tab bar if the resting height is null, or else behind a composer. It
 * follows the resting height, so it doesn't grow with the text being typed.
 */
function BottomFade({
  measures,
  restingComposerHeight,
}: {
  measures: HeaderAndFooterLayout
  restingComposerHeight: number | null
}) {
  const { paper } = useColors()
  // Compares with null because 0 is a valid resting height, returned before any composer has been
  // measured. A base of 80 and a resting height of 60 make 140 solid, and 168 with the soft part.
  const solid =
    restingComposerHeight === null ? measures.footerHeight : measures.composerBase + restingComposerHeight
  const height = solid + (restingComposerHeight === null ? 12 : 28)
  return <GradualFade edge="bottom" height={height} solid={solid} color={paper} />
}

interface ComposerBlockProps {
  measures: HeaderAndFooterLayout
  composer: ComposerHeightTracker
  restingHeight: number
  footerShown: boolean
  jump: ReturnType<typeof useJumpToEndButtonState>
  children: ReactNode
}

function ComposerBlock({
  measures,
  composer,
  restingHeight,
  footerShown,
  jump,
  children,
}: ComposerBlockProps) {
  const styles = useStyles()
  // On the outer view, so that the composer and the jump button move together.
  const lift = useKeyboardLift(measures.keyboardOffset)
  // The tab bar already contains the bottom inset, so a gap of 8 is enough above it; without the
  // tab bar, the composer must clear the inset itself. The jump button builds on the same value: a
  // resting height of 60 puts it at 60 + 8 + 12 = 80, and growth reaches it separately as an
  // animated value.
  const padding = footerShown ? 8 : measures.bottomInset
  return (
    <Animated.View style={[styles.aboveBottom, lift]}>
      <View style={[styles.aboveBottom, { paddingBottom: padding }]}>
        <View
          testID="session-composer-slot"
          nativeID="session-composer-slot"
          style={[styles.aboveBottom, centeredColumnStyle(maxContentWidths.chat)]}
          onLayout={event => {
            const { height } = event.nativeEvent.layout
            noteComposerLayout(String(Math.round(height)))
            // Passes on the unrounded height of the slot alone, without padding or jump button.
            // With a resting height of 188, a measured 433 becomes a growth of 245.
            traceKbdSync('composer layout', () => composer.setMeasuredHeight(height))
          }}
        >
          {children}
        </View>
      </View>
      {jump.jump && (
        <JumpToEndButton
          onJump={jump.jump}
          unseen={jump.unseen}
          visible={jump.visible}
          composerGrowth={composer.animatedGrowth}
          bottom={restingHeight + padding + 12}
        />
      )}
    </Animated.View>
  )
}

/**
 * Header and dock lie over the pages, so their containers use box-none: they take no touches
 * themselves, and a touch beside a button or the composer reaches the page below.
 */
const useStyles = themedStyles(colors => ({
  frame: { flex: 1, backgroundColor: colors.paper },
  body: { flex: 1, ...SIZE_CONTAINMENT_STYLE },
  header: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: HEADER_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    pointerEvents: 'box-none',
  },
  title: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  titleText: { flexShrink: 1, minWidth: 0, pointerEvents: 'box-none' },
  // As wide as the spinner on the other side, so that the title doesn't move when work begins. Shrinks if a long title
  // needs the room.
  counterweight: { width: 26, flexShrink: 1000 },
  trailing: { flexDirection: 'row', alignItems: 'center', gap: 6, pointerEvents: 'box-none' },
  buttons: { flexDirection: 'row', gap: 6 },
  piece: { maxWidth: '100%', alignItems: 'center', pointerEvents: 'box-none' },
  strip: {
    position: 'absolute',
    left: 0,
    right: 0,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    pointerEvents: 'box-none',
  },
  dock: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
    ...SIZE_CONTAINMENT_STYLE,
  },
  /** Scrollable content shrinks instead of covering the header. */
  aboveBottom: { flexShrink: 1, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  footer: { backgroundColor: colors.paper },
  fault: { justifyContent: 'center', paddingHorizontal: 16 },
}))
