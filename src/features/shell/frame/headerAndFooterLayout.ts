// Computes where a page's content starts and ends between the header, the composer and the tab bar. All lengths are in
// points. The "footer" is the tab bar. The "strip" is the notice that a page can show under its header (`below`).
import { sizes } from '@/ui/theme/theme'

export const HEADER_HEIGHT = 44
export const HEADER_GAP = 0
/**
 * Height of the space above the composer. `bottom` includes this space, so subtract it to place a view directly on the
 * composer's top edge.
 */
export const COMPOSER_FADE = 16
/** Native id of the chat composer's text input. */
export const COMPOSER_INPUT_ID = 'composer-input'

/** Height of the floating tab bar with the space below it. */
export const TAB_BAR_HEIGHT = sizes.floatingTabBar + 4

export const DEFAULT_HEADER_STRIP_HEIGHT = 22
const MIN_BOTTOM_INSET = 12

/** The parts of a screen's chrome (its header and composer) that affect the layout. */
export interface ScreenChromeLayoutInput {
  hasComposer: boolean
  hidesTabBar?: boolean
  /** Height of the strip under the header. Null if there is none. */
  belowHeight: number | null
  /** True if the strip is shown only for a short time. It doesn't move the content then. */
  belowPasses?: boolean
}

export interface HeaderAndFooterLayoutInput {
  safeTop: number
  safeBottom: number
  /** Null until the screen has registered its chrome. */
  chrome: ScreenChromeLayoutInput | null
  footerShown: boolean
  /** 0 until the tab bar has been measured. */
  measuredFooterHeight: number
  /** Height of the composer before it grows with the text. 0 until a composer has been measured. */
  restingComposerHeight: number
}

/** The numbers of a `SessionLayout`, and values that only the frame needs. */
export interface HeaderAndFooterLayout {
  bottomInset: number
  footerHeight: number
  /** Distance from the bottom of the screen to the bottom of the resting composer. */
  composerBase: number
  endsAboveFooter: boolean
  stripTop: number
  stripHeight: number
  /** Bottom edge of the header, including a strip that stays. */
  headerLine: number
  /** Height of the area at the top of the screen in which the header hides scrolled content completely. */
  opaqueHeaderHeight: number
  top: number
  pageTop: number
  bottom: number
  bareBottom: number
  dockBottom: number
  keyboardOffset: number
  settled: boolean
}

export function computeBottomInset(safeAreaBottom: number): number {
  return Math.max(safeAreaBottom, MIN_BOTTOM_INSET)
}

export function computeHeaderAndFooterLayout(input: HeaderAndFooterLayoutInput): HeaderAndFooterLayout {
  const { chrome, footerShown, restingComposerHeight } = input
  const bottomInset = computeBottomInset(input.safeBottom)
  const footerHeight = footerShown ? input.measuredFooterHeight || TAB_BAR_HEIGHT + bottomInset : 0
  const composerBase = footerShown ? footerHeight + 8 : bottomInset
  /**
   * True if the page ends above the tab bar, because it has registered no header or composer. Its insets must not
   * include the tab bar then.
   */
  const endsAboveFooter = footerShown && chrome === null
  const dockBottom = endsAboveFooter ? 0 : footerShown ? footerHeight : bottomInset

  const rowBottom = input.safeTop + HEADER_GAP + HEADER_HEIGHT
  const isTemporaryStrip = chrome?.belowPasses === true
  const stripTop = isTemporaryStrip ? rowBottom + 6 : rowBottom + 10
  const stripHeight = chrome?.belowHeight ?? DEFAULT_HEADER_STRIP_HEIGHT
  const hasStrip = chrome !== null && chrome.belowHeight !== null && !isTemporaryStrip
  const headerLine = hasStrip ? stripTop + stripHeight : rowBottom + 8

  const hasComposer = chrome?.hasComposer === true
  return {
    bottomInset,
    footerHeight,
    composerBase,
    endsAboveFooter,
    stripTop,
    stripHeight,
    headerLine,
    opaqueHeaderHeight: isTemporaryStrip ? stripTop + stripHeight : headerLine,
    top: headerLine + 36,
    pageTop: headerLine + 8,
    bottom: hasComposer
      ? restingComposerHeight + composerBase + COMPOSER_FADE
      : footerShown
        ? dockBottom + 16
        : bottomInset,
    bareBottom: dockBottom + 40,
    dockBottom,
    keyboardOffset: footerShown ? footerHeight : Math.max(0, bottomInset - 8),
    settled: chrome !== null && (!hasComposer || restingComposerHeight > 0),
  }
}

interface RestingHeightAndGrowth {
  resting: number
  growth: number
  /** The measured height has become the new resting height. */
  rebased: boolean
}

/** Divides the composer's height into its smallest height so far (`resting`) and its growth since. */
export function reconcileComposerHeight(
  resting: number | null,
  measuredHeight: number,
): RestingHeightAndGrowth {
  const height = Math.round(measuredHeight)
  if (height <= 0) return { resting: resting ?? 0, growth: 0, rebased: false }
  if (resting === null || height < resting) return { resting: height, growth: 0, rebased: true }
  return { resting, growth: height - resting, rebased: false }
}
