// Whether the app is light, dark or follows the phone, and the resulting color scheme.
import { useSyncExternalStore } from 'react'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'
import { systemColorSchemeApi } from '@/platform/systemColorSchemeApi'
import { createListeners } from '../listeners'

/**
 * Resolves the stored choice and the system's report into one of two schemes. A new choice goes to
 * the system first and then into the store. Nothing here caches the result: `currentColorScheme`
 * works it out from both sources at each call, and `schemeListeners` passes on changes of either
 * one, so `useScheme` follows both.
 */
export type Scheme = 'light' | 'dark'
export type AppearancePreference = Scheme | 'system'

const preference = storedPreference<AppearancePreference>(
  'appearance',
  parseOneOf('light', 'dark', 'system'),
  'system',
)

export const subscribeToAppearancePreference = preference.subscribe
export const getAppearancePreference = preference.get

const applyToSystem = (next: AppearancePreference) =>
  systemColorSchemeApi.force(next === 'system' ? 'auto' : next)

/** Called once before the first frame, so that this frame already has the right colors. */
export const applySavedAppearance = () => applyToSystem(preference.get())

export function setAppearancePreference(newPreference: AppearancePreference): void {
  applyToSystem(newPreference)
  preference.set(newPreference)
}

export function useAppearancePreference(): readonly [
  AppearancePreference,
  (next: AppearancePreference) => void,
] {
  // Only the value comes from the hook. The setter is this module's own, because storing a choice
  // alone would not apply it to the system.
  return [usePreference(preference)[0], setAppearancePreference]
}

/** If the phone doesn't report a scheme, the app is dark. */
export function resolveScheme(
  appearancePreference: AppearancePreference,
  systemScheme: string | null | undefined,
): Scheme {
  // With "light" chosen and a dark system, the result is "light".
  if (appearancePreference !== 'system') return appearancePreference
  return systemScheme === 'light' ? 'light' : 'dark'
}

export function currentColorScheme(): Scheme {
  return resolveScheme(preference.get(), systemColorSchemeApi.get())
}

/**
 * The callback uses `schemeListeners` itself, so it must not run before `createListeners` has
 * returned.
 */
const schemeListeners = createListeners(() => {
  const stopPreference = subscribeToAppearancePreference(schemeListeners.notify)
  const stopSystem = systemColorSchemeApi.onChange(schemeListeners.notify)
  return () => {
    stopPreference()
    stopSystem()
  }
})

export const subscribeToColorScheme = schemeListeners.subscribe

export function useScheme(): Scheme {
  // Schemes are compared as strings, so changing from "system" to "dark" on a dark phone causes no
  // new render.
  return useSyncExternalStore(subscribeToColorScheme, currentColorScheme, currentColorScheme)
}

export interface SystemBarStyles {
  /** "light" means light icons. */
  statusBarStyle: Scheme
  navigationBarStyle: Scheme
  windowBackground: string
}

export function systemBarsFor(scheme: Scheme, palette: { paper: string }): SystemBarStyles {
  // Icons take the opposite of the scheme to stand out from it.
  const icons = scheme === 'dark' ? 'light' : 'dark'
  return { statusBarStyle: icons, navigationBarStyle: icons, windowBackground: palette.paper }
}
