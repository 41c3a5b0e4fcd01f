// Caches the colors of code blocks, so that a reply isn't highlighted again when it scrolls back into view.
import { useState } from 'react'
import {
  type ColoredTextRun,
  codeFenceColours,
  defaultCodeColor,
  isCodeFenceGrammarWarm,
} from '@/features/code/codeFence'
import { createMemo } from '@/tarn/memo'
import { noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimingProbe'
import { useScheme } from '@/ui/theme/theme'
import { type MeasurableRef, useDeferredWork, useIsChatStillOpening } from '../useDeferredWork'

type SyntaxColoredLines = readonly (readonly ColoredTextRun[])[] | null

const MAX_CACHED_BLOCKS = 192
/**
 * While a chat opens, longer code is highlighted later. Shorter code is highlighted immediately if its grammar was used
 * before.
 */
const MAX_IMMEDIATE_LENGTH = 1200

let cachedColors = createMemo<SyntaxColoredLines | undefined>(MAX_CACHED_BLOCKS)

export function clearHighlightCache(): void {
  cachedColors = createMemo(MAX_CACHED_BLOCKS)
}

const cacheKey = (text: string, language: string, light: boolean) =>
  `${light ? 1 : 0}:${language.toLowerCase()}:${text}`

export function cachedCodeFenceColours(
  text: string,
  language: string,
  isLightScheme: boolean,
): SyntaxColoredLines {
  if (language === '') return null
  const colors = cachedColors(cacheKey(text, language, isLightScheme), () => {
    const start = openProbeNow()
    const result = codeFenceColours(text, language, isLightScheme)
    const elapsedMs = start > 0 ? openProbeNow() - start : 0
    if (elapsedMs >= 1) noteOpenWork('hljs', elapsedMs)
    return result
  })
  return colors ?? null
}

interface SyntaxHighlightingOptions {
  text: string
  language: string
  /** Whether to leave the code plain because its text is still changing. */
  defer: boolean
  /** Whether the last lines are still being written. */
  streaming: boolean
  viewRef: MeasurableRef
}

/** Returns the colored lines, or null while the code is shown without colors. */
export function useSyntaxHighlighting({
  text,
  language,
  defer,
  streaming,
  viewRef,
}: SyntaxHighlightingOptions): SyntaxColoredLines {
  const light = useScheme() === 'light'
  const coloredText = useThrottledText(text, streaming)
  const colors = useDeferredHighlighting(coloredText, language, defer, light, viewRef)
  if (colors === null || coloredText === text) return colors
  // Show the text that was added since the last highlighting in the default color. The last highlighted line may have
  // grown, so replace it, too.
  const rest = text.split('\n').slice(colors.length - 1)
  return [...colors.slice(0, -1), ...rest.map((line): ColoredTextRun[] => [[line, defaultCodeColor(light)]])]
}

/**
 * Returns a growing text, but updates it only after it has grown by a quarter. Highlighting long code for every new
 * word would block the app.
 */
function useThrottledText(text: string, streaming: boolean): string {
  const [lastText, setLastText] = useState(text)
  const shouldWait = streaming && text.startsWith(lastText) && text.length < lastText.length * 1.25 + 40
  if (!shouldWait && lastText !== text) setLastText(text)
  return shouldWait ? lastText : text
}

function useDeferredHighlighting(
  text: string,
  language: string,
  defer: boolean,
  light: boolean,
  viewRef: MeasurableRef,
): SyntaxColoredLines {
  const isChatStillOpening = useIsChatStillOpening()
  const key = cacheKey(text, language, light)
  const color = () => cachedCodeFenceColours(text, language, light)
  const isImmediate =
    !isChatStillOpening || (text.length <= MAX_IMMEDIATE_LENGTH && isCodeFenceGrammarWarm(language))
  const ready = defer || language === '' ? null : isImmediate ? color() : cachedColors(key, () => undefined)
  return useDeferredWork(key, ready, color, viewRef) ?? null
}
