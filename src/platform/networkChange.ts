// Tells when the phone has a network again, or another one: on the way from home to the street every open
// connection dies without a word.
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
