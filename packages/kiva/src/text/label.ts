// A label after layout: lines of styled runs with their widths.

export interface MathBox {
  width: number
  height: number
  svg?: string
  html?: string
}

export interface LabelRun {
  /** Empty for icons and formulas. */
  text: string
  /** Bits of `drawing/styleBits.ts`. */
  style: number
  width: number
  icon?: string
  math?: MathBox
}

/** Shared and cached, so nobody may change one. */
export interface LabelBlock {
  readonly lines: readonly (readonly LabelRun[])[]
  readonly widths: readonly number[]
  readonly width: number
  readonly height: number
  readonly size: number
  readonly lineHeight: number
  /** Only when a formula makes a line higher than `lineHeight`. */
  readonly heights?: readonly number[]
}

export const hasMathRun = (line: readonly LabelRun[]) => line.some(({ math }) => math !== undefined)
