// Labels of messages and frames, readable where lifelines and colours lie behind them.
import { rectElement } from '../../../shapes/outlines.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { countValuesUpTo } from '../layout/scene.ts'
import { crossesColouredBoxEdge, readableInkBetween, type SequenceDrawingContext } from './drawingContext.ts'

/** Of the plate around the letters. A lifeline there would touch them. */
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
  const nextLifelineX = context.lifelineXs[countValuesUpTo(context.lifelineXs, left - LABEL_MARGIN)]
  const needsBackground =
    (nextLifelineX !== undefined && nextLifelineX < right + LABEL_MARGIN) ||
    crossesColouredBoxEdge(context, left, right)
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
  // Frames have a stroke, which their letters would inherit.
  const attrs = isFrameLabel
    ? ` class="kiva-frame-label" fill="${ink ?? 'var(--_m)'}" stroke="none"`
    : textFillAttr(ink)
  return backgroundRect + writeLabelText(label, x, y, attrs, context.icons)
}
