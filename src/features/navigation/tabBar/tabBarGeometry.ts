// Sizes and positions of the tab bar, its slots and its menu, in points. x is measured from the bar's left edge, y from
// its top. Some of these functions run on the UI thread.
import { TAB_BAR_HEIGHT } from '@/features/shell/frame/headerAndFooterLayout'
import { sizes } from '@/ui/theme/theme'

export const FLOATING_TAB_BAR_HEIGHT = sizes.floatingTabBar
/** Space between the bar and the bottom of its area. */
export const TAB_BAR_BOTTOM_MARGIN = TAB_BAR_HEIGHT - FLOATING_TAB_BAR_HEIGHT
/** Height of the capsule, the highlight behind the selected tab. */
export const CAPSULE = 54
/** How much wider and taller than the capsule the lens is when it is fully lifted. */
export const LENS_GROW = 20
export const LENS_GROW_HEIGHT = FLOATING_TAB_BAR_HEIGHT - CAPSULE

/** `ROW` is the height of a menu row. `PAD` is the menu's padding above the first and below the last row. */
export const ROW = sizes.row
export const PAD = 8
/** Minimum height of a menu row. In smaller rows, the labels would touch each other. */
const MIN_ROW_HEIGHT = 28

const SIDE_MARGIN = 12
const MAX_BAR_WIDTH = 480
const INNER_PADDING = 4
const MIN_SLOT_WIDTH = 76
const MAX_SLOT_WIDTH = 94

export interface BarGeometry {
  width: number
  /** Width of a tab's slot, and of the capsule (the highlight behind the selected tab). */
  slot: number
  /** Distance between the centers of adjacent slots. */
  spacing: number
  centers: number[]
  /** Distance from the left edge of the bar's area to the bar. */
  left: number
}

export function barGeometry(availableWidth: number, tabSlotCount: number): BarGeometry {
  const width = Math.min(availableWidth - 2 * SIDE_MARGIN, MAX_BAR_WIDTH)
  const inner = width - 2 * INNER_PADDING
  const slot = Math.max(MIN_SLOT_WIDTH, Math.min(MAX_SLOT_WIDTH, inner - MIN_SLOT_WIDTH * (tabSlotCount - 1)))
  const spacing = tabSlotCount > 1 ? (inner - slot) / (tabSlotCount - 1) : 0
  const centers = Array.from({ length: tabSlotCount }, (_, i) => INNER_PADDING + slot / 2 + i * spacing)
  return { width, slot, spacing, centers, left: (availableWidth - width) / 2 }
}

/**
 * Returns a smaller row height if there is little space, as in landscape. All rows have to be visible, because the user
 * can choose one by sliding a finger over them.
 */
export function fitMenuRowHeight(rowCount: number, availableHeight: number): number {
  return Math.min(ROW, Math.max(MIN_ROW_HEIGHT, Math.floor((availableHeight - 2 * PAD) / rowCount)))
}

export function computeMenuHeight(rowCount: number, rowHeight: number = ROW): number {
  return Math.max(FLOATING_TAB_BAR_HEIGHT, rowHeight * rowCount + 2 * PAD)
}

/** Returns the index of the slot whose center is nearest to `x`. If two are equally near, returns the lower index. */
export function findNearestTabSlot(x: number, slotCenters: readonly number[]): number {
  'worklet'
  let nearest = 0
  for (let i = 1; i < slotCenters.length; i++)
    if (Math.abs(slotCenters[i]! - x) < Math.abs(slotCenters[nearest]! - x)) nearest = i
  return nearest
}

export function smoothstep(from: number, to: number, value: number): number {
  'worklet'
  const t = Math.min(1, Math.max(0, (value - from) / (to - from)))
  return t * t * (3 - 2 * t)
}
