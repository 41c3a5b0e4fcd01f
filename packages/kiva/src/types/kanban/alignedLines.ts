// Text on cards: no wider than the card, and each line from one edge.
import type { IconResolver, TextMeasurer } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escape.ts'
import { addFontAttrs, SUBSCRIPT, SUPERSCRIPT, UNDERLINE } from '../../drawing/styleBits.ts'
import { path } from '../../shapes/outlines.ts'
import { rewrapLabel } from '../../text/fitLabel.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, lineCenterY, sliceLabelLine } from '../../text/layoutLabel.ts'
import { isPlainRun } from '../../text/markup.ts'
import { writeLabelText } from '../../text/writeLabel.ts'

/** Words that alone are wider than `width` are cut. */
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

const NEEDS_SPANS = UNDERLINE | SUBSCRIPT | SUPERSCRIPT

/** Lines begin at `x`, or end there. */
export function writeAlignedLines(
  label: LabelBlock,
  x: number,
  top: number,
  attrs: string,
  icons?: IconResolver,
  atEnd = false,
): string {
  const written = label.lines.map((line, index) => {
    const middle = top + lineCenterY(label, index)
    const run = line.length === 1 ? line[0]! : undefined
    if (run && isPlainRun(run) && !(run.style & NEEDS_SPANS)) {
      const place = path` x="${x}" y="${middle + 0.35 * label.size}"`
      const anchor = atEnd ? ' text-anchor="end"' : ''
      return `<text${addFontAttrs(attrs, run.style)}${place}${anchor}>${escapeXml(run.text)}</text>`
    }
    const half = label.widths[index]! / 2
    return writeLabelText(sliceLabelLine(label, index), atEnd ? x - half : x + half, middle, attrs, icons)
  })
  return written.join('')
}
