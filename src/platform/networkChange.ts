// Reports when the phone is online again, or has switched to another kind of network, for example from Wi-Fi to mobile
// data. After a switch, all open connections are dead, and nothing else reports that.
import { addNetworkStateListener } from 'expo-network'

export function onNetworkChange(listener: () => void): () => void {
  let current: unknown
  const subscription = addNetworkStateListener(({ type, isConnected }) => {
    const before = current
    current = isConnected ? type : null
    if (current !== null && current !== before) listener()
  })
  return () => subscription.remove()
}
