// Styles the system's bars, and the window behind the app. If the phone doesn't support this, their appearance stays
// the same.
import { NavigationBar } from 'expo-navigation-bar'
import * as SystemUI from 'expo-system-ui'
import { Platform } from 'react-native'

export { StatusBar } from 'expo-status-bar'

export function setWindowBackground(color: string): void {
  SystemUI.setBackgroundColorAsync(color).catch(() => {})
}

/** "light" means light buttons. Only Android has this bar. */
export function setNavigationBarStyle(style: 'light' | 'dark'): void {
  if (Platform.OS !== 'android') return
  try {
    NavigationBar.setStyle(style)
  } catch {
    // Some builds don't have the native module for this bar.
  }
}
