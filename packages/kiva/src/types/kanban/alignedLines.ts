// Lays out and writes text that is never wider than its card. Unlike the lines of other labels, its lines are left- or
// right-aligned.
import type { IconResolver, TextMeasurer } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escapeXml.ts'
import { addFontAttrs, SUBSCRIPT_BIT, SUPERSCRIPT_BIT, UNDERLINE_BIT } from '../../drawing/styleBits.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { rewrapLabel } from '../../text/fitTextToWidth.ts'
import { layoutLabel, lineCenterY, sliceLabelLine } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { isPlainRun } from '../../text/parseInlineMarkup.ts'
import { writeLabelText } from '../../text/writeLabel.ts'

/**
 * Lays out a label that is never wider than `width`: words that are wider than a line are split. Unlike
 * `layoutWrappedLabel`, it supports markup.
 */
export function layoutWrappedLabelToWidth(
  text: string | undefined,
  markdown: boolean,
  measurer: TextMeasurer,
  size: number,
  width: number,
  style = 0,
): LabelBlock {
  return rewrapLabel(layoutLabel(text, markdown, measurer, size, width, style), measurer, width)
}

const NEEDS_SPANS = UNDERLINE_BIT | SUBSCRIPT_BIT | SUPERSCRIPT_BIT

/** The lines start at `x`, or end there if `isRightAligned` is true. */
export function writeAlignedLines(
  label: LabelBlock,
  x: number,
  top: number,
  attrs: string,
  icons?: IconResolver,
  isRightAligned = false,
): string {
  const linesSvg = label.lines.map((line, index) => {
    const centerY = top + lineCenterY(label, index)
    const run = line.length === 1 ? line[0]! : undefined
    if (run && isPlainRun(run) && !(run.style & NEEDS_SPANS)) {
      const positionAttrs = formatSvgNumbers` x="${x}" y="${centerY + 0.35 * label.size}"`
      const anchor = isRightAligned ? ' text-anchor="end"' : ''
      return `<text${addFontAttrs(attrs, run.style)}${positionAttrs}${anchor}>${escapeXml(run.text)}</text>`
    }
    const halfWidth = label.widths[index]! / 2
    return writeLabelText(
      sliceLabelLine(label, index),
      isRightAligned ? x - halfWidth : x + halfWidth,
      centerY,
      attrs,
      icons,
    )
  })
  return linesSvg.join('')
}
