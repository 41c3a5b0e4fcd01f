// Whether the app is light, dark or follows the phone, and the scheme that results.
import { useSyncExternalStore } from 'react'
import { Appearance } from 'react-native'
import { store } from '@/platform/store'
import { createListeners } from '../listeners'

export type Scheme = 'light' | 'dark'
export type AppearancePreference = Scheme | 'system'

const KEY = 'appearance'

let preference: AppearancePreference = 'system'
const preferenceListeners = createListeners()

export const subscribeAppearance = preferenceListeners.subscribe

function readSaved(): AppearancePreference {
  try {
    const saved = store.get(KEY)
    return saved === 'light' || saved === 'dark' ? saved : 'system'
  } catch {
    return 'system'
  }
}

function force(next: AppearancePreference): void {
  // Browsers offer no way to force the scheme; there the palette alone follows the preference.
  Appearance.setColorScheme?.(next === 'system' ? 'auto' : next)
}

/** Called once before the first frame, so that it is already in the right colours. */
export function applySavedAppearance(): void {
  preference = readSaved()
  force(preference)
}

export function setAppearancePreference(next: AppearancePreference): void {
  preference = next
  force(next)
  try {
    store.set(KEY, next)
  } catch {
    // The choice then holds until the app ends.
  }
  preferenceListeners.notify()
}

export function appearancePreference(): AppearancePreference {
  return preference
}

export function useAppearancePreference(): readonly [
  AppearancePreference,
  (next: AppearancePreference) => void,
] {
  const current = useSyncExternalStore(subscribeAppearance, appearancePreference, appearancePreference)
  return [current, setAppearancePreference]
}

/** A phone that reports no scheme counts as dark. */
export function resolveScheme(chosen: AppearancePreference, system: string | null | undefined): Scheme {
  if (chosen !== 'system') return chosen
  return system === 'light' ? 'light' : 'dark'
}

export function currentScheme(): Scheme {
  return resolveScheme(preference, Appearance.getColorScheme())
}

const schemeListeners = createListeners(() => {
  const stopPreference = subscribeAppearance(schemeListeners.notify)
  const system = Appearance.addChangeListener(schemeListeners.notify)
  return () => {
    stopPreference()
    system.remove()
  }
})

export const subscribeScheme = schemeListeners.subscribe

export function useScheme(): Scheme {
  return useSyncExternalStore(subscribeScheme, currentScheme, currentScheme)
}

export interface SystemBars {
  /** "light" means light icons. */
  statusBarStyle: Scheme
  navigationBarStyle: Scheme
  windowBackground: string
}

export function systemBarsFor(scheme: Scheme, palette: { paper: string }): SystemBars {
  const icons = scheme === 'dark' ? 'light' : 'dark'
  return { statusBarStyle: icons, navigationBarStyle: icons, windowBackground: palette.paper }
}
