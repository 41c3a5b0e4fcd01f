// The on-screen keyboard, followed frame by frame.
import { useEffect, useState } from 'react'
import { Keyboard } from 'react-native'
import { KeyboardEvents, useReanimatedKeyboardAnimation } from 'react-native-keyboard-controller'

export {
  KeyboardAvoidingView,
  KeyboardAwareScrollView,
  /** A finger dragged down over it pulls the open keyboard along. */
  KeyboardGestureArea,
  KeyboardProvider,
} from 'react-native-keyboard-controller'

/** `height` is 0 while closed and negative while open; `progress` runs from 0 to 1. */
export const useKeyboardMotion = useReanimatedKeyboardAnimation

export type KeyboardEvent = 'will-show' | 'did-show' | 'will-hide' | 'did-hide'

export function onKeyboardEvent(listener: (event: KeyboardEvent) => void): void {
  KeyboardEvents.addListener('keyboardWillShow', () => listener('will-show'))
  KeyboardEvents.addListener('keyboardDidShow', () => listener('did-show'))
  KeyboardEvents.addListener('keyboardWillHide', () => listener('will-hide'))
  KeyboardEvents.addListener('keyboardDidHide', () => listener('did-hide'))
}

/** How much of the window it covers, for what is laid out anew when it comes or goes. */
export function useKeyboardHeight(): number {
  const [height, setHeight] = useState(() => Keyboard.metrics()?.height ?? 0)
  useEffect(() => {
    const shown = KeyboardEvents.addListener('keyboardWillShow', event => setHeight(event.height))
    const hidden = KeyboardEvents.addListener('keyboardWillHide', () => setHeight(0))
    return () => {
      shown.remove()
      hidden.remove()
    }
  }, [])
  return height
}
