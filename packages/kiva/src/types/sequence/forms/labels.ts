// Labels of messages and frames, readable where lifelines and colours lie behind them.
import { rectAt } from '../../../shapes/outlines.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { countUpTo } from '../layout/scene.ts'
import { crossesBoxEdge, inkBehind, type Stage } from './stage.ts'

/** Of the plate around the letters. A lifeline there would touch them. */
const MARGIN = 3

export const inkAttr = (ink: string | undefined) => (ink ? ` fill="${ink}"` : '')

export function writeMaskedLabel(
  stage: Stage,
  label: LabelBlock,
  x: number,
  y: number,
  isOfFrame: boolean,
): string {
  const { width, height } = label
  if (width === 0) return ''
  const [left, right] = [x - width / 2, x + width / 2]
  const nextLine = stage.lifelines[countUpTo(stage.lifelines, left - MARGIN)]
  const isMasked = (nextLine !== undefined && nextLine < right + MARGIN) || crossesBoxEdge(stage, left, right)
  const plate = isMasked
    ? rectAt(
        left - MARGIN,
        y - height / 2 + 2,
        width + 2 * MARGIN,
        height - 4,
        ' rx="3" fill="var(--_bg)" stroke="none"',
      )
    : ''
  const ink = isMasked ? undefined : inkBehind(stage, left, right)
  // Frames have a stroke, which their letters would inherit.
  const attrs = isOfFrame
    ? ` class="kiva-frame-label" fill="${ink ?? 'var(--_m)'}" stroke="none"`
    : inkAttr(ink)
  return plate + writeLabelText(label, x, y, attrs, stage.icons)
}
