// Whether movement is reduced: always, never, or as the phone's accessibility settings say.
import { useSyncExternalStore } from 'react'
import { AccessibilityInfo } from 'react-native'
import { store } from '@/platform/store'
import { createListeners } from '../listeners'

export type ReduceMotionPreference = 'on' | 'off' | 'system'

const KEY = 'tarn.mobile.reduceMotion'

let preference = readSaved()
let systemReduces = false
let followsSystem = false
const listeners = createListeners()

function readSaved(): ReduceMotionPreference {
  try {
    const saved = store.get(KEY)
    return saved === 'on' || saved === 'off' ? saved : 'system'
  } catch {
    return 'system'
  }
}

export function isReduceMotionEnabled(): boolean {
  return preference === 'system' ? systemReduces : preference === 'on'
}

export function setReduceMotionPreference(next: ReduceMotionPreference): void {
  if (next === preference) return
  preference = next
  try {
    store.set(KEY, next)
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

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

export function subscribeReduceMotion(listener: () => void): () => void {
  followSystem()
  return listeners.subscribe(listener)
}

export function useReduceMotion(): boolean {
  return useSyncExternalStore(subscribeReduceMotion, isReduceMotionEnabled, isReduceMotionEnabled)
}

const currentPreference = () => preference

export function useReduceMotionPreference(): readonly [
  ReduceMotionPreference,
  (next: ReduceMotionPreference) => void,
] {
  const current = useSyncExternalStore(subscribeReduceMotion, currentPreference, currentPreference)
  return [current, setReduceMotionPreference]
}
