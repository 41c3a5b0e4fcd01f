// A run of text whose last words are fading in.
import type { ReactNode } from 'react'

import { inPortions } from '@/ui/text/portions'
import { Text } from '@/ui/text/Text'
import { useColors, withAlpha } from '@/ui/theme/theme'
import type { WordFade } from '../contexts'
import { formatDisplayPath } from '../links/inlineFile'
import { splitWords } from '../text/words'

interface FadingTextProps {
  text: string
  /** The number of its first word. */
  word: number
  fade: WordFade
  /** The opacity that a word fades up to. */
  tone: number
}

export function FadingText({ text, word, fade, tone }: FadingTextProps) {
  const { content } = useColors()
  return fadingSpans(text, word, fade).map(
    ({ text: shown, alpha, word: key }): ReactNode =>
      alpha === 1 ? (
        inPortions(formatDisplayPath(shown))
      ) : (
        <Text key={key} style={{ color: withAlpha(content, alpha * tone) }}>
          {formatDisplayPath(shown)}
        </Text>
      ),
  )
}

interface Span {
  text: string
  alpha: number
  word: number
}

/** Words that came together fade together: one span for all of them, not one for each. */
function fadingSpans(text: string, first: number, { clock, now, ms, from }: WordFade): Span[] {
  const spans: Span[] = []
  let word = first
  for (const piece of splitWords(text)) {
    const last = spans.at(-1)
    if (/^\s/.test(piece)) {
      if (last) last.text += piece
      else spans.push({ text: piece, alpha: 1, word })
      continue
    }
    const alpha = word < from ? 1 : clock.alpha(word, now, ms)
    if (last?.alpha === alpha) last.text += piece
    else spans.push({ text: piece, alpha, word })
    word++
  }
  return spans
}
