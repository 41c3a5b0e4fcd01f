// Calculates the position of a popover next to the control that opened it. All values are window coordinates.
import { space } from '@/ui/theme/theme'

export interface AnchorRect {
  x: number
  y: number
  width: number
  height: number
}

export type PopoverPlacement = 'top' | 'bottom' | 'left' | 'right'
export type PopoverAlign = 'start' | 'center' | 'end'

export interface PopoverPosition {
  left: number
  top: number
  placement: PopoverPlacement
  /**
   * Doesn't affect the coordinates of a card to the left or right of its anchor, which is centered
   * vertically instead.
   */
  align: PopoverAlign
  /**
   * The size of the safe area, not of the card. The coordinates assume that the card is drawn no
   * larger than this.
   */
  maxWidth: number
  maxHeight: number
  /** The offset at which the opening animation starts. */
  enterTranslateX: number
  enterTranslateY: number
}

export interface PopoverPositionOptions {
  anchor: AnchorRect
  popoverWidth: number
  popoverHeight: number
  viewportWidth: number
  viewportHeight: number
  insets?: Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>
  preferredPlacement?: PopoverPlacement | 'auto'
  align?: PopoverAlign | 'auto'
  offset?: number
  edgePadding?: number
}

export const POPOVER_DEFAULT_WIDTH = 232
export const POPOVER_HEIGHT_ESTIMATE = 200
/** The card starts this much closer to its anchor, and then slides into place. */
export const POPOVER_ENTER_SHIFT = 6

const OPPOSITE = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' } as const

/**
 * If `max` is below `min`, `min` wins. Rounding comes last, so that positions are whole numbers.
 */
const clamp = (value: number, min: number, max: number) =>
  Math.round(Math.min(Math.max(value, min), Math.max(min, max)))

/**
 * Cuts the card to the safe area, picks a side and an alignment, and then moves the resulting
 * corner back inside. For example, a card of 232 by 200 with an offset of 8, whose anchor of 40 by
 * 40 is at 180, 400 in a window of 390 by 844, goes below it: top 400 + 40 + 8 = 448, left 180 +
 * (40 - 232) / 2 = 84.
 */
export function computePopoverPosition(options: PopoverPositionOptions): PopoverPosition {
  const { anchor, viewportWidth, viewportHeight, insets = {}, preferredPlacement = 'auto' } = options
  const { offset = space.md, edgePadding = space.lg } = options
  const minX = (insets.left ?? 0) + edgePadding
  const minY = (insets.top ?? 0) + edgePadding
  // In a tiny window, the insets and the padding can take up more than there is. The far edge then
  // falls together with the near one, so that sizes become 0 and not negative.
  const maxX = Math.max(minX, viewportWidth - (insets.right ?? 0) - edgePadding)
  const maxY = Math.max(minY, viewportHeight - (insets.bottom ?? 0) - edgePadding)
  const width = Math.min(options.popoverWidth, maxX - minX)
  const height = Math.min(options.popoverHeight, maxY - minY)

  // A value is negative if the anchor is too close to that edge, or beyond it.
  const room: Record<PopoverPlacement, number> = {
    top: anchor.y - offset - minY,
    bottom: maxY - (anchor.y + anchor.height + offset),
    left: anchor.x - offset - minX,
    right: maxX - (anchor.x + anchor.width + offset),
  }
  const placement = choosePlacement(preferredPlacement, room, width, height)
  const align = chooseAlign(options.align ?? 'auto', anchor, viewportWidth)

  const alignedLeft = { start: 0, center: (anchor.width - width) / 2, end: anchor.width - width }[align]
  const corner = {
    top: [anchor.x + alignedLeft, anchor.y - offset - height],
    bottom: [anchor.x + alignedLeft, anchor.y + anchor.height + offset],
    left: [anchor.x - offset - width, anchor.y + (anchor.height - height) / 2],
    right: [anchor.x + anchor.width + offset, anchor.y + (anchor.height - height) / 2],
  }[placement] as [number, number]

  // Staying in the safe area matters more than staying clear of the anchor, so a card that fits on
  // neither side can cover it.
  return {
    left: clamp(corner[0], minX, maxX - width),
    top: clamp(corner[1], minY, maxY - height),
    placement,
    align,
    maxWidth: maxX - minX,
    maxHeight: maxY - minY,
    enterTranslateX: { left: POPOVER_ENTER_SHIFT, right: -POPOVER_ENTER_SHIFT, top: 0, bottom: 0 }[placement],
    enterTranslateY: { top: POPOVER_ENTER_SHIFT, bottom: -POPOVER_ENTER_SHIFT, left: 0, right: 0 }[placement],
  }
}

function choosePlacement(
  preferred: PopoverPlacement | 'auto',
  room: Record<PopoverPlacement, number>,
  width: number,
  height: number,
): PopoverPlacement {
  // Never picks left or right. Below wins whenever the card fits there, even if there is more room
  // above.
  if (preferred === 'auto') return room.bottom >= height || room.bottom >= room.top ? 'bottom' : 'top'
  const needed = preferred === 'top' || preferred === 'bottom' ? height : width
  const other = OPPOSITE[preferred]
  // Only the opposite side is considered, and it needs strictly more room. On a tie, the preferred
  // side stays.
  return room[preferred] < needed && room[other] > room[preferred] ? other : preferred
}

function chooseAlign(align: PopoverAlign | 'auto', anchor: AnchorRect, viewportWidth: number): PopoverAlign {
  if (align !== 'auto') return align
  // A window without a width counts as centered, which avoids a division by zero. In a width of
  // 390, a center at 100 gives 0.26 and `start`, and one at 300 gives 0.77 and `end`.
  const centerFraction = viewportWidth > 0 ? (anchor.x + anchor.width / 2) / viewportWidth : 0.5
  return centerFraction <= 0.33 ? 'start' : centerFraction >= 0.67 ? 'end' : 'center'
}
