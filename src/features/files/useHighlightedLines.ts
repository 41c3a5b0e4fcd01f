// The colours of a whole file, which fill in while it can be read already.
import { useEffect, useState } from 'react'
import { type CodeRun, HighlightJob, languageFor } from '@/features/code/codeHighlight'
import { afterPaint } from '@/ui/activity/afterPaint'

/** Between the steps of a long file, so that it can be scrolled meanwhile. */
const PAUSE_MS = 40
/** After so long no other block is begun. */
const MAX_STEP_MS = 12
/** Hundreds of rows around the reader are gone through for new colours, which takes longer than to find some. */
const UPDATE_INTERVAL_MS = 500

export function useHighlightedLines(text: string | undefined, path: string): readonly (readonly CodeRun[])[] {
  const [highlighted, setHighlighted] = useState<{ text: string; lines: readonly CodeRun[][] } | null>(null)
  useEffect(() => {
    if (!text) return
    let job: HighlightJob | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let updatedAt = 0
    const step = () => {
      job ??= new HighlightJob(text, languageFor(path))
      const start = Date.now()
      let hasMore = job.step()
      while (hasMore && Date.now() - start < MAX_STEP_MS) hasMore = job.step()
      if (!hasMore || start - updatedAt >= UPDATE_INTERVAL_MS) {
        setHighlighted({ text, lines: job.lines.slice() })
        updatedAt = start
      }
      if (hasMore) timer = setTimeout(step, PAUSE_MS)
    }
    // The first frame is the text's own.
    const stop = afterPaint(step)
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [text, path])
  return highlighted && highlighted.text === text ? highlighted.lines : []
}
