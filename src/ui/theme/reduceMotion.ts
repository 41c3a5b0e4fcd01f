// Whether movement is reduced: always, never, or as the phone's accessibility settings say.
import { useSyncExternalStore } from 'react'
import { AccessibilityInfo } from 'react-native'
import { keptChoice, oneOf, useKept } from '@/platform/keptChoice'
import { createListeners } from '../listeners'

export type ReduceMotionPreference = 'on' | 'off' | 'system'

const preference = keptChoice<ReduceMotionPreference>(
  'tarn.mobile.reduceMotion',
  oneOf('on', 'off', 'system'),
  'system',
)
let systemReduces = false
let followsSystem = false
const listeners = createListeners(() => preference.subscribe(listeners.notify))

export function isReduceMotionEnabled(): boolean {
  const chosen = preference.get()
  return chosen === 'system' ? systemReduces : chosen === 'on'
}

export const setReduceMotionPreference = preference.set

export function syncSystemReduceMotion(reduces: boolean): void {
  if (reduces === systemReduces) return
  systemReduces = reduces
  listeners.notify()
}

/** Lasts as long as the app: the phone is asked once and then reports changes itself. */
function followSystem(): void {
  if (followsSystem) return
  followsSystem = true
  const take = (answer: unknown) => syncSystemReduceMotion(Boolean(answer))
  AccessibilityInfo.isReduceMotionEnabled?.().then(take, () => {})
  AccessibilityInfo.addEventListener?.('reduceMotionChanged', take)
}

function subscribeReduceMotion(listener: () => void): () => void {
  followSystem()
  return listeners.subscribe(listener)
}

export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribeReduceMotion, isReduceMotionEnabled, isReduceMotionEnabled)
}

export const useReduceMotionPreference = () => useKept(preference)
