// Checks what a window has room for: whether it has little height, as on a phone in landscape or above a browser's
// keyboard, and whether elements fit next to each other.
import { useWindowDimensions } from 'react-native'
import { useIsWindowResizedByKeyboard } from '@/platform/keyboard'
import { MAX_FONT_SCALE } from './theme/theme'

interface WindowSize {
  width: number
  height: number
}

const SHORT_WINDOW_HEIGHT = 480

/** True for phones in landscape, for example. A chat then needs all the height that it can get. */
export const useIsShortWindow = (): boolean => useWindowDimensions().height < SHORT_WINDOW_HEIGHT

const MIN_HEIGHT_WITH_TAB_BAR = 600

/**
 * True if the window has no room for both the tab bar and a question. The tab bar is then hidden while there is a
 * question.
 */
export function useIsWindowTooShortForTabBar(coveredHeight = 0): boolean {
  const { height, fontScale } = useWindowDimensions()
  return height - coveredHeight < MIN_HEIGHT_WITH_TAB_BAR * Math.min(fontScale, MAX_FONT_SCALE)
}

const MIN_LANDSCAPE_WIDTH = 560

/**
 * Whether to place controls next to an image. Below it, they would leave too little height for the image. An upright
 * phone doesn't count, even if its keyboard takes up most of the height.
 */
export const isLandscape = ({ width, height }: WindowSize): boolean =>
  width > height && width >= MIN_LANDSCAPE_WIDTH

/**
 * True for a phone in landscape. An upright phone doesn't count, even if its browser window has just as little height
 * while the keyboard is open.
 */
export function useIsLandscapePhone(): boolean {
  const window = useWindowDimensions()
  const isUprightAboveKeyboard = useIsWindowResizedByKeyboard() && !isLandscape(window)
  return useIsShortWindow() && !isUprightAboveKeyboard
}
