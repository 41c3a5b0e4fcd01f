import { useEffect, useRef } from 'react'

/** Asked after a wait, when the screen may have made room for another. */
export function useIsShown(): () => boolean {
  const shown = useRef(false)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return () => shown.current
}
