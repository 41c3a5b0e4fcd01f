// Closes the current screen. One that was opened by its address has nothing behind it, and gives way to the home.
import { router } from 'expo-router'

export function leaveScreen(): void {
  if (router.canGoBack()) router.back()
  else router.replace('/')
}
