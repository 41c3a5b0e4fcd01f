// Whether the app is light, dark or follows the phone, and the scheme that results.
import { useSyncExternalStore } from 'react'
import { keptChoice, oneOf, useKept } from '@/platform/keptChoice'
import { systemScheme } from '@/platform/systemScheme'
import { createListeners } from '../listeners'

export type Scheme = 'light' | 'dark'
export type AppearancePreference = Scheme | 'system'

const preference = keptChoice<AppearancePreference>('appearance', oneOf('light', 'dark', 'system'), 'system')

export const subscribeAppearance = preference.subscribe
export const appearancePreference = preference.get

const force = (next: AppearancePreference) => systemScheme.force(next === 'system' ? 'auto' : next)

/** Called once before the first frame, so that it is already in the right colours. */
export const applySavedAppearance = () => force(preference.get())

export function setAppearancePreference(next: AppearancePreference): void {
  force(next)
  preference.set(next)
}

export function useAppearancePreference(): readonly [
  AppearancePreference,
  (next: AppearancePreference) => void,
] {
  return [useKept(preference)[0], setAppearancePreference]
}

/** A phone that reports no scheme counts as dark. */
export function resolveScheme(chosen: AppearancePreference, system: string | null | undefined): Scheme {
  if (chosen !== 'system') return chosen
  return system === 'light' ? 'light' : 'dark'
}

export function currentScheme(): Scheme {
  return resolveScheme(preference.get(), systemScheme.get())
}

const schemeListeners = createListeners(() => {
  const stopPreference = subscribeAppearance(schemeListeners.notify)
  const stopSystem = systemScheme.onChange(schemeListeners.notify)
  return () => {
    stopPreference()
    stopSystem()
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
