// The user's arrangement of Tarnbots and rooms, computer by computer. Pairing again finds it as it was.
import { useCallback, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { store } from '@/platform/store'
import { readJson } from '@/tarn/shapes/shapes'
import { NO_PREFS, type TarnbotPrefs, tarnbotPrefs } from '@/tarn/tarnbots/preferences'
import { createListeners } from '@/ui/listeners'

const PREFIX = 'tarn.mobile.tarnbotPrefs.'
const listeners = createListeners()
let held: { computerId: string; prefs: TarnbotPrefs } | null = null

export function readTarnbotPrefs(computerId: string | undefined): TarnbotPrefs {
  if (!computerId) return NO_PREFS
  if (held?.computerId !== computerId) held = { computerId, prefs: stored(computerId) }
  return held.prefs
}

function stored(computerId: string): TarnbotPrefs {
  try {
    return readJson(tarnbotPrefs, store.get(PREFIX + computerId), 'tarnbot preferences') ?? NO_PREFS
  } catch {
    return NO_PREFS
  }
}

export const subscribeToTarnbotPrefs = listeners.subscribe

/** Nothing happens when the change gives back what it was given, or null. */
export function changeTarnbotPrefs(
  computerId: string | undefined,
  change: (prefs: TarnbotPrefs) => TarnbotPrefs | null,
): boolean {
  if (!computerId) return false
  const before = readTarnbotPrefs(computerId)
  const prefs = change(before)
  if (!prefs || prefs === before) return prefs !== null
  held = { computerId, prefs }
  try {
    store.set(PREFIX + computerId, JSON.stringify(prefs))
  } catch {
    // The change then holds until the app ends.
  }
  listeners.notify()
  return true
}

export type ChangePrefs = (change: (prefs: TarnbotPrefs) => TarnbotPrefs | null) => boolean

/** Of the paired computer. */
export function useTarnbotPrefs(): [TarnbotPrefs, ChangePrefs] {
  const { computer } = useConnection()
  const computerId = computer?.id
  const read = () => readTarnbotPrefs(computerId)
  const prefs = useSyncExternalStore(listeners.subscribe, read, read)
  return [prefs, useCallback(change => changeTarnbotPrefs(computerId, change), [computerId])]
}
