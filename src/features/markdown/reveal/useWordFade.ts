// Fades in the new words of a text. The text is rendered again only while words are fading.
import { useEffect, useState } from 'react'
import { motion } from '@/ui/theme/theme'
import type { WordFadeIn } from '../markdownContexts'
import { WordClock } from './wordFadeTimeline'

export const WORD_FADE_MS = motion.appear

/** Returns null while no word is fading. Words that arrive while `enabled` is set fade in, unless motion is reduced. */
export function useWordFade(wordCount: number, enabled: boolean, reduceMotion = false): WordFadeIn | null {
  const [clock] = useState(() => new WordClock())
  const [fadeState, setFadeState] = useState({ count: -1, now: 0, from: 0 })
  if (fadeState.count !== wordCount) {
    // Record the time before the words are rendered. Otherwise they would briefly appear before they fade in.
    const now = performance.now()
    clock.stamp(wordCount, now, enabled, reduceMotion || !enabled)
    setFadeState({ count: wordCount, now, from: clock.firstFading(now, WORD_FADE_MS) })
  }
  const isFading = fadeState.from < wordCount && !reduceMotion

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
