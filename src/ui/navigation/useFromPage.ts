import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'
import { fromHere, type GoOn } from './fromHere'

/** `fromHere` for a form that has pages of its own, as lists to choose from: whoever comes back from one is here again. */
export function useFromPage(): () => GoOn {
  const since = useRef<GoOn>(null)
  const begin = useCallback(() => {
    since.current = fromHere()
  }, [])
  useFocusEffect(begin)
  return () => {
    begin()
    return async move => since.current?.(move)
  }
}
