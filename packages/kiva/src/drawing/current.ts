// What holds during one render: the palette, the caller's formulas and the caller's icons. Each is set for the
// length of a step and restored after it, also when the step fails.
import { notYet } from '../contract/notYet.ts'
import type { IconResolver, MathRenderer } from '../contract/options.ts'

export interface SeriesPalette {
  /** Declarations for the root's style, escaped. */
  style: string
  /** The ink for text on each slot that has a colour. */
  inks: readonly (string | undefined)[]
}

export const withSeriesPalette: <T>(palette: SeriesPalette, step: () => T) => T = notYet('withSeriesPalette')
export const currentPaletteStyle: () => string = notYet('currentPaletteStyle')
/** A fill attribute with the ink for text on that slot, or nothing. */
export const seriesInkAttr: (slot: number) => string = notYet('seriesInkAttr')

export const withMathRenderer: <T>(math: MathRenderer | undefined, step: () => T) => T =
  notYet('withMathRenderer')
export const mathEnabled: () => boolean = notYet('mathEnabled')
/** Titles and bold labels are laid out this way. */
export const withoutMath: <T>(step: () => T) => T = notYet('withoutMath')

export const withIconResolver: <T>(icons: IconResolver | undefined, step: () => T) => T =
  notYet('withIconResolver')
/** The icon's markup, asked for once a render; empty when there is none. */
export const resolveIcon: (name: string) => string = notYet('resolveIcon')
