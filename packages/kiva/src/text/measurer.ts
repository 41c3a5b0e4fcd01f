// Measures text with the host's canvas, or with built-in widths where there is none.
import { notYet } from '../contract/notYet.ts'
import type { TextMeasurer } from '../contract/options.ts'

/** One for each pair of families, kept until `forgetTextWidths`. */
export const createTextMeasurer: (fontFamily?: string, fontFamilyMono?: string) => TextMeasurer =
  notYet('createTextMeasurer')

/** For a page whose fonts have changed: the next layout measures afresh. */
export const forgetTextWidths: () => void = notYet('forgetTextWidths')
