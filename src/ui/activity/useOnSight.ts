// For what a place does whenever somebody looks at it: its page is in front, and so is the app.
import { useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { useStableCallback } from '../useStableCallback'
import { isAppActive, onAppActiveChange } from './appActive'

/** `begin` gives what ends with the sight. It begins anew when it is about something else, and not at all for null. */
export function useOnSight(begin: () => () => void, about: string | boolean | null = true): void {
  const latest = useStableCallback(begin)
  useFocusEffect(
    useCallback(() => {
      if (about === null) return
      let end: (() => void) | null = null
      const turn = () => {
        end?.()
        end = isAppActive() ? latest() : null
      }
      turn()
      const stop = onAppActiveChange(turn)
      return () => {
        stop()
        end?.()
      }
    }, [latest, about]),
  )
}
