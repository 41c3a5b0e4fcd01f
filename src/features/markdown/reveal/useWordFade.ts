// Fades each new word of a text in, and redraws the text only while one does.
import { useEffect, useState } from 'react'
import { motion } from '@/ui/theme/theme'
import type { WordFadeState } from '../markdownContexts'
import { WordClock } from './wordClock'

export const WORD_FADE_MS = motion.appear

/**
 * Null while no word fades. Words fade that come while `enabled`; with `reduceMotion`, as with reduced motion, none do.
 */
export function useWordFade(count: number, enabled: boolean, reduceMotion = false): WordFadeState | null {
  const [clock] = useState(() => new WordClock())
  const [fadeState, setFadeState] = useState({ count: -1, now: 0, from: 0 })
  if (fadeState.count !== count) {
    // Before anything is drawn, or the new words would flash up before they fade in.
    const now = performance.now()
    clock.stamp(count, now, enabled, reduceMotion || !enabled)
    setFadeState({ count, now, from: clock.firstFading(now, WORD_FADE_MS) })
  }
  const isFading = fadeState.from < count && !reduceMotion

  useEffect(() => {
    if (!isFading) return
    let frame = requestAnimationFrame(function draw() {
      const now = performance.now()
      setFadeState(last => ({ ...last, now, from: clock.firstFading(now, WORD_FADE_MS) }))
      frame = requestAnimationFrame(draw)
    })
    return () => cancelAnimationFrame(frame)
  }, [clock, isFading])

  return isFading ? { clock, now: fadeState.now, ms: WORD_FADE_MS, from: fadeState.from } : null
}
