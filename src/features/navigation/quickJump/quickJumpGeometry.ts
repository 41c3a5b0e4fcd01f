// Where the quick-jump panel lies, and which of its rows is under a finger. Also runs on the display's frame clock.
import { sizes, space } from '@/ui/theme/theme'

export const QUICK_JUMP_WIDTH = 252
export const QUICK_JUMP_ROW_HEIGHT = sizes.row
/** Above the first row and below the last one. */
export const QUICK_JUMP_PADDING_Y = space.sm
export const QUICK_JUMP_DIVIDER_HEIGHT = 13
/** Between the panel and the tab bar. */
export const QUICK_JUMP_GAP = 8

const MIN_WIDTH = 160
/** A finger may stray so far beside the panel. */
const TOUCH_SLOP = 24

export function computeQuickJumpHorizontalPosition(
  tabCenter: number,
  windowWidth: number,
  maxWidth = QUICK_JUMP_WIDTH,
  margin = 12,
): { left: number; width: number } {
  const width = Math.min(maxWidth, Math.max(MIN_WIDTH, windowWidth - 2 * margin))
  const maxLeft = Math.max(margin, windowWidth - margin - width)
  return { left: Math.min(maxLeft, Math.max(margin, Math.round(tabCenter - width / 2))), width }
}

export function estimateQuickJumpHeight(rows: number): number {
  const lines = Math.max(1, rows) + 1
  return 2 * QUICK_JUMP_PADDING_Y + lines * QUICK_JUMP_ROW_HEIGHT + QUICK_JUMP_DIVIDER_HEIGHT
}

interface PointerOverPanel {
  pointerWindowX: number
  /** Below the top of the tab bar's area. */
  pointerLocalY: number
  popoverLeft: number
  popoverWidth: number
  popoverHeight: number
  gap: number
  itemCount: number
}

/** `itemCount` for the last row, which creates something; -1 for none. */
export function quickJumpHighlightIndex(pointer: PointerOverPanel): number {
  'worklet'
  const { pointerWindowX: x, popoverLeft: left, itemCount } = pointer
  if (x < left - TOUCH_SLOP || x > left + pointer.popoverWidth + TOUCH_SLOP) return -1
  const y = pointer.pointerLocalY + pointer.gap + pointer.popoverHeight - QUICK_JUMP_PADDING_Y
  if (y < 0) return -1
  const rowsEnd = QUICK_JUMP_ROW_HEIGHT * Math.max(1, itemCount)
  if (y > rowsEnd) {
    const below = y - rowsEnd - QUICK_JUMP_DIVIDER_HEIGHT
    return below >= 0 && below <= QUICK_JUMP_ROW_HEIGHT + QUICK_JUMP_PADDING_Y ? itemCount : -1
  }
  const row = Math.floor(y / QUICK_JUMP_ROW_HEIGHT)
  return row < itemCount ? row : -1
}
