// Colours that diagrams name, and those the drawing brings itself.
import { notYet } from '../contract/notYet.ts'

/** The colour of a slot, as a variable that the page may set. Slots repeat after eight. */
export const seriesColor: (slot: number) => string = notYet('seriesColor')

/** A hex colour, a named one, "transparent" or "currentcolor". */
export const isColorKeyword: (text: string) => boolean = notYet('isColorKeyword')

/** From 0 to 1, or NaN. */
export const parseAlpha: (text: string) => number = notYet('parseAlpha')

/** Relative luminance and alpha, each from 0 to 1. Nothing for a text that isn't a colour. */
export const parseColor: (text: string) => [luminance: number, alpha: number] | undefined =
  notYet('parseColor')

/** The colour, trimmed, when it is safe to write into a style. */
export const sanitizeCssColor: (value: unknown) => string | undefined = notYet('sanitizeCssColor')

/** Of an sRGB colour whose channels run from 0 to 1. */
export const relativeLuminance: (red: number, green: number, blue: number) => number =
  notYet('relativeLuminance')
