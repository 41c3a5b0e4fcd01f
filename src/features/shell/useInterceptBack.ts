// Lends a page every way back that leads out of it: to a form that must not go unasked, or to what is open within it.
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
    // An iPhone's swipe asks nobody: it waits for the buttons. It may also close the stack around the page.
    const swipe = (gestureEnabled: boolean) => {
      for (let stack: Stack | undefined = navigation; stack; stack = stack.getParent())
        stack.setOptions({ gestureEnabled })
    }
    swipe(false)
    return () => swipe(true)
  }, [shouldIntercept, navigation])
}
