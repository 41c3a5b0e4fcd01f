// A piece of text whose last words are fading in.
import type { ReactNode } from 'react'
import { renderTextInChunks } from '@/ui/text/renderTextInChunks'
import { Text } from '@/ui/text/Text'
import { useColors, withAlpha } from '@/ui/theme/theme'
import { formatDisplayPath } from '../links/inlineFileName'
import type { WordFadeIn } from '../markdownContexts'
import { splitWords } from '../text/markdownWords'

interface FadingTextProps {
  text: string
  /** Index of the first word of this text among all words of the reply. */
  word: number
  fade: WordFadeIn
  /** Opacity of the words after the fade. */
  tone: number
}

export function FadingText({ text, word, fade, tone }: FadingTextProps) {
  const { content } = useColors()
  return fadingSpans(text, word, fade).map(
    ({ text: spanText, alpha, word: key }): ReactNode =>
      alpha === 1 ? (
        renderTextInChunks(formatDisplayPath(spanText))
      ) : (
        <Text key={key} style={{ color: withAlpha(content, alpha * tone) }}>
          {formatDisplayPath(spanText)}
        </Text>
      ),
  )
}

interface FadingSpan {
  text: string
  alpha: number
  word: number
}

/** Splits the text into spans. Words that appeared together share a span, because one span per word would be slower. */
function fadingSpans(text: string, firstWord: number, { clock, now, ms, from }: WordFadeIn): FadingSpan[] {
  const spans: FadingSpan[] = []
  let word = firstWord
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
