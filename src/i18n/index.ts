// Access to the app's texts. The English sentence is the key of its translation.
import { useSyncExternalStore } from 'react'
import { subscribeLanguage } from './language'
import { getCurrentTranslator, type t, translationsVersion } from './translate'

export {
  formatLocale,
  getLanguage,
  type Language,
  type LanguageSetting,
  type PerLanguage,
  setLanguageSetting,
  subscribeLanguage,
  useLanguage,
  useLanguageSetting,
} from './language'
export { createMessageFormatter } from './messages'
export type { PlaceholderValues, TextKey } from './translate'
export {
  fillPlaceholders,
  isKnownText,
  preloadChineseCatalog,
  preloadTranslations,
  t,
  tMaybe,
  translationsVersion,
} from './translate'

/** The calling component renders again when the language changes. */
export function useT(): typeof t {
  return useSyncExternalStore(subscribeLanguage, getCurrentTranslator, getCurrentTranslator)
}

export function useTranslationsVersion(): string {
  return useSyncExternalStore(subscribeLanguage, translationsVersion, translationsVersion)
}
