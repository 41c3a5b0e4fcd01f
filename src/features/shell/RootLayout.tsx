// The root of every screen: what is mounted here lives as long as the app.
import './start/polyfills'

import './start/warmUp'

import { Stack } from 'expo-router'

export function RootLayout() {
  return <Stack screenOptions={{ headerShown: false, animation: 'none' }} />
}
