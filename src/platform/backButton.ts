// The system's back button on Android.
import { BackHandler } from 'react-native'

/**
 * Calls the listener when the user goes back. Only the listener that was added last is called. Returns a function that
 * removes the listener.
 */
export function onBackButton(listener: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    listener()
    return true
  })
  return () => subscription.remove()
}
