// Effort levels of a model: their labels, which of them use up limits faster, and which one is nearest to a position on
// the slider.
import { getLanguage, tMaybe } from '@/i18n'
import { EFFORT_WORDS, type LabelWithPhoneVariant, phoneWord } from '@/i18n/localizedLabels'

const WORDS: ReadonlyMap<string, LabelWithPhoneVariant> = new Map<string, LabelWithPhoneVariant>([
  ...Object.entries(EFFORT_WORDS),
  // In Chinese, `EFFORT_WORDS` has the same label for "ultracode" and "ultrathink". Use a different one here, because
  // both can be in the same list.
  ['ultracode', { en: 'Ultracode', zh: '超深度编程' }],
])

/** Returns the label of a setting's value in the app's language. Both arguments come from the computer. */
export function thinkingWords(effortValue: string, untranslatedLabel: string): string {
  const names = [effortValue, untranslatedLabel].map(text => text.trim().toLowerCase())
  const name = names.includes('ultracode') ? 'ultracode' : names.find(each => WORDS.has(each))
  const word = name && WORDS.get(name)
  if (word) return phoneWord(word, getLanguage())
  if (/^auto\b/i.test(untranslatedLabel.trim()))
    return { en: untranslatedLabel, zh: '自动（由 Tarn 决定）' }[getLanguage()]
  return tMaybe(untranslatedLabel)
}

const HOT_EFFORTS = new Set(['xhigh', 'max', 'ultra', 'ultracode', 'ultrathink'])

/** Whether the effort uses up the account's limits faster. */
export function isHotEffort(effort: string): boolean {
  return HOT_EFFORTS.has(effort.trim().toLowerCase())
}

/** Returns the index of the stop that is nearest to a position on the slider's track. */
export function effortIndexFromPosition(position: number, trackWidth: number, stopCount: number): number {
  if (stopCount <= 1 || trackWidth <= 0) return 0
  return Math.round(Math.min(1, Math.max(0, position / trackWidth)) * (stopCount - 1))
}

/** A value to choose from, for any setting of a model and for the access mode. */
export interface LabeledSettingValue {
  value: string
  label: string
  /** Shows the choice as a warning, even if its value isn't in `HOT_EFFORTS`. */
  warm?: boolean
}

export const shouldWarnAboutEffort = ({ value, warm }: LabeledSettingValue): boolean =>
  warm === true || isHotEffort(value)
