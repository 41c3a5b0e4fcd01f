// What opens within the page takes the keyboard's focus, and gives it back when it closes.
import { type ComponentRef, type Ref, useLayoutEffect, useRef } from 'react'
import type { View } from 'react-native'

/** Spread over the view that opens. */
export function useFocusWhileOpenProps(open: boolean): {
  ref?: Ref<ComponentRef<typeof View>>
  tabIndex?: -1
} {
  const view = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    // In a browser a view is its element.
    const root = view.current as unknown as HTMLElement | null
    if (!open || !root) return
    const previousFocus = document.activeElement
    if (!root.contains(previousFocus)) root.focus({ preventScroll: true })
    return () => {
      const isLost = () => document.activeElement === document.body || root.contains(document.activeElement)
      // While React takes the view away, nothing else can be focused yet.
      queueMicrotask(() => {
        // A field would bring up the phone's keyboard.
        if (!isLost() || !(previousFocus instanceof HTMLElement) || previousFocus.matches('input, textarea'))
          return
        if (previousFocus.isConnected) previousFocus.focus({ preventScroll: true })
      })
    }
  }, [open])
  return { ref: view, tabIndex: -1 }
}
