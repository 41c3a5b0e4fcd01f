// The language of the app: the user's choice, or else the language of the phone.
import { useSyncExternalStore } from 'react'
import { preferredLocales } from '@/platform/locale'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'

/**
 * All languages, each with its locale for numbers, dates and times. If you add one, the compiler shows what is missing.
 */
const LOCALE_BY_LANGUAGE = { en: 'en-US', zh: 'zh-CN' } as const

export type Language = keyof typeof LOCALE_BY_LANGUAGE
/** One value for each language, for example a text and its translation. */
export type PerLanguage<Value = string> = Readonly<Record<Language, Value>>

const LANGUAGES = Object.keys(LOCALE_BY_LANGUAGE) as Language[]

export type LanguageSetting = 'system' | Language

const setting = storedPreference<LanguageSetting>('tarn.mobile.language', parseOneOf(...LANGUAGES), 'system')

function deviceLocale(): string {
  try {
    const [first] = preferredLocales()
    if (first) return first
  } catch {
    // Try the default locale of `Intl` instead.
  }
  try {
    return new Intl.DateTimeFormat().resolvedOptions().locale || 'en'
  } catch {
    return 'en'
  }
}

function resolveLanguage(requested: LanguageSetting): Language {
  if (requested !== 'system') return requested
  const locale = deviceLocale().toLowerCase()
  return LANGUAGES.find(known => locale.startsWith(known)) ?? 'en'
}

let language = resolveLanguage(setting.get())
const listeners = new Set<() => void>()

export function subscribeToLanguage(listener: () => void): () => void {
  const entry = () => listener()
  listeners.add(entry)
  return () => {
    listeners.delete(entry)
  }
}

export function notifyLanguageListeners(): void {
  for (const listener of [...listeners]) listener()
}

export function getLanguage(): Language {
  return language
}

/** Returns the locale in which numbers, dates and times are formatted. */
export function formatLocale(): (typeof LOCALE_BY_LANGUAGE)[Language] {
  return LOCALE_BY_LANGUAGE[language]
}

export function setLanguageSetting(next: LanguageSetting): void {
  if (next === 'system') setting.reset()
  else setting.set(next)
}

// The language may also be changed in another browser window.
setting.subscribe(() => {
  language = resolveLanguage(setting.get())
  notifyLanguageListeners()
})

export function useLanguage(): Language {
  return useSyncExternalStore(subscribeToLanguage, getLanguage, getLanguage)
}

export function useLanguageSetting(): readonly [LanguageSetting, (next: LanguageSetting) => void] {
  return [usePreference(setting)[0], setLanguageSetting]
}
