import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'
import { guardNavigation, type NavigateIfStillOnPage } from './navigateIfStillOnPage'

/**
 * `guardNavigation` for a form with subpages, such as lists to choose from. A user who returns from a subpage still
 * counts as being on the form.
 */
export function useGuardFormNavigation(): () => NavigateIfStillOnPage {
  const ifStillHere = useRef<NavigateIfStillOnPage>(null)
  const restart = useCallback(() => {
    ifStillHere.current = guardNavigation()
  }, [])
  useFocusEffect(restart)
  return () => {
    restart()
    return async navigate => ifStillHere.current?.(navigate)
  }
}
