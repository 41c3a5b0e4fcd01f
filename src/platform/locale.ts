// The languages and the time zone that the phone is set to.
import { getCalendars, getLocales } from 'expo-localization'

/** The preferred language tags, best first. */
export function preferredLocales(): string[] {
  return getLocales().map(locale => locale.languageTag)
}

export function timeZone(): string | null {
  return getCalendars()[0]?.timeZone ?? null
}
