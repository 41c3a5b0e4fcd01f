// The one frame around every screen of the workspace. It stays while screens come and go, draws the focused
// one's header and composer over it, and tells the screen how much room is left.
import { usePathname } from 'expo-router'
import { type ReactNode, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { FRAME_BODY, FRAME_FOOTER, HOME } from '@/features/shell/frame/frameNames'
import { JumpButton, JumpToEndContext, useJumpToEndState } from '@/features/shell/frame/jumpToEnd'
import {
  type ChromeFacts,
  type FrameMeasures,
  HEADER_GAP,
  HEADER_HEIGHT,
  measureFrame,
} from '@/features/shell/frame/layoutRules'
import { isModalRoute } from '@/features/shell/frame/sceneKeys'
import { ChromeContext, type ScreenChrome } from '@/features/shell/frame/screenChrome'
import {
  GrowthContext,
  InsetsContext,
  type SessionLayout,
  useKeyboardLift,
} from '@/features/shell/frame/sessionLayout'
import { useSceneKey } from '@/features/shell/frame/useSceneKey'
import { activeTabForPath, isPersistentTabRoute, placeOf } from '@/features/shell/places/places'
import { FramePart, KEEPS_PLACES } from '@/features/shell/stack/pageAhead'
import {
  KeyboardGestureArea,
  useKeyboardHeight,
  useKeyboardMotion,
  useKeyboardTakesRoom,
} from '@/platform/keyboard'
import Animated, { useDerivedValue } from '@/platform/motion'
import { OWN_LAYOUT } from '@/platform/ownLayout'
import { Boundary } from '@/ui/faults/Boundary'
import { RowBoundary } from '@/ui/faults/FaultRow'
import { GradualFade } from '@/ui/navigation/GradualFade'
import {
  noteComposerLayout,
  noteFrameRender,
  noteFrameRenderDone,
  primeKeyboardProbe,
} from '@/ui/perf/keyboardProbe'
import { beginKbdTrace, endKbdTrace, traceKbdSync } from '@/ui/perf/trace'
import { inMiddle, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { useIsLow, useIsTurned } from '@/ui/windowShape'
import { type ComposerHeightTracker, useComposerHeight } from './composerHeight'
import {
  HeaderLeading,
  HeaderRunningSpinner,
  HeaderTitle,
  HeaderTrailing,
  trailingIdentity,
} from './HeaderParts'
import { createHeldChromes, type HeldChromes, HOME_SCENE } from './heldChromes'

interface SessionFrameProps {
  /** The stack of screens. */
  children: ReactNode
  /** The tab bar for an address. */
  footer?: (path: string) => ReactNode
}

/** Outlives the frame, like the composer's height. */
let lastFooterHeight = 0

export function SessionFrame({ children, footer }: SessionFrameProps) {
  const renderStart = noteFrameRender()
  const traced = beginKbdTrace('session frame')
  const styles = useStyles()
  const path = usePathname()
  const sceneKey = useSceneKey()
  const modal = isModalRoute(path)

  const [held] = useState(() => createHeldChromes(pageOf))
  const readFacts = () => (modal ? null : held.factsOf(sceneKey))
  const facts = useSyncExternalStore(held.subscribe, readFacts, readFacts)
  const hasComposer = facts?.hasComposer === true
  // The store is heard once the first frame is painted. What the first page has handed over by then belongs into it.
  const [, drawAgain] = useState(facts)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then
  useLayoutEffect(() => drawAgain(readFacts()), [])

  const hasFooter = facts?.hidesTabBar !== true && (isPersistentTabRoute(path) || hasComposer)
  const isLow = useIsLow()
  const isAboveKeyboard = useKeyboardTakesRoom() && isLow
  const footerShown = footer !== undefined && !modal && hasFooter && !isAboveKeyboard
  const [footerHeight, setFooterHeight] = useState(lastFooterHeight)
  const window = useWindowDimensions()
  const page = pageOf(sceneKey)
  const composer = useComposerHeight(page, hasComposer, `${window.width}x${window.height}`)
  const safe = useSafeAreaInsets()
  const measured = (of: ChromeFacts | null, owner: string) =>
    measureFrame({
      safeTop: safe.top,
      safeBottom: safe.bottom,
      chrome: of,
      footerShown,
      measuredFooter: footerHeight,
      restingComposer: composer.restingOf(owner),
    })
  const measures = measured(facts, page)
  const { endsAboveFooter } = measures
  const aboveFooter = useMemo(() => (safe.bottom > 0 ? { ...safe, bottom: 0 } : safe), [safe])
  const layout = useLayoutRecord(measures, composer)
  const jump = useJumpToEndState()

  const frame = (
    <ChromeContext value={held}>
      <JumpToEndContext value={jump.handle}>
        <InsetsContext value={layout}>
          <GrowthContext value={composer.growth}>
            <KeyboardGestureArea interpolator="ios" style={styles.frame}>
              <View
                testID={FRAME_BODY}
                style={[styles.body, endsAboveFooter && { paddingBottom: measures.footerHeight }]}
              >
                <SafeAreaInsetsContext value={endsAboveFooter ? aboveFooter : safe}>
                  {children}
                </SafeAreaInsetsContext>
              </View>
              <PageParts
                held={held}
                path={path}
                sceneKey={modal ? null : sceneKey}
                measures={measures}
                measured={measured}
                composer={composer}
                jump={jump}
                footer={
                  footerShown && (
                    <View
                      testID={FRAME_FOOTER}
                      style={[styles.footer, { paddingBottom: measures.bottomInset }]}
                      onLayout={event => {
                        const height = Math.round(event.nativeEvent.layout.height)
                        if (height <= 0 || height === footerHeight) return
                        lastFooterHeight = height
                        setFooterHeight(height)
                      }}
                    >
                      {footer(path)}
                    </View>
                  )
                }
              />
            </KeyboardGestureArea>
          </GrowthContext>
        </InsetsContext>
      </JumpToEndContext>
    </ChromeContext>
  )
  endKbdTrace(traced)
  noteFrameRenderDone(renderStart)
  return frame
}

primeKeyboardProbe()

/** The page of the tab bar to whose part of the frame a scene belongs: the chats share that of their home. */
const pageOf = (sceneKey: string) => (KEEPS_PLACES && placeOf(sceneKey.slice(1))?.id) || HOME

function waitsUnder(path: string, sceneKey: string): boolean {
  if (!isPersistentTabRoute(path)) return false
  // The chats lie over their home, and take its part over.
  return sceneKey === HOME_SCENE ? activeTabForPath(path) !== 'home' : pageOf(sceneKey) !== HOME
}

function useLayoutRecord(measures: FrameMeasures, composer: ComposerHeightTracker): SessionLayout {
  const { progress } = useKeyboardMotion()
  const keyboardOpen = useDerivedValue<number>(() => (progress.get() > 0 ? 1 : 0))
  const keyboardAnimating = useDerivedValue<number>(() => (progress.get() > 0 && progress.get() < 1 ? 1 : 0))
  const { top, pageTop, bottom, bareBottom, dockBottom, keyboardOffset, settled } = measures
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

interface PagePartsProps {
  held: HeldChromes
  path: string
  /** Null where the frame draws nothing of the scene. */
  sceneKey: string | null
  measures: FrameMeasures
  measured: (of: ChromeFacts | null, owner: string) => FrameMeasures
  composer: ComposerHeightTracker
  jump: ReturnType<typeof useJumpToEndState>
  footer: ReactNode
}

/** What the frame draws for its pages. It comes after them, and so finds what they have just handed over. */
function PageParts({ held, path, sceneKey, measures, measured, composer, jump, footer }: PagePartsProps) {
  const styles = useStyles()
  const all = useSyncExternalStore(held.subscribe, held.all, held.all)
  const shown = all.find(each => each.sceneKey === sceneKey)
  const hasComposer = shown?.chrome.composer !== undefined
  // What belongs to the tabs' own pages waits with them, and the way back builds none anew.
  const parts = all
    .filter(each => each === shown || waitsUnder(path, each.sceneKey))
    .map(({ sceneKey, chrome, facts }) => {
      const owner = pageOf(sceneKey)
      const waits = sceneKey !== shown?.sceneKey
      return { sceneKey, chrome, owner, waits, measures: waits ? measured(facts, owner) : measures }
    })
  const footerShown = Boolean(footer)
  return (
    <>
      {parts.map(({ owner, waits, ...part }) => (
        <FramePart key={owner} page={owner} waits={waits}>
          <Header {...part} />
        </FramePart>
      ))}
      {(hasComposer || footerShown) && (
        <Dock measures={measures} style={hasComposer && shown?.chrome.dockStyle}>
          {footerShown && <BottomFade measures={measures} restingComposer={null} />}
          {parts.map(({ owner, waits, ...part }) => {
            if (!part.chrome.composer) return null
            const resting = composer.restingOf(owner)
            return (
              <FramePart key={owner} page={owner} waits={waits}>
                <BottomFade measures={part.measures} restingComposer={resting} />
                <ComposerBlock
                  measures={part.measures}
                  composer={composer}
                  resting={resting}
                  footerShown={footerShown}
                  jump={jump}
                >
                  <RowBoundary style={styles.fault}>{part.chrome.composer}</RowBoundary>
                </ComposerBlock>
              </FramePart>
            )
          })}
          {footer}
        </Dock>
      )}
    </>
  )
}

interface DockProps {
  measures: FrameMeasures
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/**
 * Ends below the header, also once the keyboard has lifted what stands in it. Only a turned phone has no room for both:
 * there the field would be left without any height.
 */
function Dock({ measures: { coveredTo, keyboardOffset }, style, children }: DockProps) {
  const styles = useStyles()
  const { top } = useSafeAreaInsets()
  const lifted = Math.max(0, useKeyboardHeight() - keyboardOffset)
  const isAboveKeyboard = useKeyboardTakesRoom() || lifted > 0
  const above = useIsTurned() && isAboveKeyboard ? top : coveredTo
  return <View style={[styles.dock, { paddingTop: above + lifted }, style]}>{children}</View>
}

interface HeaderProps {
  sceneKey: string
  chrome: ScreenChrome
  measures: FrameMeasures
}

function Header({ chrome, sceneKey, measures }: HeaderProps) {
  const { top: safeTop } = useSafeAreaInsets()
  const { paper } = useColors()
  const styles = useStyles()
  const { coveredTo } = measures
  const titleIdentity = chrome.headerKey ? `shared:${chrome.headerKey}` : sceneKey
  return (
    <>
      <GradualFade edge="top" height={coveredTo + 24} solid={coveredTo} color={paper} />
      {chrome.below && (
        <View style={[styles.strip, { top: measures.stripTop, height: measures.stripHeight }]}>
          <View key={titleIdentity} style={styles.piece}>
            <Boundary>{chrome.below}</Boundary>
          </View>
        </View>
      )}
      <View style={[styles.header, { top: safeTop + HEADER_GAP }]}>
        <HeaderLeading leading={chrome.leading} />
        <View key={titleIdentity} style={styles.title}>
          {chrome.busy && <View style={styles.counterweight} />}
          <View style={styles.titleText}>
            <Boundary>
              <HeaderTitle {...chrome} />
            </Boundary>
          </View>
        </View>
        <View style={styles.trailing}>
          {chrome.busy && <HeaderRunningSpinner />}
          <View key={trailingIdentity(chrome, sceneKey)} style={[styles.piece, styles.buttons]}>
            <Boundary>
              <HeaderTrailing {...chrome} />
            </Boundary>
          </View>
        </View>
      </View>
    </>
  )
}

function BottomFade({
  measures,
  restingComposer,
}: {
  measures: FrameMeasures
  restingComposer: number | null
}) {
  const { paper } = useColors()
  const solid = restingComposer === null ? measures.footerHeight : measures.composerBase + restingComposer
  const height = solid + (restingComposer === null ? 12 : 28)
  return <GradualFade edge="bottom" height={height} solid={solid} color={paper} />
}

interface ComposerBlockProps {
  measures: FrameMeasures
  composer: ComposerHeightTracker
  resting: number
  footerShown: boolean
  jump: ReturnType<typeof useJumpToEndState>
  children: ReactNode
}

function ComposerBlock({ measures, composer, resting, footerShown, jump, children }: ComposerBlockProps) {
  const styles = useStyles()
  const lift = useKeyboardLift(measures.keyboardOffset)
  const padding = footerShown ? 8 : measures.bottomInset
  return (
    <Animated.View style={[styles.aboveBottom, lift]}>
      <View style={[styles.aboveBottom, { paddingBottom: padding }]}>
        <View
          testID="session-composer-slot"
          nativeID="session-composer-slot"
          style={[styles.aboveBottom, inMiddle(widths.chat)]}
          onLayout={event => {
            const { height } = event.nativeEvent.layout
            noteComposerLayout(String(Math.round(height)))
            traceKbdSync('composer layout', () => composer.measure(height))
          }}
        >
          {children}
        </View>
      </View>
      {jump.jump && (
        <JumpButton
          jump={jump.jump}
          unseen={jump.unseen}
          visible={jump.visible}
          growth={composer.animatedGrowth}
          bottom={resting + padding + 12}
        />
      )}
    </Animated.View>
  )
}

const useStyles = themedStyles(colors => ({
  frame: { flex: 1, backgroundColor: colors.paper },
  body: { flex: 1, ...OWN_LAYOUT },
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
  // As wide as the spinner at the other side, so that a title doesn't move when work begins. A long one needs the room.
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
    ...OWN_LAYOUT,
  },
  /** What can be scrolled grows smaller before it would reach over the header. */
  aboveBottom: { flexShrink: 1, justifyContent: 'flex-end', pointerEvents: 'box-none' },
  footer: { backgroundColor: colors.paper },
  fault: { justifyContent: 'center', paddingHorizontal: 16 },
}))
