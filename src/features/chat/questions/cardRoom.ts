// How a card of consent is laid out in its window.
import { useWindowDimensions } from 'react-native'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { useKeyboardHeight } from '@/platform/keyboard'
import { MAX_FONT_SCALE, space } from '@/ui/theme/theme'
import { useIsLow, useIsShort } from '@/ui/windowShape'
import type { TargetRoom } from './approval'

export interface CardRoom {
  /** The question and its answers stand side by side, as on a turned phone. */
  isFlat: boolean
  /** The card scrolls as a whole: no part of it has room for that by itself. */
  isShort: boolean
  target: TargetRoom
}

const FLAT_WIDTH = 460
const ROWS = 3
/** Of a monospaced character. */
const COLUMN = 7.9
/** Between the window's edges and the command: the card's margins, its own and those of the block inside. */
const AROUND = 6 * space.lg

export function useCardRoom(): CardRoom {
  const width = useContentWidth()
  const { fontScale } = useWindowDimensions()
  const isFlat = useIsLow() && width >= FLAT_WIDTH
  const line = isFlat ? (width - space.xl) / 2 - AROUND / 2 - space.lg : width - AROUND
  const column = COLUMN * Math.min(fontScale, MAX_FONT_SCALE)
  return {
    isFlat,
    isShort: useIsShort(useKeyboardHeight()),
    target: { rows: ROWS, columns: Math.max(12, Math.floor(line / column)) },
  }
}
