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
): Drawing {
  const first = draw(size, false)
  if (!(maxWidth > 0) || first.width <= maxWidth) return first
  let now = size
  let drawing = draw(now, true)
  for (let round = 0; round < MOST_ROUNDS && drawing.width > maxWidth && now > least; round++) {
    now = Math.max(least, now - (drawing.width - maxWidth))
    drawing = draw(now, true)
  }
  return drawing
}
