// While `shouldIntercept` is true, calls `onBack` instead of leaving the page. For forms with unsaved input, and for
// pages that first close something inside them.
import { useIsFocused, useNavigation } from 'expo-router'
import { useEffect } from 'react'
import { useBackButtonHandler } from './useBackButtonHandler'

interface Stack {
  setOptions: (options: { gestureEnabled: boolean }) => void
  getParent: () => Stack | undefined
}

export function useInterceptBack(shouldIntercept: boolean, onBack: () => void): void {
  const navigation = useNavigation<Stack>()
  useBackButtonHandler(useIsFocused() && shouldIntercept, onBack)
  useEffect(() => {
    if (!shouldIntercept) return
    // The iOS swipe gesture can't be intercepted, so disable it. Also in parent stacks, because the swipe could close a
    // whole stack.
    const setSwipeBackEnabled = (gestureEnabled: boolean) => {
      for (let stack: Stack | undefined = navigation; stack; stack = stack.getParent())
        stack.setOptions({ gestureEnabled })
    }
    setSwipeBackEnabled(false)
    return () => setSwipeBackEnabled(true)
  }, [shouldIntercept, navigation])
}
