// Fades each new word of a text in, and redraws the text only while one does.
import { useEffect, useState } from 'react'
import { motion } from '@/ui/theme/theme'
import type { WordFade } from '../contexts'
import { WordClock } from './wordClock'

export const WORD_FADE_MS = motion.appear

/**
 * Null while no word fades. Words fade that come while `enabled`; with `still`, as with reduced motion, none do.
 */
export function useWordFade(count: number, enabled: boolean, still = false): WordFade | null {
  const [clock] = useState(() => new WordClock())
  const [seen, setSeen] = useState({ count: -1, now: 0, from: 0 })
  if (seen.count !== count) {
    // Before anything is drawn, or the new words would flash up before they fade in.
    const now = performance.now()
    clock.stamp(count, now, enabled, still || !enabled)
    setSeen({ count, now, from: clock.firstFading(now, WORD_FADE_MS) })
  }
  const fading = seen.from < count && !still

  useEffect(() => {
    if (!fading) return
    let frame = requestAnimationFrame(function draw() {
      const now = performance.now()
      setSeen(last => ({ ...last, now, from: clock.firstFading(now, WORD_FADE_MS) }))
      frame = requestAnimationFrame(draw)
    })
    return () => cancelAnimationFrame(frame)
  }, [clock, fading])

  return fading ? { clock, now: seen.now, ms: WORD_FADE_MS, from: seen.from } : null
}
