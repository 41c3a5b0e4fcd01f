// The navigator of a group of pages whose own layout is not built yet.
import { Stack } from 'expo-router'

export function PlainStack() {
  return <Stack screenOptions={{ headerShown: false }} />
}
