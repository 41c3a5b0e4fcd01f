// Answers touches with small vibrations, if the user wants them. Nothing here ever fails or makes a touch wait.
import { useSyncExternalStore } from 'react'
import { store } from '@/platform/store'

export type HapticKind = 'send' | 'present' | 'selection' | 'success' | 'warning'

type Vibration = typeof import('@/platform/vibration').vibration

const KEY = 'tarn.mobile.haptics'
const FEEDBACK = new Map<string, keyof Vibration>([
  ['send', 'light'],
  ['present', 'light'],
  ['selection', 'selection'],
  ['success', 'success'],
  ['warning', 'warning'],
])

let enabled = readSetting()
const listeners = new Set<() => void>()

function readSetting(): boolean {
  try {
    return store.get(KEY) !== 'off'
  } catch {
    return true
  }
}

export function isHapticsEnabled(): boolean {
  return enabled
}

export function setHapticsEnabled(on: boolean): void {
  if (on === enabled) return
  enabled = on
  try {
    store.set(KEY, on ? 'on' : 'off')
  } catch {
    // The choice then holds until the app ends.
  }
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function useHapticsEnabled(): readonly [boolean, (on: boolean) => void] {
  return [useSyncExternalStore(subscribe, isHapticsEnabled, isHapticsEnabled), setHapticsEnabled]
}

export async function triggerHaptic(kind: HapticKind): Promise<void> {
  const feedback = FEEDBACK.get(kind)
  if (!enabled || !feedback) return
  try {
    const { vibration } = await import('@/platform/vibration')
    await vibration?.[feedback]()
  } catch {
    // A phone that can't vibrate stays still.
  }
}

const play = (kind: HapticKind) => () => {
  void triggerHaptic(kind)
}

export const haptics = {
  send: play('send'),
  selection: play('selection'),
  present: play('present'),
  success: play('success'),
  warning: play('warning'),
  trigger: triggerHaptic,
}
