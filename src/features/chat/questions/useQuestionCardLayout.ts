// Decides how the cards for approvals and questions are laid out in the window.
import { useWindowDimensions } from 'react-native'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import { useKeyboardHeight } from '@/platform/keyboard'
import { MAX_FONT_SCALE, space } from '@/ui/theme/theme'
import { useIsShortWindow, useIsWindowTooShortForTabBar } from '@/ui/windowShape'
import type { ApprovalTextLimits } from './approvalRequest'

export interface QuestionCardLayout {
  /** The answers are next to the question instead of below it, as on a phone in landscape. */
  isSideBySide: boolean
  /** Whether the entire card scrolls, because the window is too short for its parts to scroll separately. */
  shouldScrollCard: boolean
  targetSize: ApprovalTextLimits
}

const MIN_SIDE_BY_SIDE_WIDTH = 460
const TARGET_ROWS = 3
/** Width of a monospaced character. */
const CHARACTER_WIDTH = 7.9
/**
 * Total horizontal space around the command: the margins and padding of the card, and the padding of the block inside.
 */
const HORIZONTAL_MARGINS = 6 * space.lg

export function useQuestionCardLayout(): QuestionCardLayout {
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
