// Fits a drawing into the available width by drawing it again, more compactly or from top to bottom.
import type { RenderOptions, SvgDrawing } from '../contract/options.ts'

export interface LayoutVariant {
  /** Draws from top to bottom, even if the diagram's text asks for another direction. */
  topDown: boolean
  /** Draws everything closer together. */
  compact: boolean
}

const DEFAULT_BREAKPOINT = 640

/**
 * Draws the diagram as written if it fits into `maxWidth`. Otherwise, also tries other forms, and returns the narrowest
 * drawing. `canTurn` is true for diagrams that run sideways.
 */
export function narrowestDrawing(
  { maxWidth = 0, autoDirection, directionBreakpoint = 0 }: RenderOptions,
  canTurn: boolean,
  draw: (variant: LayoutVariant) => SvgDrawing,
  { mayCompact = true } = {},
): SvgDrawing {
  const isTooWide = ({ width }: SvgDrawing) => maxWidth > 0 && !(width <= maxWidth)
  const attempt = (topDown: boolean) => {
    const first = draw({ topDown, compact: false })
    if (!mayCompact || !isTooWide(first)) return first
    const compact = draw({ topDown, compact: true })
    return compact.width < first.width ? compact : first
  }
  const asWritten = attempt(false)
  const breakpoint = directionBreakpoint > 0 ? directionBreakpoint : DEFAULT_BREAKPOINT
  if (!canTurn || autoDirection === false || !isTooWide(asWritten) || maxWidth >= breakpoint) return asWritten
  const turned = attempt(true)
  return turned.width < asWritten.width ? turned : asWritten
}
