// The user's arrangement of Tarnbots and rooms, computer by computer. Pairing again finds it as it was.
import { useCallback } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import { createValueReader } from '@/tarn/shapes/shapes'
import {
  DEFAULT_TARNBOT_PREFS,
  type TarnbotPrefs,
  tarnbotPrefsShape,
} from '@/tarn/tarnbots/tarnbotPreferences'

const prefsByComputer = storedPreferenceByOwner(
  'tarn.mobile.tarnbotPrefs.',
  createValueReader(tarnbotPrefsShape),
  DEFAULT_TARNBOT_PREFS,
)

/** Nothing is ever kept for no computer. */
export const tarnbotPrefsOf = (computerId = '') => prefsByComputer(computerId)
export const readTarnbotPrefs = (computerId?: string) => tarnbotPrefsOf(computerId).get()

/** Nothing happens when the change gives back what it was given, or null. */
export function changeTarnbotPrefs(
  computerId: string | undefined,
  change: (prefs: TarnbotPrefs) => TarnbotPrefs | null,
): boolean {
  if (!computerId) return false
  const before = tarnbotPrefsOf(computerId).readLatest()
  const prefs = change(before)
  if (prefs && prefs !== before) tarnbotPrefsOf(computerId).set(prefs)
  return prefs !== null
}

type ChangePrefs = (change: (prefs: TarnbotPrefs) => TarnbotPrefs | null) => boolean

/** Of the paired computer. */
export function useTarnbotPrefs(): [TarnbotPrefs, ChangePrefs] {
  const { computer } = useConnection()
  const computerId = computer?.id
  const [prefs] = usePreference(tarnbotPrefsOf(computerId))
  return [prefs, useCallback(change => changeTarnbotPrefs(computerId, change), [computerId])]
}
