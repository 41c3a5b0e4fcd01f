// Position and size of the quick-jump panel, and which of its rows is under the finger. Some of these functions run on
// the UI thread.
import { sizes, space } from '@/ui/theme/theme'

export const QUICK_JUMP_WIDTH = 252
export const QUICK_JUMP_ROW_HEIGHT = sizes.row
/** Padding above the first row and below the last one. */
export const QUICK_JUMP_PADDING_Y = space.sm
export const QUICK_JUMP_DIVIDER_HEIGHT = 13
/** Gap between the panel and the tab bar. */
export const QUICK_JUMP_GAP = 8

const MIN_WIDTH = 160
/** How far a finger may leave the panel at the sides and still select a row. */
const TOUCH_SLOP = 24

export function computeQuickJumpHorizontalPosition(
  tabCenter: number,
  availableWidth: number,
  maxWidth = QUICK_JUMP_WIDTH,
  margin = 12,
): { left: number; width: number } {
  const width = Math.min(maxWidth, Math.max(MIN_WIDTH, availableWidth - 2 * margin))
  const maxLeft = Math.max(margin, availableWidth - margin - width)
  return { left: Math.min(maxLeft, Math.max(margin, Math.round(tabCenter - width / 2))), width }
}

export function estimateQuickJumpHeight(itemCount: number): number {
  const rowCount = Math.max(1, itemCount) + 1
  return 2 * QUICK_JUMP_PADDING_Y + rowCount * QUICK_JUMP_ROW_HEIGHT + QUICK_JUMP_DIVIDER_HEIGHT
}

/** Horizontal positions are measured from the left edge of the tab bar's area. */
interface PointerOverPanel {
  pointerWindowX: number
  /** Vertical distance from the top of the tab bar's area to the finger. Negative above the area. */
  pointerLocalY: number
  popoverLeft: number
  popoverWidth: number
  popoverHeight: number
  gap: number
  itemCount: number
}

/**
 * Returns the index of the row under the finger, or -1 for none. For the row that creates a new item, returns
 * `itemCount`.
 */
export function quickJumpHighlightIndex(pointer: PointerOverPanel): number {
  'worklet'
  const { pointerWindowX: x, popoverLeft: left, itemCount } = pointer
  if (x < left - TOUCH_SLOP || x > left + pointer.popoverWidth + TOUCH_SLOP) return -1
  const y = pointer.pointerLocalY + pointer.gap + pointer.popoverHeight - QUICK_JUMP_PADDING_Y
  if (y < 0) return -1
  const rowsEnd = QUICK_JUMP_ROW_HEIGHT * Math.max(1, itemCount)
  if (y > rowsEnd) {
    const offsetInCreateRow = y - rowsEnd - QUICK_JUMP_DIVIDER_HEIGHT
    return offsetInCreateRow >= 0 && offsetInCreateRow <= QUICK_JUMP_ROW_HEIGHT + QUICK_JUMP_PADDING_Y
      ? itemCount
      : -1
  }
  const row = Math.floor(y / QUICK_JUMP_ROW_HEIGHT)
  return row < itemCount ? row : -1
}
