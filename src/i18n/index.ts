// The front door of the app's texts: an English sentence is the key of its translation.
import { useSyncExternalStore } from 'react'
import { type Language, subscribeLanguage } from './language'
import { languageOfTexts, type t, translatorNow } from './translate'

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
export { fillPlaceholders, isKnownText, preloadChineseCatalog, preloadTexts, t, tMaybe } from './translate'

/** Redraws the calling screen when the language changes. */
export function useT(): typeof t {
  return useSyncExternalStore(subscribeLanguage, translatorNow, translatorNow)
}

/** Changes once everything that is read anew is read in another language. */
export function useLanguageOfTexts(): Language {
  return useSyncExternalStore(subscribeLanguage, languageOfTexts, languageOfTexts)
}
