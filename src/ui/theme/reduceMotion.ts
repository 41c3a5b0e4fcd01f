// Whether motion is reduced: always, never, or as in the phone's accessibility settings.
import { useSyncExternalStore } from 'react'
import { AccessibilityInfo } from 'react-native'
import { parseOneOf, storedPreference, usePreference } from '@/platform/storedPreference'
import { createListeners } from '../listeners'

/**
 * Decides whether motion is reduced from a stored choice and the phone's last report, which is
 * kept in `systemReduces`. Changes of either one reach `listeners`, and `useReduceMotion` reads
 * the combined result again. The first subscription starts the query of the phone. Until a report
 * arrives, "system" means full motion.
 */
export type ReduceMotionPreference = 'on' | 'off' | 'system'

const preference = storedPreference<ReduceMotionPreference>(
  'tarn.mobile.reduceMotion',
  parseOneOf('on', 'off', 'system'),
  'system',
)
let systemReduces = false
let isFollowingSystem = false
const listeners = createListeners(() => preference.subscribe(listeners.notify))

export function isReduceMotionEnabled(): boolean {
  const chosen = preference.get()
  return chosen === 'system' ? systemReduces : chosen === 'on'
}

export const setReduceMotionPreference = preference.set

export function syncSystemReduceMotion(newSystemSetting: boolean): void {
  // A repeated report notifies nobody.
  if (newSystemSetting === systemReduces) return
  systemReduces = newSystemSetting
  listeners.notify()
}

/** Subscribes once for the life of the app. The phone is queried once, and then reports changes. */
function followSystem(): void {
  if (isFollowingSystem) return
  isFollowingSystem = true
  const update = (systemSetting: unknown) => syncSystemReduceMotion(Boolean(systemSetting))
  // If the method is missing, the whole chain is skipped. If the query fails, the last known value
  // stays.
  AccessibilityInfo.isReduceMotionEnabled?.().then(update, () => {})
  AccessibilityInfo.addEventListener?.('reduceMotionChanged', update)
}

function subscribeToReduceMotion(listener: () => void): () => void {
  // Reading with `isReduceMotionEnabled` alone doesn't start the query; subscribing does.
  followSystem()
  return listeners.subscribe(listener)
}

export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribeToReduceMotion, isReduceMotionEnabled, isReduceMotionEnabled)
}

export const useReduceMotionPreference = () => usePreference(preference)
