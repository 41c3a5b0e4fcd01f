// In a browser, the Escape key closes the topmost page or overlay, no matter which element has the focus.
import { useEffect, useEffectEvent } from 'react'
import type { ViewProps } from 'react-native'
import { currentBackListener } from './browserBack'

const listeners: (() => void)[] = []

/**
 * Whether the key press belongs to an input method, for example for Chinese. In Safari, `event.isComposing` is already
 * false when the last key of a composition arrives, but its key code is still 229.
 */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229

function onKey(event: KeyboardEvent): void {
  // If an overlay is open that the Back button can close, `onBackButton` handles the Escape key.
  if (event.key === 'Escape' && !isComposing(event) && !currentBackListener()) listeners.at(-1)?.()
}

/** `isVisible` is false while something else covers the view. The key then belongs to what covers it. */
export function useEscapeKeyProps(onEscape: () => void, isVisible: boolean): ViewProps {
  const close = useEffectEvent(onEscape)
  useEffect(() => {
    if (!isVisible) return
    const listener = () => close()
    if (listeners.push(listener) === 1) document.addEventListener('keydown', onKey, true)
    return () => {
      listeners.splice(listeners.indexOf(listener), 1)
      if (listeners.length === 0) document.removeEventListener('keydown', onKey, true)
    }
  }, [isVisible])
  return {}
}
