// The browser's twin: its key is heard wherever the focus is, also in a field, and closes the topmost one.
import { useEffect, useEffectEvent } from 'react'
import type { ViewProps } from 'react-native'
import { currentBackListener } from './browserBack'

const listeners: (() => void)[] = []

/** The key belongs to who writes Chinese, say. Safari ends the composition first, and tells of it by this number alone. */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229

function onKey(event: KeyboardEvent): void {
  // What is open within it closes first, as with Back.
  if (event.key === 'Escape' && !isComposing(event) && !currentBackListener()) listeners.at(-1)?.()
}

/** `isVisible`: nothing lies over it that would take the key. */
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
