// The result of a label's layout: lines of text in different styles, with their widths.

/** A typeset formula, as either SVG or HTML markup. */
export interface MathBox {
  width: number
  height: number
  svg?: string
  html?: string
}

/** A part of a line that has a single style, or an icon or formula. */
export interface LabelRun {
  /** Empty for icons and formulas. */
  text: string
  /** Flags from `drawing/styleBits.ts`. */
  style: number
  width: number
  icon?: string
  math?: MathBox
}

/** The layout of a label. Several elements share it through a cache, so never modify it. */
export interface LabelBlock {
  readonly lines: readonly (readonly LabelRun[])[]
  readonly widths: readonly number[]
  readonly width: number
  readonly height: number
  /** Font size in pixels. */
  readonly size: number
  readonly lineHeight: number
  /** Heights of all lines. Only set if a formula makes a line higher than `lineHeight`. */
  readonly heights?: readonly number[]
}

export const hasMathRun = (line: readonly LabelRun[]) => line.some(({ math }) => math !== undefined)
