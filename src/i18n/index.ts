// The front door of the app's texts: an English sentence is the key of its translation.
import { type InEachLanguage, useLanguage } from './language'
import { t } from './translate'

export {
  formatLocale,
  getLanguage,
  type InEachLanguage,
  type Language,
  type LanguageSetting,
  setLanguageSetting,
  subscribeLanguage,
  useLanguage,
  useLanguageSetting,
} from './language'
export { messagesFrom } from './messages'
export type { TextKey, TextVariables } from './translate'
export { fillPlaceholders, isKnownText, preloadChineseCatalog, t, tMaybe } from './translate'

// One function for each language: a text that was looked up before a change is looked up again after it.
const TRANSLATORS: InEachLanguage<typeof t> = {
  en: (text, variables) => t(text, variables),
  zh: (text, variables) => t(text, variables),
}

/** Redraws the calling screen when the language changes. */
export function useT(): typeof t {
  return TRANSLATORS[useLanguage()]
}
