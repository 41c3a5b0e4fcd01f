// Whether the app is in the foreground, as a value that components can subscribe to.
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

/**
 * Subscribes a component. In browsers, the app also becomes inactive when the user opens another page. The render is
 * then postponed, so that it doesn't delay that page.
 */
const subscribeForRender = (onChange: () => void) =>
  onAppActiveChange(() => {
    if (Platform.OS === 'web' && !isAppActive()) setTimeout(onChange)
    else onChange()
  })

export function useAppActive(): boolean {
  return useSyncExternalStore(subscribeForRender, isAppActive, () => true)
}
