// Whether the app is in front of the user, as one flag that screens can follow.
import { useSyncExternalStore } from 'react'
import { Platform } from 'react-native'
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { createListeners } from '../listeners'

let active = readActive()
let isSubscribed = false
const listeners = createListeners()

function readActive(): boolean {
  try {
    return currentAppState() === 'active'
  } catch {
    return true
  }
}

export function isAppActive(): boolean {
  return isSubscribed ? active : readActive()
}

export function onAppActiveChange(listener: () => void): () => void {
  if (!isSubscribed) {
    isSubscribed = true
    active = readActive()
    onAppStateChange(state => {
      if ((state === 'active') === active) return
      active = state === 'active'
      listeners.notify()
    })
  }
  return listeners.subscribe(listener)
}

/** A browser hides a page also when another takes its place, which would wait until this one is drawn anew for it. */
const subscribeForRender = (onChange: () => void) =>
  onAppActiveChange(() => {
    if (Platform.OS === 'web' && !isAppActive()) setTimeout(onChange)
    else onChange()
  })

export function useAppActive(): boolean {
  return useSyncExternalStore(subscribeForRender, isAppActive, () => true)
}
