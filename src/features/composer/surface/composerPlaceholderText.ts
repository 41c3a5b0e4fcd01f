// Placeholder texts for an empty composer.
import { getLanguage, t } from '@/i18n'
import { COMPOSER_WORDS, phoneWord } from '@/i18n/localizedLabels'

/** Always English. Composers show the result of `placeholderForTab` instead. */
export const COMPOSER_PLACEHOLDER = phoneWord(COMPOSER_WORDS.askAnything, 'en')

export function placeholderForTab(tab: string, { name, busy }: { name?: string; busy?: boolean } = {}) {
  if (tab === 'tarnbots') return name ? t('Message {name}…', { name }) : t('Ask Tarn anything…')
  if (tab === 'computer') return t('Give your computer a task…')
  if (tab === 'space') return t('Write or ask in Space…')
  const language = getLanguage()
  if (busy) return phoneWord(COMPOSER_WORDS.followUp, language)
  return phoneWord(COMPOSER_WORDS.askAnything, language)
}
