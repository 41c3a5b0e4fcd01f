// The on-screen keyboard, followed frame by frame.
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
