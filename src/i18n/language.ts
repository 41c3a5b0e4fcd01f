// The language the app speaks: what the user chose, or else what the phone is set to.
import { useSyncExternalStore } from 'react'
import { preferredLocales } from '@/platform/locale'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'

/** Each language with the locale in which it writes numbers, dates and times. Whatever a new one lacks then no
 * longer compiles. */
const LOCALES = { en: 'en-US', zh: 'zh-CN' } as const

export type Language = keyof typeof LOCALES
/** What is said in each language, where its forms stand beside each other. */
export type PerLanguage<Value = string> = Readonly<Record<Language, Value>>

const LANGUAGES = Object.keys(LOCALES) as Language[]

export type LanguageSetting = 'system' | Language

const setting = storedPreference<LanguageSetting>('tarn.mobile.language', parseOneOf(...LANGUAGES), 'system')

function deviceLocale(): string {
  try {
    const [first] = preferredLocales()
    if (first) return first
  } catch {
    // The formatter's own locale is the next best answer.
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

export function subscribeLanguage(listener: () => void): () => void {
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

export function formatLocale(): (typeof LOCALES)[Language] {
  return LOCALES[language]
}

export function setLanguageSetting(next: LanguageSetting): void {
  if (next === 'system') setting.reset()
  else setting.set(next)
}

// Another window of the browser may choose it, too.
setting.subscribe(() => {
  language = resolveLanguage(setting.get())
  notifyLanguageListeners()
})

export function useLanguage(): Language {
  return useSyncExternalStore(subscribeLanguage, getLanguage, getLanguage)
}

export function useLanguageSetting(): readonly [LanguageSetting, (next: LanguageSetting) => void] {
  return [usePreference(setting)[0], setLanguageSetting]
}
