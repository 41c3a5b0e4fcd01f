// The languages and the time zone that the phone is set to.
import { getCalendars, getLocales } from 'expo-localization'

/** The user's preferred language tags, in order of preference. */
export function preferredLocales(): string[] {
  return getLocales().map(locale => locale.languageTag)
}

export function timeZone(): string | null {
  return getCalendars()[0]?.timeZone ?? null
}
