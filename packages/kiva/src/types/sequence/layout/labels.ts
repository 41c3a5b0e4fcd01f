// Lays out the texts of a sequence diagram. Most stay on one line: columns move apart for them. They wrap where the
// text asks for it, and in compact drawings, which cut even single words.
import type { TextMeasurer } from '../../../contract/options.ts'
import { rewrapLabel } from '../../../text/fitLabel.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { layoutLabel } from '../../../text/layoutLabel.ts'
import type { SequenceMessage } from '../records.ts'
import type { Measures } from './measures.ts'

const SHORTEST_CUT = 120

export function cutLabel(label: LabelBlock, measurer: TextMeasurer, width: number): LabelBlock {
  return rewrapLabel(label, measurer, Math.max(SHORTEST_CUT, width))
}

export function plainLabel(
  measures: Measures,
  text: string | undefined,
  size: number,
  wrap: boolean,
  width?: number,
): LabelBlock {
  return wrappedLabel(measures, measures.measurer, text, size, wrap, width)
}

export function messageLabel(
  measures: Measures,
  { message, wrap }: SequenceMessage,
  width?: number,
): LabelBlock {
  const { messageMeasurer, textSize } = measures
  return wrappedLabel(measures, messageMeasurer, message as string, textSize, wrap, width)
}

function wrappedLabel(
  { compact, wrapWidth }: Measures,
  measurer: TextMeasurer,
  text: string | undefined,
  size: number,
  wrap: boolean,
  width = wrapWidth,
): LabelBlock {
  const limit = compact || wrap ? width : Number.POSITIVE_INFINITY
  const label = layoutLabel(text, false, measurer, size, limit)
  return compact ? cutLabel(label, measurer, width) : label
}

/** On as few lines as the text itself has. */
export function naturalLabel(
  { messageMeasurer, textSize }: Measures,
  { message }: SequenceMessage,
): LabelBlock {
  return layoutLabel(message as string, false, messageMeasurer, textSize, Number.POSITIVE_INFINITY)
}
