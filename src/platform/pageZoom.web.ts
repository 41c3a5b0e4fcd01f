import { useLayoutEffect } from 'react'

let activeCount = 0

/**
 * Keeps two fingers from zooming the whole app while a zoomable view is open, which could move buttons out of the
 * screen. The view itself only prevents this once its gestures are ready.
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
