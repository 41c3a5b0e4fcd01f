// Highlights the code of a file in steps, so that the user can read it in the meantime.
import { useEffect, useState } from 'react'
import { type CodeRun, HighlightJob, languageFor } from '@/features/code/codeHighlight'
import { afterPaint } from '@/ui/activity/afterPaint'

/** The pause between two steps, in which the user can scroll. */
const PAUSE_MS = 40
/** Approximate duration of a step. After this time, a step doesn't start another block of lines. */
const MAX_STEP_MS = 12
/**
 * Minimum time between two updates of the view. Each update checks hundreds of rows for new colors, which takes longer
 * than highlighting more code.
 */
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
    // Show the plain text first.
    const stop = afterPaint(step)
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [text, path])
  return highlighted && highlighted.text === text ? highlighted.lines : []
}
