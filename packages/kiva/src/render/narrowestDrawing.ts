// Fits a drawing into the caller's room by drawing it again.
import type { Drawing, RenderOptions } from '../contract/options.ts'

export interface NarrowLayoutOptions {
  /** From top to bottom, whatever the text asks for. */
  topDown: boolean
  /** Closer together. */
  compact: boolean
}

const DEFAULT_BREAKPOINT = 640

/** Ties keep the earlier drawing: it is nearer to what the text asks for. `canTurn` when the diagram runs sideways. */
export function narrowestDrawing(
  { maxWidth = 0, autoDirection, directionBreakpoint = 0 }: RenderOptions,
  canTurn: boolean,
  draw: (form: NarrowLayoutOptions) => Drawing,
  { mayCompact = true } = {},
): Drawing {
  const isTooWide = ({ width }: Drawing) => maxWidth > 0 && !(width <= maxWidth)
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
