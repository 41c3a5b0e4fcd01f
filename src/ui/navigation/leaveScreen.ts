// Closes the current screen. One that was loaded anew or opened by its address has nothing behind it: it gives way to
// what was open before it in this browser, else to the place that it belongs to.
import { router, useFocusEffect, useNavigation } from 'expo-router'
import { useCallback } from 'react'
import { browserPath, goBackInBrowser } from '@/platform/browserHistory'

/** Of the pages that no layout puts over their home. */
const PARENT_PAGES = [
  ['/space/', '/space'],
  ['/hub-chat/', '/hubs'],
  ['/remote-screen', '/computer'],
  ['/tarnbot-', '/tarnbots'],
  ['/viewer', '/images'],
] as const

export function leaveScreen(): void {
  if (router.canGoBack()) {
    router.back()
    return
  }
  if (goBackInBrowser()) return
  const path = browserPath()
  router.replace(PARENT_PAGES.find(([start]) => path.startsWith(start))?.[1] ?? '/')
}

/** For a page that has nothing to show any more: it goes as soon as it is the one on display. */
export function useLeaveScreenWhen(isDone: boolean): void {
  const navigation = useNavigation()
  useFocusEffect(
    useCallback(() => {
      if (!isDone) return
      // The user may be on his way to another page already: only this one goes.
      const target = navigation.getState()?.key
      if (router.canGoBack()) navigation.dispatch({ type: 'POP', payload: { count: 1 }, target })
      else leaveScreen()
    }, [isDone, navigation]),
  )
}
