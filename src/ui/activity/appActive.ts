// Whether the app is in front of the user, as one flag that screens can follow.
import { useSyncExternalStore } from 'react'
import { currentAppState, onAppStateChange } from '@/platform/appState'

let active = readActive()
let following = false
const listeners = new Set<() => void>()

function readActive(): boolean {
  try {
    return currentAppState() === 'active'
  } catch {
    return true
  }
}

export function isAppActive(): boolean {
  return following ? active : readActive()
}

export function onAppActiveChange(listener: () => void): () => void {
  if (!following) {
    following = true
    active = readActive()
    onAppStateChange(state => {
      if ((state === 'active') === active) return
      active = state === 'active'
      for (const notify of [...listeners]) notify()
    })
  }
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function useAppActive(): boolean {
  return useSyncExternalStore(onAppActiveChange, isAppActive, () => true)
}
