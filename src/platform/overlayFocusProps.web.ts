// Moves the keyboard focus to an overlay when it opens, and back when it closes.
import { type ComponentRef, type Ref, useLayoutEffect, useRef } from 'react'
import type { View } from 'react-native'

/** Returns props for the view of the overlay. */
export function useOverlayFocusProps(open: boolean): {
  ref?: Ref<ComponentRef<typeof View>>
  tabIndex?: -1
} {
  const view = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    // In a browser, the ref of a view contains its DOM element.
    const root = view.current as unknown as HTMLElement | null
    if (!open || !root) return
    const previousFocus = document.activeElement
    if (!root.contains(previousFocus)) root.focus({ preventScroll: true })
    return () => {
      const isLost = () => document.activeElement === document.body || root.contains(document.activeElement)
      // Wait until React has removed the view, because no other element can get the focus before.
      queueMicrotask(() => {
        // Don't give the focus back to a text field, because this would open the phone's keyboard.
        if (!isLost() || !(previousFocus instanceof HTMLElement) || previousFocus.matches('input, textarea'))
          return
        if (previousFocus.isConnected) previousFocus.focus({ preventScroll: true })
      })
    }
  }, [open])
  return { ref: view, tabIndex: -1 }
}
