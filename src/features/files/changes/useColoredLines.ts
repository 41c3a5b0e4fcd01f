// The colours of a diff. What is seen first has them at once; a long diff can be read while the rest fill in.
import { useEffect, useState } from 'react'
import { type DiffText, highlightDiff } from '@/features/code/highlightDiff'
import type { DiffLine } from '@/tarn/files/unifiedPatch'

export type ColoredLine = DiffLine & DiffText

/** A phone colours so many in less time than a finger notices. */
const AT_ONCE = 200
const PAUSE_MS = 40

export function useColoredLines(lines: DiffLine[], path: string): readonly ColoredLine[] {
  const [colored, setColored] = useState(() => colorFrom(0, lines, path))
  useEffect(() => {
    if (colored.end >= lines.length) return
    const timer = setTimeout(() => {
      const next = colorFrom(colored.end, lines, path)
      setColored({ end: next.end, lines: [...colored.lines.slice(0, colored.end), ...next.lines] })
    }, PAUSE_MS)
    return () => clearTimeout(timer)
  }, [colored, lines, path])
  return colored.lines
}

/** The lines from `start` on, the first of them with their colours, up to `end`. */
function colorFrom(start: number, lines: DiffLine[], path: string): { end: number; lines: ColoredLine[] } {
  // A stretch is coloured whole: its lines are one piece of code.
  const next = lines.findIndex(({ kind }, at) => kind === 'hunk' && at >= start + AT_ONCE)
  const end = next < 0 ? lines.length : next
  return { end, lines: [...highlightDiff<ColoredLine>(lines.slice(start, end), path), ...lines.slice(end)] }
}
