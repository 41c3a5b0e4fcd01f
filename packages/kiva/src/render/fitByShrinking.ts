// Fits a chart into the available width by drawing it again, smaller each time.
import type { RenderOptions, SvgDrawing } from '../contract/options.ts'

const MAX_ROUNDS = 3

/**
 * Draws a chart with this `size`, which is usually its width in pixels. If the drawing is too wide, tries a compact
 * version, and then smaller sizes down to `minSize`. Returns the last drawing, even if it is still too wide.
 */
export function fitByShrinking(
  { maxWidth = 0 }: RenderOptions,
  size: number,
  minSize: number,
  draw: (size: number, compact: boolean) => SvgDrawing,
  { mayCompact = true } = {},
): SvgDrawing {
  let drawing = draw(size, false)
  if (!(maxWidth > 0) || drawing.width <= maxWidth) return drawing
  if (mayCompact) drawing = draw(size, true)
  let currentSize = size
  for (let round = 0; round < MAX_ROUNDS && drawing.width > maxWidth && currentSize > minSize; round++) {
    currentSize = Math.max(minSize, currentSize - (drawing.width - maxWidth))
    drawing = draw(currentSize, mayCompact)
  }
  return drawing
}
