// The front door of the app's texts: an English sentence is the key of its translation.
import { useLanguage } from './language'
import { type TextKey, type TextVariables, t } from './translate'

export {
  formatLocale,
  getLanguage,
  type Language,
  type LanguageSetting,
  setLanguageSetting,
  subscribeLanguage,
  useLanguage,
  useLanguageSetting,
} from './language'
export type { TextKey, TextVariables } from './translate'
export { isKnownText, preloadChineseCatalog, t, tMaybe } from './translate'

// One function for each language: a text that was looked up before a change is looked up again after it.
const TRANSLATORS = {
  en: (text: TextKey, variables?: TextVariables) => t(text, variables),
  zh: (text: TextKey, variables?: TextVariables) => t(text, variables),
}

/** Redraws the calling screen when the language changes. */
export function useT(): typeof t {
  return TRANSLATORS[useLanguage()]
}
