// The on-screen keyboard, followed frame by frame.
import { useReanimatedKeyboardAnimation } from 'react-native-keyboard-controller'

export {
  KeyboardAvoidingView,
  KeyboardAwareScrollView,
  /** A finger dragged down over it pulls the open keyboard along. */
  KeyboardGestureArea,
  KeyboardProvider,
} from 'react-native-keyboard-controller'

/** `height` is 0 while closed and negative while open; `progress` runs from 0 to 1. */
export const useKeyboardMotion = useReanimatedKeyboardAnimation
