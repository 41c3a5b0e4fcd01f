import { escapeXml } from '../../drawing/escapeXml.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { isPlainRun } from '../../text/parseInlineMarkup.ts'
import { writeLabelText } from '../../text/writeLabel.ts'

/**
 * Writes a label that starts, ends or is centered at a point. Most labels are a single plain line, which gets shorter
 * markup.
 */
export function writeAxisLabel(
  label: LabelBlock,
  x: number,
  y: number,
  anchor: 'start' | 'middle' | 'end',
): string {
  const only = label.lines.length === 1 && label.lines[0]!.length === 1 ? label.lines[0]![0]! : undefined
  if (only && isPlainRun(only) && only.style === 0) {
    const positionAttrs = `x="${formatNumber(x)}" y="${formatNumber(y + 0.35 * label.size)}"`
    return `<text ${positionAttrs} text-anchor="${anchor}">${escapeXml(only.text)}</text>`
  }
  const toCenter = { start: 0.5, middle: 0, end: -0.5 }[anchor]
  return writeLabelText(label, x + toCenter * label.width, y, '')
}
