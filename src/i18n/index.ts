// The front door of the app's texts: an English sentence is the key of its translation.
import { useSyncExternalStore } from 'react'
import { subscribeLanguage } from './language'
import { editionOfTexts, type t, translatorNow } from './translate'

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
export {
  editionOfTexts,
  fillPlaceholders,
  isKnownText,
  preloadChineseCatalog,
  preloadTexts,
  t,
  tMaybe,
} from './translate'

/** Redraws the calling screen when the language changes. */
export function useT(): typeof t {
  return useSyncExternalStore(subscribeLanguage, translatorNow, translatorNow)
}

export function useEditionOfTexts(): string {
  return useSyncExternalStore(subscribeLanguage, editionOfTexts, editionOfTexts)
}
