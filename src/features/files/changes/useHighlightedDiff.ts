// The colours of a diff. What is seen first has them at once; a long diff can be read while the rest fill in.
import { useEffect, useState } from 'react'
import { type HighlightableLine, highlightDiff } from '@/features/code/highlightDiff'
import type { DiffLine } from '@/tarn/files/unifiedPatch'

export type HighlightedDiffLine = DiffLine & HighlightableLine

/** A phone colours so many in less time than a finger notices. */
const LINES_PER_STEP = 200
const PAUSE_MS = 40

export function useHighlightedDiff(lines: DiffLine[], path: string): readonly HighlightedDiffLine[] {
  const [highlighted, setHighlighted] = useState(() => highlightFrom(0, lines, path))
  useEffect(() => {
    if (highlighted.end >= lines.length) return
    const timer = setTimeout(() => {
      const next = highlightFrom(highlighted.end, lines, path)
      setHighlighted({
        end: next.end,
        lines: [...highlighted.lines.slice(0, highlighted.end), ...next.lines],
      })
    }, PAUSE_MS)
    return () => clearTimeout(timer)
  }, [highlighted, lines, path])
  return highlighted.lines
}

/** The lines from `start` on, the first of them with their colours, up to `end`. */
function highlightFrom(
  start: number,
  lines: DiffLine[],
  path: string,
): { end: number; lines: HighlightedDiffLine[] } {
  // A stretch is coloured whole: its lines are one piece of code.
  const nextHunk = lines.findIndex(({ kind }, index) => kind === 'hunk' && index >= start + LINES_PER_STEP)
  const end = nextHunk < 0 ? lines.length : nextHunk
  return {
    end,
    lines: [...highlightDiff<HighlightedDiffLine>(lines.slice(start, end), path), ...lines.slice(end)],
  }
}
