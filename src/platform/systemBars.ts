// The phone's own bars and the window behind the app. A phone that refuses keeps the look it has.
import { NavigationBar } from 'expo-navigation-bar'
import * as SystemUI from 'expo-system-ui'
import { Platform } from 'react-native'

export { StatusBar } from 'expo-status-bar'

export function setWindowBackground(color: string): void {
  SystemUI.setBackgroundColorAsync(color).catch(() => {})
}

/** "light" draws light buttons. Only Android has such a bar. */
export function setNavigationBarStyle(style: 'light' | 'dark'): void {
  if (Platform.OS !== 'android') return
  try {
    NavigationBar.setStyle(style)
  } catch {
    // A build without the bar's module still starts.
  }
}
