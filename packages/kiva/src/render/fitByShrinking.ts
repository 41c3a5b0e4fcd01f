// Fits a chart into the caller's room by drawing it again, smaller each time.
import type { Drawing, RenderOptions } from '../contract/options.ts'

const MOST_ROUNDS = 3

/**
 * `size` is what the chart's width follows, and it never goes below `least`. Where the first drawing is too wide, a
 * compact one comes first. The last drawing is returned, even when it is still too wide.
 */
export function fitByShrinking(
  { maxWidth = 0 }: RenderOptions,
  size: number,
  least: number,
  draw: (size: number, compact: boolean) => Drawing,
  { mayCompact = true } = {},
): Drawing {
  let drawing = draw(size, false)
  if (!(maxWidth > 0) || drawing.width <= maxWidth) return drawing
  if (mayCompact) drawing = draw(size, true)
  let now = size
  for (let round = 0; round < MOST_ROUNDS && drawing.width > maxWidth && now > least; round++) {
    now = Math.max(least, now - (drawing.width - maxWidth))
    drawing = draw(now, mayCompact)
  }
  return drawing
}
