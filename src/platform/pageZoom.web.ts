import { useLayoutEffect } from 'react'

let held = 0

/**
 * While something is open that two fingers enlarge, they never enlarge the app, which would put its buttons out of
 * reach. What is open says so too, but only once its gestures listen.
 */
export function useNoPageZoom(): void {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    held++
    style.touchAction = 'pan-x pan-y'
    return () => {
      held--
      if (held === 0) style.touchAction = ''
    }
  }, [])
}
