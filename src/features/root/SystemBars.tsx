// Adapts the phone's status bar, navigation bar and window background to the theme.
import { useEffect } from 'react'
import { StatusBar, setNavigationBarStyle, setWindowBackground } from '@/platform/systemBars'
import { systemBarsFor } from '@/ui/theme/colorScheme'
import { useColors, useScheme } from '@/ui/theme/theme'

export function SystemBars() {
  const { statusBarStyle, navigationBarStyle, windowBackground } = systemBarsFor(useScheme(), useColors())
  useEffect(() => {
    setWindowBackground(windowBackground)
  }, [windowBackground])
  useEffect(() => {
    setNavigationBarStyle(navigationBarStyle)
  }, [navigationBarStyle])
  return <StatusBar style={statusBarStyle} animated />
}
