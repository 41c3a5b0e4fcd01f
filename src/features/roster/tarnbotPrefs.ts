// How the user has arranged Tarnbots and rooms, stored for each computer. The arrangement is kept when the phone is
// paired again.
import { useCallback } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import { createValueReader } from '@/tarn/shapes/shapes'
import {
  DEFAULT_TARNBOT_PREFS,
  type TarnbotPrefs,
  tarnbotPrefsShape,
} from '@/tarn/tarnbots/tarnbotListPreferences'

const prefsByComputer = storedPreferenceByOwner(
  'tarn.mobile.tarnbotPrefs.',
  createValueReader(tarnbotPrefsShape),
  DEFAULT_TARNBOT_PREFS,
)

/** Returns the preferences for a computer. Without the computer's id, nothing is ever stored. */
export const tarnbotPrefsOf = (computerId = '') => prefsByComputer(computerId)
export const readTarnbotPrefs = (computerId?: string) => tarnbotPrefsOf(computerId).get()

/**
 * Saves the preferences that `change` returns, unless they are unchanged. Returns false if `change` returns null, or if
 * there is no computer.
 */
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

/** The preferences for the paired computer, and a function that changes them. */
export function useTarnbotPrefs(): [TarnbotPrefs, ChangePrefs] {
  const { computer } = useConnection()
  const computerId = computer?.id
  const [prefs] = usePreference(tarnbotPrefsOf(computerId))
  return [prefs, useCallback(change => changeTarnbotPrefs(computerId, change), [computerId])]
}
