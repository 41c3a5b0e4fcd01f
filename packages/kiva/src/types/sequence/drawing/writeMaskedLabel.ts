// Writes labels of messages and frames so that they are readable in front of lifelines and boxes.
import { rectElement } from '../../../shapes/shapeSvgElements.ts'
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { countValuesAtMost } from '../layout/sequenceDiagramLayout.ts'
import { crossesBoxBorder, readableInkBetween, type SequenceDrawingContext } from './drawingContext.ts'

/** Margin of the background around a label. Without it, a line could touch the text. */
const LABEL_MARGIN = 3

export const textFillAttr = (textColor: string | undefined) => (textColor ? ` fill="${textColor}"` : '')

export function writeMaskedLabel(
  context: SequenceDrawingContext,
  label: LabelBlock,
  x: number,
  y: number,
  isFrameLabel: boolean,
): string {
  const { width, height } = label
  if (width === 0) return ''
  const [left, right] = [x - width / 2, x + width / 2]
  const nextLifelineX = context.lifelineXs[countValuesAtMost(context.lifelineXs, left - LABEL_MARGIN)]
  const needsBackground =
    (nextLifelineX !== undefined && nextLifelineX < right + LABEL_MARGIN) ||
    crossesBoxBorder(context, left - LABEL_MARGIN, right + LABEL_MARGIN)
  const backgroundRect = needsBackground
    ? rectElement(
        left - LABEL_MARGIN,
        y - height / 2 + 2,
        width + 2 * LABEL_MARGIN,
        height - 4,
        ' rx="3" fill="var(--_bg)" stroke="none"',
      )
    : ''
  const ink = needsBackground ? undefined : readableInkBetween(context, left, right)
  // Frames have a stroke, which their labels must not inherit.
  const attrs = isFrameLabel
    ? ` class="kiva-frame-label" fill="${ink ?? 'var(--_m)'}" stroke="none"`
    : textFillAttr(ink)
  return backgroundRect + writeLabelText(label, x, y, attrs, context.icons)
}
