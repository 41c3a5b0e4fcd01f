// Access to the app's texts. The English sentence is the key of its translation.
import { useSyncExternalStore } from 'react'
import { subscribeToLanguage } from './language'
import { getCurrentTranslator, languageRemountKey, type t } from './translate'

export {
  formatLocale,
  getLanguage,
  type Language,
  type LanguageSetting,
  type PerLanguage,
  setLanguageSetting,
  subscribeToLanguage,
  useLanguage,
  useLanguageSetting,
} from './language'
export { createMessageFormatter } from './messages'
export type { PlaceholderValues, TextKey } from './translate'
export {
  fillPlaceholders,
  isKnownText,
  languageRemountKey,
  preloadChineseCatalog,
  preloadTranslations,
  t,
  tMaybe,
} from './translate'

/** The calling component renders again when the language changes. */
export function useT(): typeof t {
  return useSyncExternalStore(subscribeToLanguage, getCurrentTranslator, getCurrentTranslator)
}

export function useLanguageRemountKey(): string {
  return useSyncExternalStore(subscribeToLanguage, languageRemountKey, languageRemountKey)
}
