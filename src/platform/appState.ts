// Whether the app is in the foreground.
import { AppState } from 'react-native'

/** "active", "background" or another state of the platform. */
export function currentAppState(): string {
  return AppState.currentState ?? 'active'
}

export function onAppStateChange(listener: (state: string) => void): () => void {
  const subscription = AppState.addEventListener('change', listener)
  return () => subscription.remove()
}
