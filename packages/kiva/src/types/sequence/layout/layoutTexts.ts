// Lays out the texts of a sequence diagram. Columns usually move apart for their texts. Texts only wrap in compact
// drawings, or if the diagram requests it.
import type { TextMeasurer } from '../../../contract/options.ts'
import { rewrapLabel } from '../../../text/fitLabel.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { layoutLabel } from '../../../text/layoutLabel.ts'
import type { SequenceMessage } from '../records.ts'
import type { SequenceMetrics } from './sequenceMetrics.ts'

const MIN_WRAP_WIDTH = 120

export function rewrapSequenceLabel(label: LabelBlock, measurer: TextMeasurer, maxWidth: number): LabelBlock {
  return rewrapLabel(label, measurer, Math.max(MIN_WRAP_WIDTH, maxWidth))
}

export function layoutText(
  measures: SequenceMetrics,
  text: string | undefined,
  size: number,
  wrap: boolean,
  width?: number,
): LabelBlock {
  return layoutWrappableText(measures, measures.measurer, text, size, wrap, width)
}

export function layoutMessageText(
  measures: SequenceMetrics,
  { message, wrap }: SequenceMessage,
  width?: number,
): LabelBlock {
  const { messageMeasurer, textSize } = measures
  return layoutWrappableText(measures, messageMeasurer, message as string, textSize, wrap, width)
}

function layoutWrappableText(
  { compact, wrapWidth }: SequenceMetrics,
  measurer: TextMeasurer,
  text: string | undefined,
  size: number,
  wrap: boolean,
  width = wrapWidth,
): LabelBlock {
  const limit = compact || wrap ? width : Number.POSITIVE_INFINITY
  const label = layoutLabel(text, false, measurer, size, limit)
  return compact ? rewrapSequenceLabel(label, measurer, width) : label
}

/** Uses only the line breaks that the text itself contains. */
export function layoutUnwrappedMessage(
  { messageMeasurer, textSize }: SequenceMetrics,
  { message }: SequenceMessage,
): LabelBlock {
  return layoutLabel(message as string, false, messageMeasurer, textSize, Number.POSITIVE_INFINITY)
}
