// How a card of consent is laid out in its window.
import { useWindowDimensions } from 'react-native'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { useKeyboardHeight } from '@/platform/keyboard'
import { MAX_FONT_SCALE, space } from '@/ui/theme/theme'
import { useIsShortWindow, useIsWindowTooShortForTabBar } from '@/ui/windowShape'
import type { ApprovalTextLimits } from './approval'

export interface QuestionCardLayout {
  /** The question and its answers stand side by side, as on a turned phone. */
  isSideBySide: boolean
  /** The card scrolls as a whole: no part of it has room for that by itself. */
  shouldScrollCard: boolean
  targetSize: ApprovalTextLimits
}

const MIN_SIDE_BY_SIDE_WIDTH = 460
const TARGET_ROWS = 3
/** Of a monospaced character. */
const CHARACTER_WIDTH = 7.9
/** Between the window's edges and the command: the card's margins, its own and those of the block inside. */
const HORIZONTAL_MARGINS = 6 * space.lg

export function useCardLayout(): QuestionCardLayout {
  const width = useContentWidth()
  const { fontScale } = useWindowDimensions()
  const isSideBySide = useIsShortWindow() && width >= MIN_SIDE_BY_SIDE_WIDTH
  const rowWidth = isSideBySide
    ? (width - space.xl) / 2 - HORIZONTAL_MARGINS / 2 - space.lg
    : width - HORIZONTAL_MARGINS
  const characterWidth = CHARACTER_WIDTH * Math.min(fontScale, MAX_FONT_SCALE)
  return {
    isSideBySide,
    shouldScrollCard: useIsWindowTooShortForTabBar(useKeyboardHeight()),
    targetSize: { rows: TARGET_ROWS, columns: Math.max(12, Math.floor(rowWidth / characterWidth)) },
  }
}
