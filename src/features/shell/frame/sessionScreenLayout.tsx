// The space that the frame leaves to the screen inside it.
import { createContext, type ReactNode, useContext, useMemo, useSyncExternalStore } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardAnimation } from '@/platform/keyboard'
import { type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { GradualBlur } from '@/ui/navigation/GradualFade'
import { useColors } from '@/ui/theme/theme'
import { computeBottomInset, HEADER_HEIGHT } from './headerAndFooterLayout'

export { COMPOSER_FADE, COMPOSER_INPUT_ID, HEADER_GAP, HEADER_HEIGHT } from './headerAndFooterLayout'

export interface SessionLayout {
  /** Top inset of scrolling lists: where the first item starts. */
  top: number
  /** Top inset of pages whose title is directly below the header. */
  pageTop: number
  /** Space to keep free at the end of the content. */
  bottom: number
  /** Space to keep free at the end of the content on a screen without a composer. */
  bareBottom: number
  /** Distance from the bottom of the screen at which a floating control is placed. */
  dockBottom: number
  /**
   * Height of the area below the composer. When the keyboard opens, the composer rises by the keyboard's height minus
   * this value.
   */
  keyboardOffset: number
  /** How much taller the composer is than at rest, while it contains several lines. */
  composerGrowth: number
  /** Same as `composerGrowth`, as an animated value for the UI thread. */
  extraContentPadding?: SharedValue<number>
  /** From 0 (closed) to 1 (open). */
  keyboardProgress?: SharedValue<number>
  /** 1 while the keyboard is visible, even if only partly. Otherwise 0. */
  keyboardOpen?: SharedValue<number>
  /** 1 while the keyboard is opening or closing. Otherwise 0. */
  keyboardAnimating?: SharedValue<number>
  /**
   * False until the insets are final. Content that depends on them stays invisible until then, so that nothing jumps.
   */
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

/** Provides the current `composerGrowth` of `SessionLayout`, and reports its changes. */
export interface ObservableExtraComposerHeight {
  subscribe: (listener: () => void) => () => void
  current: () => number
}

const NO_EXTRA_HEIGHT: ObservableExtraComposerHeight = { subscribe: () => () => {}, current: () => 0 }

export const SessionLayoutContext = createContext<SessionLayout>(DEFAULT_LAYOUT)
export const ExtraComposerHeightContext = createContext<ObservableExtraComposerHeight>(NO_EXTRA_HEIGHT)

/** Returns the insets that most screens need. They don't change while the user types. */
export function useSessionInsets(): SessionLayout {
  return useContext(SessionLayoutContext)
}

/**
 * Returns the insets together with the composer's growth, so the caller renders again on every line that the user adds.
 */
export function useSessionLayout(): SessionLayout {
  const insets = useContext(SessionLayoutContext)
  const growth = useContext(ExtraComposerHeightContext)
  const composerGrowth = useSyncExternalStore(growth.subscribe, growth.current, growth.current)
  return useMemo(
    () => (composerGrowth === 0 ? insets : { ...insets, composerGrowth }),
    [insets, composerGrowth],
  )
}

/** For screens with the navigator's own header. */
export function SheetLayout({ top: navigatorHeaderHeight, children }: { top: number; children: ReactNode }) {
  const safe = useSafeAreaInsets()
  const bottomInset = computeBottomInset(safe.bottom)
  const headerEnd = Math.max(navigatorHeaderHeight, safe.top + HEADER_HEIGHT)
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
    <SessionLayoutContext value={layout}>
      <ExtraComposerHeightContext value={NO_EXTRA_HEIGHT}>{children}</ExtraComposerHeightContext>
    </SessionLayoutContext>
  )
}

/** Fades out a page at its bottom edge. */
export function PageBottomBlur() {
  const { bareBottom } = useSessionInsets()
  const { paper } = useColors()
  return <GradualBlur edge="bottom" height={bareBottom} color={paper} />
}

/**
 * Moves a view up so that the keyboard doesn't cover it. `distanceFromScreenBottom` is the view's distance from the
 * bottom of the screen while the keyboard is closed.
 */
export function useKeyboardLift(distanceFromScreenBottom: number) {
  const { height } = useKeyboardAnimation()
  return useAnimatedStyle(() => ({
    transform: [{ translateY: -Math.max(0, -height.get() - distanceFromScreenBottom) }],
  }))
}
