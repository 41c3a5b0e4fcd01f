// What a window has room for: whether it is low, as a phone's that lies on its side or a browser's above the keyboard,
// and whether things stand beside each other in it.
import { useWindowDimensions } from 'react-native'
import { useKeyboardResizesWindow } from '@/platform/keyboard'
import { MAX_FONT_SCALE } from './theme/theme'

interface WindowSize {
  width: number
  height: number
}

const COMPACT_HEIGHT = 480

/** There a conversation needs every line that its surroundings can spare. */
export const useIsShortWindow = (): boolean => useWindowDimensions().height < COMPACT_HEIGHT

const MIN_HEIGHT_WITH_TAB_BAR = 600

/** There the tab bar and a question don't fit beside each other: the question is what the user came for. */
export function useIsWindowTooShortForTabBar(coveredHeight = 0): boolean {
  const { height, fontScale } = useWindowDimensions()
  return height - coveredHeight < MIN_HEIGHT_WITH_TAB_BAR * Math.min(fontScale, MAX_FONT_SCALE)
}

const MIN_LANDSCAPE_WIDTH = 560

/**
 * There controls stand beside a picture: below it they would leave it no height. A phone that is held upright is
 * narrower, also when a keyboard takes most of its height.
 */
export const isLandscape = ({ width, height }: WindowSize): boolean =>
  width > height && width >= MIN_LANDSCAPE_WIDTH

/** Above a browser's keyboard an upright phone is low, too. */
export function useIsLandscapePhone(): boolean {
  const window = useWindowDimensions()
  const isUprightAboveKeyboard = useKeyboardResizesWindow() && !isLandscape(window)
  return useIsShortWindow() && !isUprightAboveKeyboard
}
