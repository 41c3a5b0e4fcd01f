/*
 * Shows the routes in a stack navigator, without a header bar.
 */
import { Stack } from 'expo-router'

export default function Layout() {
  return <Stack screenOptions={{ headerShown: false }} />
}
