// The room that the frame leaves to the screen inside it.
import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardAnimation } from '@/platform/keyboard'
import { type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { useColors } from '@/ui/theme/theme'
import { atLeastMinBottomInset, HEADER_HEIGHT } from './frameLayout'

export { COMPOSER_FADE, COMPOSER_INPUT_ID, HEADER_GAP, HEADER_HEIGHT } from './frameLayout'

export interface SessionLayout {
  /** Where the first item of a scrolling list starts. */
  top: number
  /** The same for pages whose title sits right under the header. */
  pageTop: number
  /** Room that content keeps free at its end. */
  bottom: number
  /** The same on a screen without composer. */
  bareBottom: number
  /** Where a floating control docks, from the screen's bottom edge. */
  dockBottom: number
  /** What of the keyboard's height lies under the composer anyway. */
  keyboardOffset: number
  /** How much taller than at rest the composer is. */
  composerGrowth: number
  /** The growth on the display's frame clock. */
  extraContentPadding?: SharedValue<number>
  /** 0 closed to 1 open. */
  keyboardProgress?: SharedValue<number>
  keyboardOpen?: SharedValue<number>
  keyboardAnimating?: SharedValue<number>
  /** False until the insets are final: content that is placed by them stays invisible, so that nothing jumps. */
  settled: boolean
}

const DEFAULT_LAYOUT: SessionLayout = {
  top: 0,
  pageTop: 0,
  bottom: 0,
  bareBottom: 0,
  dockBottom: 0,
  keyboardOffset: 0,
  composerGrowth: 0,
  settled: true,
}

export interface ComposerGrowthSource {
  subscribe: (listener: () => void) => () => void
  current: () => number
}

const NO_GROWTH: ComposerGrowthSource = { subscribe: () => () => {}, current: () => 0 }

export const ScreenInsetsContext = createContext<SessionLayout>(DEFAULT_LAYOUT)
export const ComposerGrowthContext = createContext<ComposerGrowthSource>(NO_GROWTH)

/** Does not change while the user types; most screens want this one. */
export function useSessionInsets(): SessionLayout {
  return useContext(ScreenInsetsContext)
}

/** Follows the composer: its reader is drawn again on every line that is typed. */
export function useSessionLayout(): SessionLayout {
  const insets = useContext(ScreenInsetsContext)
  const growth = useContext(ComposerGrowthContext)
  const composerGrowth = useSyncExternalStore(growth.subscribe, growth.current, growth.current)
  return useMemo(
    () => (composerGrowth === 0 ? insets : { ...insets, composerGrowth }),
    [insets, composerGrowth],
  )
}

/** For screens presented with the navigator's own header; `top` is its height. */
export function SheetLayout({ top, children }: { top: number; children: ReactNode }) {
  const safe = useSafeAreaInsets()
  const bottomInset = atLeastMinBottomInset(safe.bottom)
  const headerEnd = Math.max(top, safe.top + HEADER_HEIGHT)
  const layout = useMemo<SessionLayout>(
    () => ({
      ...DEFAULT_LAYOUT,
      top: headerEnd,
      pageTop: headerEnd,
      bottom: bottomInset,
      dockBottom: bottomInset,
      bareBottom: bottomInset + 40,
      keyboardOffset: Math.max(0, bottomInset - 8),
    }),
    [headerEnd, bottomInset],
  )
  return (
    <ScreenInsetsContext value={layout}>
      <ComposerGrowthContext value={NO_GROWTH}>{children}</ComposerGrowthContext>
    </ScreenInsetsContext>
  )
}

/** Lets a page run out softly at its bottom edge. */
export function PageBottomBlur() {
  const { bareBottom } = useSessionInsets()
  const { paper } = useColors()
  return <GradualBlur edge="bottom" height={bareBottom} color={paper} />
}

/** Lifts a view docked `distanceFromScreenBottom` above the bottom edge by what the keyboard rises beyond that. */
export function useKeyboardLift(distanceFromScreenBottom: number) {
  const { height } = useKeyboardAnimation()
  return useAnimatedStyle(() => ({
    transform: [{ translateY: -Math.max(0, -height.get() - distanceFromScreenBottom) }],
  }))
}
