// The languages and the time zone of the browser.
export function preferredLocales(): string[] {
  return typeof navigator === 'undefined' ? [] : [...(navigator.languages ?? [])]
}

export function timeZone(): string | null {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone ?? null
}
