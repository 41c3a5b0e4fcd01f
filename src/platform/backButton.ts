// The system's back button, where a phone has one.
import { BackHandler } from 'react-native'

/** Until the result is called, a press belongs to the listener and to nobody before it. */
export function onBackButton(listener: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    listener()
    return true
  })
  return () => subscription.remove()
}
