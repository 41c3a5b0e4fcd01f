// Makes a label of text: its markup, its lines and their widths.
import { notYet } from '../contract/notYet.ts'
import type { TextMeasurer } from '../contract/options.ts'
import type { LabelBlock } from './label.ts'

/** Lines wider than `maxWidth` wrap; pass 4000 for none. `style` is what the whole label is set in, 0 when absent. */
export const layoutLabel: (
  text: string | undefined,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style?: number,
) => LabelBlock = notYet('layoutLabel')

/** Bold, without markdown and formulas, as titles are. */
export const layoutBoldLabel: (
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
) => LabelBlock = notYet('layoutBoldLabel')

/** Markup shows as text; only line breaks are read. */
export const layoutLiteralLabel: (
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style?: number,
) => LabelBlock = notYet('layoutLiteralLabel')

/** One line of a label as a label of its own. */
export const sliceLabelLine: (block: LabelBlock, line: number) => LabelBlock = notYet('sliceLabelLine')

/** The vertical centre of a line, from the label's top. */
export const lineCenterY: (block: LabelBlock, line: number) => number = notYet('lineCenterY')

/** Removes the indentation that all lines share. */
export const dedentText: (text: string) => string = notYet('dedentText')
