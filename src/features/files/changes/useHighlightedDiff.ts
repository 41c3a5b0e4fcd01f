// Highlights a diff in steps. The first lines are highlighted at once, and the user can read while the rest follows.
import { useEffect, useState } from 'react'
import { type HighlightableLine, highlightDiff } from '@/features/code/highlightDiff'
import type { DiffLine } from '@/tarn/files/unifiedPatch'

export type HighlightedDiffLine = DiffLine & HighlightableLine

/** Phones highlight this many lines without a noticeable delay. */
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

/** Returns all lines from `start` on. Those before `end` are highlighted. */
function highlightFrom(
  start: number,
  lines: DiffLine[],
  path: string,
): { end: number; lines: HighlightedDiffLine[] } {
  // Don't split a hunk, because its lines are highlighted as one piece of code.
  const nextHunk = lines.findIndex(({ kind }, index) => kind === 'hunk' && index >= start + LINES_PER_STEP)
  const end = nextHunk < 0 ? lines.length : nextHunk
  return {
    end,
    lines: [...highlightDiff<HighlightedDiffLine>(lines.slice(start, end), path), ...lines.slice(end)],
  }
}
