// Writes laid-out labels as SVG.
import { notYet } from '../contract/notYet.ts'
import type { IconResolver } from '../contract/options.ts'
import type { LabelBlock } from './label.ts'

/** Centred on a point. `attrs` begins with a space. */
export const writeLabelText: (
  block: LabelBlock,
  cx: number,
  cy: number,
  attrs: string,
  icons?: IconResolver,
) => string = notYet('writeLabelText')

/** Set from a left edge and a top. */
export const writeTextBlock: (block: LabelBlock, x: number, top: number, attrs: string) => string =
  notYet('writeTextBlock')
