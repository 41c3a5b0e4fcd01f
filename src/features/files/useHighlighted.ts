// The colours of a whole file, which fill in while it can be read already.
import { useEffect, useState } from 'react'
import { type CodeRun, HighlightJob, languageFor } from '@/features/code/codeHighlight'

/** Between the steps of a long file, so that it can be scrolled meanwhile. */
const PAUSE_MS = 40

export function useHighlighted(text: string | undefined, path: string): readonly (readonly CodeRun[])[] {
  const [colored, setColored] = useState<{ text: string; lines: readonly CodeRun[][] } | null>(null)
  useEffect(() => {
    if (!text) return
    const job = new HighlightJob(text, languageFor(path))
    let timer: ReturnType<typeof setTimeout>
    const step = () => {
      const hasMore = job.step()
      setColored({ text, lines: job.lines.slice() })
      if (hasMore) timer = setTimeout(step, PAUSE_MS)
    }
    // The first frame is the text's own.
    timer = setTimeout(step, 0)
    return () => clearTimeout(timer)
  }, [text, path])
  return colored && colored.text === text ? colored.lines : []
}
