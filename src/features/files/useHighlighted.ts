// The colours of a whole file, which fill in while it can be read already.
import { useEffect, useState } from 'react'
import { type CodeRun, HighlightJob, languageFor } from '@/features/code/codeHighlight'
import { afterPaint } from '@/ui/activity/afterPaint'

/** Between the steps of a long file, so that it can be scrolled meanwhile. */
const PAUSE_MS = 40
/** After so long no other block is begun. */
const AT_WORK_MS = 12
/** Hundreds of rows around the reader are gone through for new colours, which takes longer than to find some. */
const SHOWN_EACH_MS = 500

export function useHighlighted(text: string | undefined, path: string): readonly (readonly CodeRun[])[] {
  const [colored, setColored] = useState<{ text: string; lines: readonly CodeRun[][] } | null>(null)
  useEffect(() => {
    if (!text) return
    let job: HighlightJob | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let shownAt = 0
    const step = () => {
      job ??= new HighlightJob(text, languageFor(path))
      const start = Date.now()
      let hasMore = job.step()
      while (hasMore && Date.now() - start < AT_WORK_MS) hasMore = job.step()
      if (!hasMore || start - shownAt >= SHOWN_EACH_MS) {
        setColored({ text, lines: job.lines.slice() })
        shownAt = start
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
  return colored && colored.text === text ? colored.lines : []
}
