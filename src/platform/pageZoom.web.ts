import { useLayoutEffect } from 'react'

let activeCount = 0

/**
 * While something is open that two fingers enlarge, they never enlarge the app, which would put its buttons out of
 * reach. What is open says so too, but only once its gestures listen.
 */
export function usePreventPageZoom(): void {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    activeCount++
    style.touchAction = 'pan-x pan-y'
    return () => {
      activeCount--
      if (activeCount === 0) style.touchAction = ''
    }
  }, [])
}
