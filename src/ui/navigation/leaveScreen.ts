// Closes the current screen. If there is no screen to return to, for example after a reload, opens the app's previous
// page in the browser's history, or else the parent page.
import { router, useFocusEffect, useNavigation } from 'expo-router'
import { useCallback } from 'react'
import { currentUrlPath, goBackInBrowser } from '@/platform/browserHistory'

/**
 * The start of a path, and the parent page to open. Only needed for pages that the layout doesn't already put above
 * their parent page.
 */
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
  const path = currentUrlPath()
  router.replace(PARENT_PAGES.find(([start]) => path.startsWith(start))?.[1] ?? '/')
}

/**
 * Closes the page when `isDone` is true, because it has nothing more to show. If the page is covered by another one, it
 * closes as soon as it's visible again.
 */
export function useLeaveScreenWhen(isDone: boolean): void {
  const navigation = useNavigation()
  useFocusEffect(
    useCallback(() => {
      if (!isDone) return
      // Only close this page. The user may already be opening another one, which must stay open.
      const target = navigation.getState()?.key
      if (router.canGoBack()) navigation.dispatch({ type: 'POP', payload: { count: 1 }, target })
      else leaveScreen()
    }, [isDone, navigation]),
  )
}
