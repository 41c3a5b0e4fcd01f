// Lays out the texts of a sequence diagram. Columns usually move apart for their texts. The titles of blocks always
// wrap. All other texts only wrap in compact drawings, or if the diagram requests it.
import type { TextMeasurer } from '../../../contract/options.ts'
import { rewrapLabel } from '../../../text/fitTextToWidth.ts'
import { layoutLabel } from '../../../text/layoutLabel.ts'
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import type { SequenceMessage } from '../sequenceModelTypes.ts'
import type { SequenceDiagramSettings } from './sequenceDiagramSettings.ts'

/** Words are only split if they are wider than this, even if the line is narrower. */
const MIN_WORD_SPLIT_WIDTH = 120

/** Splits words that are wider than a line. */
export function splitWideWords(label: LabelBlock, measurer: TextMeasurer, maxWidth: number): LabelBlock {
  return rewrapLabel(label, measurer, Math.max(MIN_WORD_SPLIT_WIDTH, maxWidth))
}

export function layoutText(
  settings: SequenceDiagramSettings,
  text: string | undefined,
  fontSize: number,
  wrap: boolean,
  maxWidth?: number,
): LabelBlock {
  return layoutWrappableText(settings, settings.measurer, text, fontSize, wrap, maxWidth)
}

/** Lays out the label of an arrow. Notes and titles use `layoutText`, because they never have a monospace font. */
export function layoutArrowLabel(
  settings: SequenceDiagramSettings,
  { message, wrap }: SequenceMessage,
  maxWidth?: number,
): LabelBlock {
  const { messageMeasurer, textSize } = settings
  return layoutWrappableText(settings, messageMeasurer, message as string, textSize, wrap, maxWidth)
}

function layoutWrappableText(
  { compact, wrapWidth }: SequenceDiagramSettings,
  measurer: TextMeasurer,
  text: string | undefined,
  fontSize: number,
  wrap: boolean,
  maxWidth = wrapWidth,
): LabelBlock {
  const limit = compact || wrap ? maxWidth : Number.POSITIVE_INFINITY
  const label = layoutLabel(text, false, measurer, fontSize, limit)
  return compact ? splitWideWords(label, measurer, maxWidth) : label
}

/** Uses only the line breaks that the text itself contains. */
export function layoutUnwrappedArrowLabel(
  { messageMeasurer, textSize }: SequenceDiagramSettings,
  { message }: SequenceMessage,
): LabelBlock {
  return layoutLabel(message as string, false, messageMeasurer, textSize, Number.POSITIVE_INFINITY)
}
