// Runs an effect while its page has the focus and the app is in the foreground.
import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { useStableCallback } from '../useStableCallback'
import { isAppActive, onAppActiveChange } from './appActive'

/**
 * `startEffect` returns the effect's cleanup function. The effect restarts when `restartKey` changes, and doesn't run
 * while `restartKey` is null.
 */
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
