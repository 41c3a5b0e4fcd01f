// Navigation stack without headers, for pages whose header is drawn by the session frame.
import { Stack } from 'expo-router'

export function HeaderlessStack() {
  return <Stack screenOptions={{ headerShown: false }} />
}
