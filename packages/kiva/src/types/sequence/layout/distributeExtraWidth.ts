// Compact drawings only: distributes unused width among the columns whose messages had to wrap.
import { layoutUnwrappedArrowLabel } from './layoutTexts.ts'
import type { MessageRow, SequenceDiagramLayout } from './sequenceDiagramLayout.ts'
import { placeHorizontally } from './sequenceXCoordinates.ts'

/**
 * How the unused width was distributed: in equal parts ("even"), or by how much the messages need ("weighted").
 * Undefined if neither reduces the number of text lines.
 */
export type ColumnGapDistribution = 'even' | 'weighted' | undefined

/** `extraWidth` is how much wider the drawing may become. */
export function distributeExtraWidth(
  layout: SequenceDiagramLayout,
  extraWidth: number,
  allowWeighted: boolean,
): ColumnGapDistribution {
  if (!(extraWidth > 0)) return undefined
  const { columns, settings, messages, rows } = layout
  const wrappedRows: MessageRow[] = []
  const isSpanned = layout.gaps.map(() => false)
  /** How much wider each gap would have to be to show its longest message without wrapping. */
  const missingWidths = layout.gaps.map(() => 0)
  rows.forEach((row, at) => {
    if (row?.kind !== 'arrow') return
    const unwrapped = layoutUnwrappedArrowLabel(settings, messages[at]!)
    if (row.label.lines.length <= unwrapped.lines.length) return
    wrappedRows.push(row)
    const [first, last] = [Math.min(row.a, row.b), Math.max(row.a, row.b)]
    const distance = columns[last]!.x - columns[first]!.x
    const missing = unwrapped.width - (distance - 2 * settings.labelInset - 10)
    for (let gap = first; gap < last; gap++) {
      isSpanned[gap] = true
      missingWidths[gap] = Math.max(missingWidths[gap]!, missing / (last - first))
    }
  })
  if (wrappedRows.length === 0) return undefined

  const originalGaps = [...layout.gaps]
  const lineCounts = () => wrappedRows.map(({ label }) => label.lines.length)
  const sumOf = (counts: readonly number[]) => counts.reduce((sum, count) => sum + count, 0)
  const applyShares = (shares: readonly number[]) => {
    layout.gaps = originalGaps.map((gap, at) => gap + shares[at]!)
    placeHorizontally(layout)
    return lineCounts()
  }
  const originalLineCount = sumOf(lineCounts())
  const spannedCount = isSpanned.filter(Boolean).length
  const evenShares = isSpanned.map(isGapSpanned => (isGapSpanned ? extraWidth / spannedCount : 0))
  const evenLineCounts = applyShares(evenShares)

  const totalMissingWidth = sumOf(missingWidths)
  const weightedShares = missingWidths.map(
    missingWidth => (missingWidth * (extraWidth - 0.01)) / totalMissingWidth,
  )
  if (
    allowWeighted &&
    spannedCount > 1 &&
    totalMissingWidth > 0 &&
    weightedShares.some((share, gap) => share > evenShares[gap]!)
  ) {
    const weightedLineCounts = applyShares(weightedShares)
    const isBetter =
      sumOf(weightedLineCounts) < sumOf(evenLineCounts) &&
      weightedLineCounts.every((count, at) => count <= evenLineCounts[at]!)
    if (isBetter) return 'weighted'
    applyShares(evenShares)
  }
  if (sumOf(evenLineCounts) < originalLineCount) return 'even'
  layout.gaps = originalGaps
  placeHorizontally(layout)
  return undefined
}
