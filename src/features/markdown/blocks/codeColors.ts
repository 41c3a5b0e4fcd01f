// The colours of code blocks, remembered: a reply that scrolls back into view is not coloured again.
import { useState } from 'react'
import {
  type ColorRun,
  codeFenceColours,
  isCodeFenceGrammarWarm,
  plainCodeColor,
} from '@/features/code/codeFence'
import { memoOf } from '@/tarn/memo'
import { noteOpenWork, openProbeNow } from '@/ui/perf/openProbe'
import { useScheme } from '@/ui/theme/theme'
import { useDeferredWork, useWorkWaits, type WorkPlace } from '../slowWork'

type CodeColors = readonly (readonly ColorRun[])[] | null

const MOST_KEPT = 192
/** While a chat opens, only so short a text is coloured at once, and only when its grammar is there. */
const LONGEST_AT_ONCE = 1200

let known = memoOf<CodeColors | undefined>(MOST_KEPT)

export function clearHighlightCache(): void {
  known = memoOf(MOST_KEPT)
}

const keyOf = (text: string, language: string, light: boolean) =>
  `${light ? 1 : 0}:${language.toLowerCase()}:${text}`

export function cachedCodeFenceColours(text: string, language: string, light: boolean): CodeColors {
  if (language === '') return null
  const colors = known(keyOf(text, language, light), () => {
    const start = openProbeNow()
    const result = codeFenceColours(text, language, light)
    const spent = start > 0 ? openProbeNow() - start : 0
    if (spent >= 1) noteOpenWork('hljs', spent)
    return result
  })
  return colors ?? null
}

interface ColoredCode {
  text: string
  language: string
  /** Stays plain: the text still changes. */
  defer: boolean
  /** Its last lines are still being written. */
  growing: boolean
  place: WorkPlace
}

/** Null while the code is drawn plain. */
export function useCodeColors({ text, language, defer, growing, place }: ColoredCode): CodeColors {
  const light = useScheme() === 'light'
  const begun = useInStrides(text, growing)
  const colors = useColorsOf(begun, language, defer, light, place)
  if (colors === null || begun === text) return colors
  const rest = text.split('\n').slice(colors.length - 1)
  return [...colors.slice(0, -1), ...rest.map((line): ColorRun[] => [[line, plainCodeColor(light)]])]
}

/** Colouring every word of a long block anew would hold up the app; in ever longer strides it costs little. */
function useInStrides(text: string, growing: boolean): string {
  const [begun, setBegun] = useState(text)
  const waits = growing && text.startsWith(begun) && text.length < begun.length * 1.25 + 40
  if (!waits && begun !== text) setBegun(text)
  return waits ? begun : text
}

function useColorsOf(
  text: string,
  language: string,
  defer: boolean,
  light: boolean,
  place: WorkPlace,
): CodeColors {
  const waits = useWorkWaits()
  const key = keyOf(text, language, light)
  const color = () => cachedCodeFenceColours(text, language, light)
  const atOnce = !waits || (text.length <= LONGEST_AT_ONCE && isCodeFenceGrammarWarm(language))
  const ready = defer || language === '' ? null : atOnce ? color() : known(key, () => undefined)
  return useDeferredWork(key, ready, color, place) ?? null
}
