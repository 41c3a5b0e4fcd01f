import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'
import { guardNavigation, type NavigateIfStillOnPage } from './guardNavigation'

/** `guardNavigation` for a form that has pages of its own, as lists to choose from: whoever comes back from one is here again. */
export function useNavigationGuard(): () => NavigateIfStillOnPage {
  const ifStillHere = useRef<NavigateIfStillOnPage>(null)
  const restart = useCallback(() => {
    ifStillHere.current = guardNavigation()
  }, [])
  useFocusEffect(restart)
  return () => {
    restart()
    return async move => ifStillHere.current?.(move)
  }
}
