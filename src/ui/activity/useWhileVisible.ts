// For what a place does whenever somebody looks at it: its page is in front, and so is the app.
import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { useStableCallback } from '../useStableCallback'
import { isAppActive, onAppActiveChange } from './appActive'

/** `startEffect` gives what ends with the sight. It begins anew when it is about something else, and not at all for null. */
export function useWhileVisible(
  startEffect: () => () => void,
  restartKey: string | boolean | null = true,
): void {
  const latestStart = useStableCallback(startEffect)
  useFocusEffect(
    useCallback(() => {
      if (restartKey === null) return
      let cleanUp: (() => void) | null = null
      const restart = () => {
        cleanUp?.()
        cleanUp = isAppActive() ? latestStart() : null
      }
      restart()
      const unsubscribe = onAppActiveChange(restart)
      return () => {
        unsubscribe()
        cleanUp?.()
      }
    }, [latestStart, restartKey]),
  )
}
