// Shortens a label after its layout, so that it fits into a box.
import type { TextMeasurer } from '../contract/options.ts'
import type { LabelBlock, LabelRun } from './measuredLabel.ts'

const ELLIPSIS = '…'

/** Adds an ellipsis to lines that are too wide, and to the last line if more lines would follow. */
export function ellipsizeLabel(
  block: LabelBlock,
  maxWidth: number,
  maxLines: number,
  measurer: TextMeasurer,
): LabelBlock {
  // When all lines fit, the same block is returned, not a copy.
  const hasTooManyLines = block.lines.length > maxLines
  if (!hasTooManyLines && block.width <= maxWidth) return block
  const lines: (readonly LabelRun[])[] = []
  const widths: number[] = []
  block.lines.slice(0, maxLines).forEach((line, index) => {
    // The last visible line gets an ellipsis even if it fits, because the text goes on below it.
    const hasHiddenLinesBelow = hasTooManyLines && index === maxLines - 1
    const fits = block.widths[index]! <= maxWidth && !hasHiddenLinesBelow
    const fitted = fits ? line : ellipsizeLine(line, block.widths[index]!, maxWidth, block.size, measurer)
    lines.push(fitted)
    widths.push(fits ? block.widths[index]! : fitted.reduce((sum, run) => sum + run.width, 0))
  })
  const width = widths.reduce((max, each) => Math.max(max, each), 0)
  return { ...block, lines, widths, width, height: lines.length * block.lineHeight }
}

/**
 * Removes runs from the end until one leaves room for text and the ellipsis, then cuts that run
 * and keeps all runs before it. `width` is the width of the runs still in `runs`.
 */
function ellipsizeLine(
  line: readonly LabelRun[],
  lineWidth: number,
  maxWidth: number,
  size: number,
  measurer: TextMeasurer,
): LabelRun[] {
  const ellipsisWidth = measurer.width(ELLIPSIS, size, 0)
  const runs = [...line]
  let width = lineWidth
  for (let run = runs.pop(); run; run = runs.pop()) {
    width -= run.width
    // An icon can't be cut, so it is dropped whole.
    if (run.icon !== undefined || width + ellipsisWidth >= maxWidth) continue
    const { text, style } = run
    // Binary search: `fittingCount` fits, `tooHighCount` doesn't. Starting at length + 1 lets the
    // complete text win. With 4 characters of which 2 fit, it tries 2, then 3, and stops at 2.
    let [fittingCount, tooHighCount] = [0, text.length + 1]
    while (tooHighCount - fittingCount > 1) {
      const count = (fittingCount + tooHighCount) >> 1
      if (width + measurer.width(text.slice(0, count), size, style) + ellipsisWidth <= maxWidth)
        fittingCount = count
      else tooHighCount = count
    }
    // Don't cut an emoji in half.
    if (/[\ud800-\udbff]/.test(text[fittingCount - 1] ?? '')) fittingCount--
    // Trimming can make the text shorter than what was measured in the search, so the width is
    // measured again.
    const cut = text.slice(0, fittingCount).trimEnd() + ELLIPSIS
    return [...runs, { ...run, text: cut, width: measurer.width(cut, size, style) }]
  }
  return [{ text: ELLIPSIS, style: 0, width: ellipsisWidth }]
}
