// How a run of text is set: small flags that every laid-out label carries and the text measurer understands.
import { notYet } from '../contract/notYet.ts'
import type { LabelBlock } from '../text/label.ts'

export const BOLD = 1
export const ITALIC = 2
export const MONOSPACE = 4
export const SUBSCRIPT = 8
export const SUPERSCRIPT = 16
export const UNDERLINE = 32

/** The SVG attributes for these bits, each with a space before it. */
export const fontAttrs: (bits: number) => string = notYet('fontAttrs')

/** Adds bold, italic and monospace where `attrs` doesn't set them itself. */
export const addFontAttrs: (attrs: string, bits: number) => string = notYet('addFontAttrs')

/** Bold, italic and monospace as far as all text of the label shares them. */
export const commonStyleBits: (block: LabelBlock) => number = notYet('commonStyleBits')

/** The declarations of size and families in the root's style. Families that could carry more are replaced. */
export const rootFontStyle: (size: number, family?: string, mono?: string) => string = notYet('rootFontStyle')
