// Where the bar, its slots and its menu lie. Lengths are points; x is measured from the bar's left edge, y from its
// top. Also runs on the display's frame clock.
import { TAB_BAR_HEIGHT } from '@/features/shell/frame/layoutRules'
import { sizes } from '@/ui/theme/theme'

export const BAR = sizes.floatingTabBar
/** The bar ends so far above the bottom of its area. */
export const BAR_MARGIN = TAB_BAR_HEIGHT - BAR
export const CAPSULE = 54
export const LENS_GROW = 20
export const LENS_GROW_HEIGHT = BAR - CAPSULE

/** A row of the menu, and the room above the first and below the last one. */
export const ROW = sizes.row
export const PAD = 8
/** Lower than this, its words would touch. */
const LEAST_ROW = 28

const SIDE = 12
const WIDEST = 480
const INSIDE = 4
const LEAST_SLOT = 76
const WIDEST_SLOT = 94

export interface BarGeometry {
  width: number
  /** The width of a slot, of the capsule, and of the lens before it is lifted. */
  slot: number
  /** From centre to centre. */
  spacing: number
  centers: number[]
  /** Of the bar within its area. */
  left: number
}

export function barGeometry(room: number, slots: number): BarGeometry {
  const width = Math.min(room - 2 * SIDE, WIDEST)
  const inner = width - 2 * INSIDE
  const slot = Math.max(LEAST_SLOT, Math.min(WIDEST_SLOT, inner - LEAST_SLOT * (slots - 1)))
  const spacing = slots > 1 ? (inner - slot) / (slots - 1) : 0
  const centers = Array.from({ length: slots }, (_, i) => INSIDE + slot / 2 + i * spacing)
  return { width, slot, spacing, centers, left: (room - width) / 2 }
}

/** On a turned phone the menu's rows are lower: all of them have to be in sight, for a finger that slides over them. */
export function menuRowHeight(rows: number, room: number): number {
  return Math.min(ROW, Math.max(LEAST_ROW, Math.floor((room - 2 * PAD) / rows)))
}

export function menuHeight(rows: number, row: number = ROW): number {
  return Math.max(BAR, row * rows + 2 * PAD)
}

/** The lower one of two that are as near. */
export function nearestSlot(x: number, centers: readonly number[]): number {
  'worklet'
  let nearest = 0
  for (let i = 1; i < centers.length; i++)
    if (Math.abs(centers[i]! - x) < Math.abs(centers[nearest]! - x)) nearest = i
  return nearest
}

export function smoothstep(from: number, to: number, at: number): number {
  'worklet'
  const t = Math.min(1, Math.max(0, (at - from) / (to - from)))
  return t * t * (3 - 2 * t)
}
