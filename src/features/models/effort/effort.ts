// How hard a model thinks: the words for it, which efforts cost more, and where a thumb on the dial points.
import { getLanguage, tMaybe } from '@/i18n'
import { EFFORT_WORDS, type LocalizedText, phoneWord } from '@/i18n/words'

const WORDS: ReadonlyMap<string, LocalizedText> = new Map<string, LocalizedText>([
  ...Object.entries(EFFORT_WORDS),
  // Beside "ultrathink" in one list it needs a word of its own.
  ['ultracode', { en: 'Ultracode', zh: '超深度编程' }],
])

/** The words for a choice of any setting, in the app's language; `value` and `label` as the computer has them. */
export function thinkingWords(effortValue: string, effortLabel: string): string {
  const names = [effortValue, effortLabel].map(text => text.trim().toLowerCase())
  const name = names.includes('ultracode') ? 'ultracode' : names.find(each => WORDS.has(each))
  const word = name && WORDS.get(name)
  if (word) return phoneWord(word, getLanguage())
  if (/^auto\b/i.test(effortLabel.trim()))
    return { en: effortLabel, zh: '自动（由 Tarn 决定）' }[getLanguage()]
  return tMaybe(effortLabel)
}

const HOT_EFFORTS = new Set(['xhigh', 'max', 'ultra', 'ultracode', 'ultrathink'])

/** It uses the account's limits faster. */
export function isHotEffort(effort: string): boolean {
  return HOT_EFFORTS.has(effort.trim().toLowerCase())
}

/** The stop of the dial that lies nearest to a position on its track. */
export function effortIndexFromPosition(position: number, width: number, count: number): number {
  if (count <= 1 || width <= 0) return 0
  return Math.round(Math.min(1, Math.max(0, position / width)) * (count - 1))
}

export interface EffortChoice {
  value: string
  label: string
  /** Drawn as a warning whatever its value is. */
  warm?: boolean
}

export const isHotEffortChoice = ({ value, warm }: EffortChoice): boolean =>
  warm === true || isHotEffort(value)
