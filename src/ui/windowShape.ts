// What a window has room for: whether it is low, as a phone's that lies on its side or a browser's above the keyboard,
// and whether things stand beside each other in it.
import { useWindowDimensions } from 'react-native'
import { useKeyboardTakesRoom } from '@/platform/keyboard'
import { MAX_FONT_SCALE } from './theme/theme'

interface Size {
  width: number
  height: number
}

const LOW = 480

/** There a conversation needs every line that its surroundings can spare. */
export const useIsLow = (): boolean => useWindowDimensions().height < LOW

const SHORT = 600

/** There the tab bar and a question don't fit beside each other: the question is what the user came for. */
export function useIsShort(covered = 0): boolean {
  const { height, fontScale } = useWindowDimensions()
  return height - covered < SHORT * Math.min(fontScale, MAX_FONT_SCALE)
}

const LANDSCAPE = 560

/**
 * There controls stand beside a picture: below it they would leave it no height. A phone that is held upright is
 * narrower, also when a keyboard takes most of its height.
 */
export const isLandscape = ({ width, height }: Size): boolean => width > height && width >= LANDSCAPE

/** Above a browser's keyboard an upright phone is low, too. */
export function useIsTurned(): boolean {
  const window = useWindowDimensions()
  const isUpright = useKeyboardTakesRoom() && !isLandscape(window)
  return useIsLow() && !isUpright
}
