// Forces text into a given width, for drawings whose boxes can't grow with it.
import { notYet } from '../contract/notYet.ts'
import type { TextMeasurer } from '../contract/options.ts'
import type { LabelBlock } from './label.ts'

/** Breaks at white space where it can, inside words where it must. */
export const wrapTextByChars: (
  text: string,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style?: number,
) => LabelBlock = notYet('wrapTextByChars')

/** Wraps a finished label once more, character by character. The same label when it fits. */
export const rewrapLabel: (block: LabelBlock, measurer: TextMeasurer, maxWidth: number) => LabelBlock =
  notYet('rewrapLabel')

/** Markup shows as text, and words that alone are too wide are cut. */
export const layoutWrappedLabel: (
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style?: number,
) => LabelBlock = notYet('layoutWrappedLabel')

/** Makes a line smaller, down to `minSize`, and then shorter. Nothing when not even that fits. */
export const fitTextToWidth: (
  text: string,
  maxWidth: number,
  size: number,
  minSize: number,
  measurer: TextMeasurer,
  style?: number,
) => { text: string; size: number; width: number } | undefined = notYet('fitTextToWidth')
