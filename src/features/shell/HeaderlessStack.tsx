// The navigator of a group of pages whose own layout is not built yet.
import { Stack } from 'expo-router'

export function HeaderlessStack() {
  return <Stack screenOptions={{ headerShown: false }} />
}
