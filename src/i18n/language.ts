// The language the app speaks: what the user chose, or else what the phone is set to.
import { useSyncExternalStore } from 'react'
import { keptChoice, oneOf, useKept } from '@/platform/keptChoice'
import { preferredLocales } from '@/platform/locale'

export type Language = 'en' | 'zh'
export type LanguageSetting = 'system' | Language

const setting = keptChoice<LanguageSetting>('tarn.mobile.language', oneOf('en', 'zh'), 'system')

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

function resolve(wanted: LanguageSetting): Language {
  if (wanted !== 'system') return wanted
  return deviceLocale().toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

let language = resolve(setting.get())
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

/** The locale in which numbers, dates and times are written. */
export function formatLocale(): 'zh-CN' | 'en-US' {
  return language === 'zh' ? 'zh-CN' : 'en-US'
}

export function setLanguageSetting(next: LanguageSetting): void {
  if (next === 'system') setting.forget()
  else setting.set(next)
  language = resolve(next)
  notifyLanguageListeners()
}

export function useLanguage(): Language {
  return useSyncExternalStore(subscribeLanguage, getLanguage, getLanguage)
}

export function useLanguageSetting(): readonly [LanguageSetting, (next: LanguageSetting) => void] {
  return [useKept(setting)[0], setLanguageSetting]
}
