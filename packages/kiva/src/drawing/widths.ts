// Text widths without a font, and how wide labels may grow.
import { notYet } from '../contract/notYet.ts'
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'

/** The same widths on every platform. Phones always use it; tests should too. */
export const fallbackMeasurer: TextMeasurer = { width: notYet('fallbackMeasurer.width') }

/** How wide a label may be before it wraps. */
export const contentWidthBudget: (options: RenderOptions) => number = notYet('contentWidthBudget')

/** `preferred`, less when `maxWidth` asks for it, but never below `floor`. `margin` is 0 when absent. */
export const clampWidthToMax: (
  options: RenderOptions,
  preferred: number,
  floor: number,
  margin?: number,
) => number = notYet('clampWidthToMax')
