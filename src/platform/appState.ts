// Whether the app is in front of the user.
import { AppState } from 'react-native'

/** "active", "background" or another word of the platform. */
export function currentAppState(): string {
  return AppState.currentState ?? 'active'
}

export function onAppStateChange(listener: (state: string) => void): () => void {
  const subscription = AppState.addEventListener('change', listener)
  return () => subscription.remove()
}
